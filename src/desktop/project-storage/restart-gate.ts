import type { RestartClass } from '#shared/bridge/kinds'
import { type Observable, observable } from '#shared/observable'
import { t } from '../text/localization'

const refusal = () => Object.assign(new Error(t('正在准备迁移，请稍候')), { code: 'preparation_deferred' })

/** Holds new work on the project back while its move waits for the restart, and knows what still runs. */
export class ProjectRestartGate {
  readonly #waits = observable(false)
  readonly #running = new Map<Promise<unknown>, RestartClass>()

  /** A move waits for its restart. */
  get waits(): Observable<boolean> {
    return this.#waits
  }

  get active(): boolean {
    return this.#waits.get()
  }

  begin(): void {
    this.#waits.set(true)
  }

  cancel(): void {
    this.#waits.set(false)
  }

  assertCanStart(): void {
    if (this.active) throw refusal()
  }

  /** Runs a request, or refuses it by throwing. Only what the bridge names a class for is held and known. */
  run<T>(restart: RestartClass | undefined, invoke: () => T): T {
    if (!restart) return invoke()
    this.assertCanStart()
    const answer = invoke()
    if (!(answer instanceof Promise)) return answer
    const tracked = answer.finally(() => this.#running.delete(tracked))
    this.#running.set(tracked, restart)
    return tracked as T
  }

  /** Waits until nothing runs that was let in, however it ends. */
  async flush(): Promise<void> {
    while (this.#running.size > 0) await Promise.allSettled(this.#running.keys())
  }

  /** Something runs that the move must not cut off; waveforms and checks may end in their time. */
  get criticalBusy(): boolean {
    return [...this.#running.values()].some((kind) => kind !== 'background')
  }
}
