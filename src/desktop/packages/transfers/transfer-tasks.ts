import { isRequestId } from '#shared/identifiers'
import type { TransferCancel } from '#shared/packages/records'
import type { PageId } from '../../host/host'
import { settledWithin } from '../../jobs/settled-within'
import { t } from '../../text/localization'
import { checkTransfer } from './cancellation'

export type TransferKind =
  'show-export-preview' | 'show-export' | 'music-export' | 'show-import-preview' | 'show-import'

/** What the work of a transfer gets. */
export interface TransferTask {
  readonly id: string
  readonly kind: TransferKind
  /** Fires when the transfer is cancelled. */
  readonly signal: AbortSignal
  /** Fails when the transfer has been cancelled; called after every wait. */
  check(): void
  /** The point of no return: from here on a cancellation no longer stops it. */
  commit(): void
  readonly cancellable: boolean
  /** Sends the last progress again; called when sound begins or ends. */
  setRefreshProgress(refresh: () => void): void
}

/** A little longer than a tool that is asked to end needs. */
const CANCEL_MS = 2000

interface Running {
  readonly owner: PageId
  readonly done: Promise<unknown>
  cancel(): void
  refresh(): void
}

/** The transfers under way. Each belongs to the page that asked for it and has the name that the page gave it. */
export class TransferTasks {
  readonly #running = new Map<string, Running>()

  get active(): boolean {
    return this.#running.size > 0
  }

  async run<T>(
    owner: PageId,
    transferId: unknown,
    kind: TransferKind,
    work: (task: TransferTask) => Promise<T>,
  ): Promise<T> {
    const key = keyOf(owner, transferId)
    if (!isRequestId(transferId) || this.#running.has(key)) throw new Error(t('导入导出任务标识无效'))
    const controller = new AbortController()
    const { signal } = controller
    let cancellable = true
    let refresh = () => {}
    const task: TransferTask = {
      id: transferId,
      kind,
      signal,
      check: () => checkTransfer(signal),
      commit() {
        checkTransfer(signal)
        cancellable = false
      },
      get cancellable() {
        return cancellable
      },
      setRefreshProgress(next) {
        refresh = next
      },
    }
    const done = Promise.resolve(task).then(work)
    this.#running.set(key, {
      owner,
      done,
      cancel() {
        if (cancellable) controller.abort()
      },
      refresh: () => refresh(),
    })
    try {
      return await done
    } finally {
      this.#running.delete(key)
    }
  }

  /** Answers when the transfer has ended, or when that takes too long to wait for. */
  async cancel(owner: PageId, transferId: unknown): Promise<TransferCancel> {
    const running = this.#running.get(keyOf(owner, transferId))
    running?.cancel()
    return { ended: !running || (await settledWithin(running.done, CANCEL_MS)) }
  }

  /** Cancels the transfers of a page, or all, and waits for their end; fails in words when that takes too long. */
  async end(ms: number, owner?: PageId): Promise<void> {
    const running = [...this.#running.values()].filter((one) => owner === undefined || one.owner === owner)
    for (const { cancel } of running) cancel()
    const ended = await settledWithin(Promise.allSettled(running.map(({ done }) => done)), ms)
    if (!ended) throw new Error(t('正在结束导入或导出，请稍后再关闭'))
  }

  refreshProgress(): void {
    for (const { refresh } of this.#running.values()) refresh()
  }
}

const keyOf = (owner: PageId, transferId: unknown) => `${owner} ${String(transferId)}`
