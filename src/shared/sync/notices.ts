import type { MonitorNotice } from '../stage/notice'

/** When a frame left the host, when it came, and how old it was then: milliseconds. */
export interface SyncArrival {
  readonly sourceAt: number
  readonly receivedAt: number
  readonly ageMs: number
}

/** Shows the host's notice, with its times in those of this computer: each notice is translated only once. */
export class SyncNoticeReplica {
  readonly #apply: (notice: MonitorNotice | null) => void
  #last: string | null = null

  constructor(apply: (notice: MonitorNotice | null) => void) {
    this.#apply = apply
  }

  receive(notice: MonitorNotice | null | undefined, { sourceAt, receivedAt, ageMs }: SyncArrival): void {
    if (notice === undefined) return
    const key = JSON.stringify(notice)
    if (key === this.#last) return
    const offset = Math.round(receivedAt - Math.max(0, ageMs) - sourceAt)
    if (notice && !Number.isFinite(offset)) return
    this.#last = key
    this.#apply(
      notice && {
        ...notice,
        sentAt: Math.max(0, notice.sentAt + offset),
        expiresAt: notice.expiresAt === null ? null : notice.expiresAt + offset,
      },
    )
  }

  /** The next notice counts again. */
  release(): void {
    this.#last = null
  }
}
