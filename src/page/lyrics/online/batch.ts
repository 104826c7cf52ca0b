import type { LyricBindingChange } from '#shared/lyrics/bindings'
import { type OnlineLyricsQuery, RATE_LIMITED, type SongTags } from '#shared/lyrics/online'
import type { LyricsDocument } from '#shared/lyrics/records'
import type { AudioTrack } from '#shared/show/records'
import { thrownText } from '#shared/text/failure-text'
import { clamp } from '#shared/values'
import type { PageEnv } from '../../env'
import { alternateOnlineLyricsQuery, matchedOnlineLyric } from './candidates'
import {
  onlineLyricsQueries,
  type QueryPair,
  repeatedOnlineLyricsTags,
  shouldReadOnlineLyricsTags,
} from './queries'

/** A song that can be looked for. */
export interface OnlineLyricsRow {
  readonly projectId: string
  readonly track: AudioTrack
  /** It has lyrics already. */
  readonly linked: boolean
}

export interface OnlineLyricsProgress {
  readonly total: number
  readonly done: number
  readonly matched: number
  readonly unmatched: number
  readonly failed: number
  /** Names and tags are being read. */
  readonly preparing?: boolean
  /** Seconds for which the service wants to be left alone. */
  readonly retryAfter?: number
}

export interface OnlineLyricsTransport {
  tags?(track: AudioTrack): Promise<SongTags>
  search(query: OnlineLyricsQuery): Promise<unknown>
  close(): void
}

interface BatchOptions {
  rows: readonly OnlineLyricsRow[]
  transport: OnlineLyricsTransport
  signal: AbortSignal
  /** False when the shows must not be edited any more. */
  bind: (changes: readonly LyricBindingChange[]) => boolean
  report: (progress: OnlineLyricsProgress) => void
  /** Hears of the songs for which there was nothing. */
  remember?: (rows: readonly OnlineLyricsRow[]) => Promise<void>
  env: Pick<PageEnv, 'now' | 'timer'>
}

/** More than the desktop half asks for, so that it never refuses. */
const SPACING_MS = 850
const AFTER_PAUSE_MS = 150
const LONGEST_PAUSE = 360
/** What was found is handed over in small groups, so that little is lost with a run. */
const GROUP = { changes: 4, misses: 16 }

const PAUSE = new RegExp(RATE_LIMITED.replace('{0}', '(\\d+)'))

function waitForSlot(ms: number, { signal, env }: BatchOptions): Promise<void> {
  return new Promise((resolve) => {
    if (ms <= 0 || signal.aborted) return resolve()
    const stop = env.timer(ms, () => {
      signal.removeEventListener('abort', leave)
      resolve()
    })
    const leave = () => {
      stop()
      resolve()
    }
    signal.addEventListener('abort', leave, { once: true })
  })
}

/** One run over a list of songs: what is found is bound as it goes, and stopping keeps it. */
class OnlineBatch {
  readonly #options: BatchOptions
  #progress: OnlineLyricsProgress
  #changes: LyricBindingChange[] = []
  #misses: OnlineLyricsRow[] = []
  #nextSearch = Number.NEGATIVE_INFINITY

  constructor(options: BatchOptions) {
    this.#options = options
    this.#progress = { total: options.rows.length, done: 0, matched: 0, unmatched: 0, failed: 0 }
  }

  async run(): Promise<OnlineLyricsProgress> {
    const { rows, signal, report } = this.#options
    report({ ...this.#progress, preparing: true })
    const tags = await this.#readTags()
    if (signal.aborted) return this.#progress
    const untrusted = repeatedOnlineLyricsTags(rows.map(({ track }) => ({ track, tags: tags(track) })))
    report(this.#progress)

    let failuresInRow = 0
    for (const row of rows) {
      if (signal.aborted) break
      try {
        const lyrics = await this.#find(onlineLyricsQueries(row.track, tags(row.track), untrusted))
        // Called off in the middle of a search, the song was not looked for.
        if (signal.aborted && !lyrics) break
        this.#settle(row, lyrics)
        failuresInRow = 0
      } catch (error) {
        if (signal.aborted) break
        this.#count('failed')
        failuresInRow += 1
        if (failuresInRow === 2 || /稍后|请求过多/.test(thrownText(error))) {
          await this.#handOver()
          report(this.#progress)
          throw error
        }
      }
      if (this.#changes.length >= GROUP.changes || this.#misses.length >= GROUP.misses) await this.#handOver()
      report(this.#progress)
    }
    await this.#handOver()
    return this.#progress
  }

  #count(outcome: 'matched' | 'unmatched' | 'failed'): void {
    const { done, [outcome]: before } = this.#progress
    this.#progress = { ...this.#progress, done: done + 1, [outcome]: before + 1 }
  }

  /** Each file is read once, and only where the name of a song says too little. */
  async #readTags(): Promise<(track: AudioTrack) => SongTags> {
    const { rows, transport, signal } = this.#options
    const known = new Map<string, SongTags>()
    const keyOf = ({ originalMediaId, mediaId, originalSrc, src, id }: AudioTrack) =>
      originalMediaId ?? mediaId ?? originalSrc ?? src ?? id
    for (const { track } of rows) {
      if (signal.aborted) break
      const key = keyOf(track)
      if (!transport.tags || known.has(key) || !shouldReadOnlineLyricsTags(track)) continue
      known.set(key, await transport.tags(track).catch(() => ({})))
    }
    return (track) => known.get(keyOf(track)) ?? {}
  }

  async #find([first, second]: readonly QueryPair[]): Promise<LyricsDocument | undefined> {
    if (!first) return undefined
    const candidates = await this.#search(first.search)
    const lyrics = matchedOnlineLyric(first.match, candidates)
    if (lyrics) return lyrics
    const next = second ?? alternateOnlineLyricsQuery(first, candidates)
    return next && matchedOnlineLyric(next.match, await this.#search(next.search))
  }

  async #search(query: OnlineLyricsQuery, isRetry = false): Promise<unknown> {
    const { transport, signal, env, report } = this.#options
    await waitForSlot(this.#nextSearch - env.now(), this.#options)
    if (signal.aborted) return []
    this.#nextSearch = env.now() + SPACING_MS
    try {
      return await transport.search(query)
    } catch (error) {
      const [, seconds] = PAUSE.exec(thrownText(error)) ?? []
      if (seconds === undefined || isRetry || signal.aborted) throw error
      const retryAfter = clamp(Number(seconds), 1, LONGEST_PAUSE)
      report({ ...this.#progress, retryAfter })
      this.#nextSearch = env.now() + retryAfter * 1000 + AFTER_PAUSE_MS
      return this.#search(query, true)
    }
  }

  #settle(row: OnlineLyricsRow, lyrics: LyricsDocument | undefined): void {
    const { projectId, track } = row
    if (lyrics) this.#changes.push({ projectId, trackId: track.id, source: track, lyrics })
    else if (this.#options.remember) this.#misses.push(row)
    this.#count(lyrics ? 'matched' : 'unmatched')
  }

  async #handOver(): Promise<void> {
    const [changes, misses] = [this.#changes, this.#misses]
    this.#changes = []
    this.#misses = []
    if (changes.length > 0 && !this.#options.bind(changes)) {
      throw new Error('当前演出已锁定，歌词匹配已停止')
    }
    if (misses.length > 0) await this.#options.remember?.(misses)
  }
}

/** Looks for the lyrics of these songs, and answers how far it came. */
export async function matchOnlineBatch(options: BatchOptions): Promise<OnlineLyricsProgress> {
  try {
    return await new OnlineBatch(options).run()
  } finally {
    options.transport.close()
  }
}

const identities = new WeakMap<AudioTrack, { projectId: string; text: string }>()

/** Another text after each edit that could change what is found. */
export function onlineLyricsTrackIdentity({ projectId, track }: OnlineLyricsRow): string {
  const known = identities.get(track)
  if (known?.projectId === projectId) return known.text
  const { id, fileName, title, duration, mediaId, src, originalMediaId, originalSrc } = track
  const file = mediaId ?? src ?? null
  const original = originalMediaId ?? originalSrc ?? null
  const text = JSON.stringify([projectId, id, fileName, title, duration, file, original])
  identities.set(track, { projectId, text })
  return text
}
