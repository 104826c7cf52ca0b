import { randomUUID } from 'node:crypto'
import { PICKER_EXPIRED } from '#shared/lyrics/import'
import type { PageId } from '../../host/host'

const LIFE_MS = 30 * 60_000
const MAX_SESSIONS = 8

/** One picker of a page. Only what it has shown may be read through it. */
export interface LyricsImportSession {
  readonly token: string
  /** The keys of the paths that it has shown. */
  readonly allowed: Set<string>
  /** A listing or a read is under way. */
  busy: boolean
  /** Ends the work that is under way. */
  readonly ending: AbortController
  /** When it was last used. */
  touched: number
}

export class LyricsImportSessions {
  readonly #sessions = new Map<PageId, LyricsImportSession>()
  readonly #now: () => number

  constructor(now: () => number = Date.now) {
    this.#now = now
  }

  isBusy(owner: PageId): boolean {
    return this.#sessions.get(owner)?.busy === true
  }

  /** Takes the place of the page's earlier one. */
  open(owner: PageId): LyricsImportSession {
    this.end(owner)
    for (const [other, session] of this.#sessions) if (this.#isOver(session)) this.end(other)
    if (this.#sessions.size >= MAX_SESSIONS) throw new Error('打开的歌词选择窗口过多，请先关闭其他窗口')
    const session: LyricsImportSession = {
      token: randomUUID(),
      allowed: new Set(),
      busy: false,
      ending: new AbortController(),
      touched: this.#now(),
    }
    this.#sessions.set(owner, session)
    return session
  }

  /** The page's session, which lives on for another while. */
  use(owner: PageId, token: unknown): LyricsImportSession {
    const session = this.#sessions.get(owner)
    if (!session || session.token !== token || this.#isOver(session)) {
      throw new Error(PICKER_EXPIRED)
    }
    session.touched = this.#now()
    return session
  }

  /** With a token, only the session that has it. */
  end(owner: PageId, token?: unknown): void {
    const session = this.#sessions.get(owner)
    if (!session || (token !== undefined && token !== session.token)) return
    session.ending.abort()
    this.#sessions.delete(owner)
  }

  #isOver({ touched }: LyricsImportSession): boolean {
    return this.#now() - touched > LIFE_MS
  }
}
