import { setMaxListeners } from 'node:events'
import { isRequestId } from '#shared/identifiers'
import type { ImportSessionCancel, ImportSessionFinish, ImportSessionStart } from '#shared/media/records'
import { abortError } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { settledWithin } from '../../jobs/settled-within'
import { t } from '../../text/localization'

/** A little longer than a killed tool gets to exit. */
const SETTLE_MS = 2000

interface Session {
  controller: AbortController
  running: Set<Promise<unknown>>
}

/** The imports that the page has under way: one signal for all the work of each. */
export class AudioImportTasks {
  readonly #sessions = new Map<string, Session>()

  /** A session is open, and what it has brought in may not be named by any card yet. */
  get active(): boolean {
    return this.#sessions.size > 0
  }

  /** Work of a session runs in this half. */
  get nativeActive(): boolean {
    return [...this.#sessions.values()].some(({ running }) => running.size > 0)
  }

  get open(): string[] {
    return [...this.#sessions.keys()]
  }

  begin(requestId: unknown): ImportSessionStart {
    if (!isRequestId(requestId) || this.#sessions.has(requestId)) {
      throw audioError(t('导入任务标识无效'))
    }
    const controller = new AbortController()
    // Every waiting file of a large import listens to it.
    setMaxListeners(0, controller.signal)
    this.#sessions.set(requestId, { controller, running: new Set() })
    return { requestId }
  }

  /** Runs work under the session's signal; without a session nothing can cancel it. */
  async run<T>(requestId: string | undefined, work: (signal?: AbortSignal) => Promise<T>): Promise<T> {
    if (requestId === undefined) return work()
    const session = this.#sessions.get(requestId)
    if (!session) throw audioError('导入任务已结束，请重新导入', 'import_canceled')
    const { signal } = session.controller
    if (signal.aborted) throw abortError(signal)
    const running = work(signal)
    session.running.add(running)
    try {
      return await running
    } finally {
      session.running.delete(running)
    }
  }

  /** Stops the session's work; safe once none of it can write any more. */
  async cancel(requestId: string): Promise<ImportSessionCancel> {
    const session = this.#sessions.get(requestId)
    if (!session) return { safeToContinue: true }
    session.controller.abort()
    return { safeToContinue: await this.#settledWithin(session, SETTLE_MS) }
  }

  finish(requestId: string): ImportSessionFinish {
    const session = this.#sessions.get(requestId)
    if (!session) return { finished: true, canceled: false, pending: false }
    const pending = session.running.size > 0
    if (!pending) this.#sessions.delete(requestId)
    return { finished: !pending, canceled: session.controller.signal.aborted, pending }
  }

  requestCancelAll(): void {
    for (const { controller } of this.#sessions.values()) controller.abort()
  }

  /** Waits for the work of every session; rejects when the time is over. */
  async waitAll(ms: number): Promise<void> {
    await Promise.all(this.open.map((requestId) => this.settled(requestId, ms)))
  }

  /** Waits for the work of one session; rejects when the time is over. */
  async settled(requestId: string, ms: number): Promise<void> {
    const session = this.#sessions.get(requestId)
    if (session && !(await this.#settledWithin(session, ms))) {
      throw audioError(t('正在结束导入或导出，请稍后再关闭'))
    }
  }

  #settledWithin(session: Session, ms: number): Promise<boolean> {
    return settledWithin(this.#settled(session), ms)
  }

  async #settled({ running }: Session): Promise<void> {
    while (running.size > 0) await Promise.allSettled(running)
  }
}
