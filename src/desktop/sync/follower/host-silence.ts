import type { Scope, Stop } from '#shared/scope'
import type { SyncClock } from '../clock'

/** A host that leads says something twenty times a second. */
const SILENT_AFTER_MS = 2000

/** Notices when a host stops leading, long before it counts as lost. */
export class HostSilence {
  readonly #clock: SyncClock
  readonly #changed: () => void
  #stop: Stop = () => {}
  #on = false

  constructor(clock: SyncClock, scope: Scope, changed: () => void) {
    this.#clock = clock
    this.#changed = changed
    scope.add(() => this.end())
  }

  get on(): boolean {
    return this.#on
  }

  /** It has said something that counts. */
  hear(): void {
    this.#stop()
    this.#stop = this.#clock.after(SILENT_AFTER_MS, () => this.#set(true))
    this.#set(false)
  }

  /** Nobody is listened to any more. */
  end(): void {
    this.#stop()
    this.#on = false
  }

  #set(on: boolean): void {
    if (on === this.#on) return
    this.#on = on
    this.#changed()
  }
}
