import { randomUUID } from 'node:crypto'
import type { RemoteActionDispatch } from '#shared/remote/bridge'
import { EXPIRED } from '#shared/remote/expired'
import type { RemoteAction } from '#shared/remote/records'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'
import type { PageId } from '../host/host'
import { type CommandContext, MAX_REASON, type TimedContext } from './commands'

const ANSWER_LIMIT_MS = 5000

interface Dispatch {
  readonly owner: PageId
  readonly context: CommandContext
  claimed: boolean
  /** Null: the page has acted. */
  settle(failure: string | null): void
}

interface HandOverOptions {
  /** The page of the main window, while there is one. */
  page(): PageId | null
  /** A move of the project waits for its restart. */
  isMoving(): boolean
  send(dispatch: RemoteActionDispatch): void
}

/**
 * Brings a command to the player's page, which claims it, acts and says how it ended. One that waited too long in
 * between never acts. The refusals go to phones, in Chinese whatever the window speaks.
 */
export class HandOver {
  readonly #options: HandOverOptions
  readonly #open = new Map<string, Dispatch>()

  constructor(options: HandOverOptions) {
    this.#options = options
  }

  async send(action: RemoteAction, context: TimedContext): Promise<void> {
    const owner = this.#options.page()
    if (this.#options.isMoving()) throw new Error('正在准备迁移，请稍候')
    if (owner === null) throw new Error('电脑播放器未打开')
    if (!context.isCurrent()) throw new Error(EXPIRED)
    const dispatchId = randomUUID()
    const ended = new Promise<void>((resolve, reject) => {
      const settle = (failure: string | null) => {
        clearTimeout(timer)
        this.#open.delete(dispatchId)
        if (failure === null) resolve()
        else reject(new Error(failure))
      }
      const timer = setTimeout(() => settle('电脑播放器未确认指令，请检查播放状态'), ANSWER_LIMIT_MS).unref()
      this.#open.set(dispatchId, { owner, context, claimed: false, settle })
    })
    const { tappedAt, expiresAt } = context
    this.#options.send({ dispatchId, tappedAt, expiresAt, action })
    return ended
  }

  /** Whether the page may act now. */
  claim(page: PageId, dispatchId: unknown): boolean {
    const dispatch = this.#of(page, dispatchId)
    if (!dispatch || dispatch.claimed) return false
    if (!dispatch.context.isCurrent()) {
      dispatch.settle(EXPIRED)
      return false
    }
    dispatch.claimed = true
    return true
  }

  /** Whether somebody was still waiting for this. */
  acknowledge(page: PageId, dispatchId: unknown, result: unknown): boolean {
    const dispatch = this.#of(page, dispatchId)
    if (!dispatch?.claimed) return false
    const { ok, message } = isRecord(result) ? result : {}
    const failure = typeof message === 'string' ? cutText(message, MAX_REASON) : ''
    dispatch.settle(ok === true ? null : failure || '电脑未能执行指令')
    return true
  }

  end(): void {
    for (const { settle } of [...this.#open.values()]) settle('播放器已退出')
  }

  #of(page: PageId, dispatchId: unknown): Dispatch | undefined {
    const dispatch = this.#open.get(String(dispatchId))
    return dispatch?.owner === page ? dispatch : undefined
  }
}
