import type { RestartClass } from '#shared/bridge/kinds'
import { t } from '../text/localization'

const refusal = () => Object.assign(new Error(t('正在准备迁移，请稍候')), { code: 'preparation_deferred' })

/** Holds new work on the project back while its move waits for the restart, and knows what still runs. */
export class ProjectRestartGate {
  #active = false
  readonly #running = new Map<Promise<unknown>, RestartClass>()

  get active(): boolean {
    return this.#active
  }

  begin(): void {
    this.#active = true
  }

  cancel(): void {
    this.#active = false
  }

  assertCanStart(): void {
    if (this.#active) throw refusal()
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
