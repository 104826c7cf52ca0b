import { isMediaId } from '#shared/identifiers'
import { type OnlineLyricsQuery, queryDuration, type SongTags } from '#shared/lyrics/online'
import { isRecord } from '#shared/values'
import type { PageId } from '../../host/host'
import type { Requester } from '../../online/requester'
import { pauseOf, rateLimited, readReply } from './replies'

const PATH = '/api/ombrix/v1/ipad-lyrics/'
const MAX_REPLY = 512 * 1024
const DEADLINE_MS = 20_000
const SPACING_MS = 750
const MAX_CANDIDATES = 5
const ENDED = '歌词匹配任务已结束'

/** One batch of a page. The service's token lives and dies with it. */
interface Job {
  readonly id: string
  readonly owner: PageId
  readonly end: AbortController
  /** A search or a look at a file is under way. */
  active: boolean
  /** No search may start earlier. */
  nextRequest: number
  token?: string
}

export interface OnlineLyricsOptions {
  /** Of the maker's service; null where there is none. */
  address: string | null
  /** Asked for with the first request. */
  requester: () => Requester
  /** False while the window closes and while the project data is about to move. */
  allowed: () => boolean
  /** Title and artist that a stored file names; rejects when there is none. */
  readTags: (mediaId: string, signal: AbortSignal) => Promise<SongTags>
  /** Milliseconds, never going back. */
  clock?: () => number
}

/** Asks the maker's service for lyrics: one batch at a time, no faster than the service wants. */
export class OnlineLyrics {
  readonly #options: OnlineLyricsOptions
  readonly #clock: () => number
  #request: Requester | undefined
  #job: Job | undefined
  /** Until then the service wants to be left alone, whoever asks. */
  #resumeAt = 0

  constructor(options: OnlineLyricsOptions) {
    this.#options = options
    this.#clock = options.clock ?? (() => performance.now())
  }

  begin(owner: PageId, batch: unknown): true {
    const { address, allowed } = this.#options
    if (!address || !allowed() || typeof batch !== 'string' || !/^[0-9a-f]{32}$/.test(batch)) {
      throw new Error('歌词匹配请求无效')
    }
    if (this.#job) throw new Error('已有歌词匹配任务，请先停止')
    this.#refuseWhilePaused()
    this.#job = { id: batch, owner, end: new AbortController(), active: false, nextRequest: 0 }
    return true
  }

  /** Whatever goes wrong, a song without tags is one that names nothing. */
  async tags(owner: PageId, batch: unknown, mediaId: unknown): Promise<SongTags> {
    const job = this.#running(owner, batch)
    if (job.active || !isMediaId(mediaId)) return {}
    return this.#during(job, async () => {
      const tags = await this.#options.readTags(mediaId, job.end.signal).catch(() => ({}))
      return this.#isCurrent(job) ? tags : {}
    })
  }

  async search(owner: PageId, batch: unknown, given: unknown): Promise<readonly unknown[]> {
    const job = this.#running(owner, batch)
    const query = checkedQuery(given)
    this.#refuseWhilePaused()
    if (job.active || this.#clock() < job.nextRequest) throw new Error('歌词查询间隔过短，请稍后重试')
    job.nextRequest = this.#clock() + SPACING_MS
    return this.#during(job, async () => {
      // A token can expire between two searches; a fresh one must hold.
      for (let attempt = 0; attempt < 2; attempt += 1) {
        job.token ??= await this.#openSession(job)
        const answer = await this.#ask(job, 'search', query, job.token)
        if (answer === null) {
          delete job.token
          continue
        }
        if (!isRecord(answer) || !Array.isArray(answer.songs)) throw new Error('歌词应答格式异常')
        return answer.songs.slice(0, MAX_CANDIDATES)
      }
      throw new Error('歌词会话已结束，请重新匹配')
    })
  }

  /** Without a batch, whatever runs for this page; without a page, for any. */
  close(owner?: PageId, batch?: unknown): void {
    const job = this.#job
    if (!job || (owner !== undefined && job.owner !== owner) || (batch !== undefined && job.id !== batch))
      return
    this.#job = undefined
    job.end.abort()
  }

  async #during<T>(job: Job, work: () => Promise<T>): Promise<T> {
    job.active = true
    try {
      return await work()
    } finally {
      job.active = false
    }
  }

  #isCurrent(job: Job): boolean {
    return this.#job === job && this.#options.allowed()
  }

  #running(owner: PageId, batch: unknown): Job {
    const job = this.#job
    if (!job || job.id !== batch || job.owner !== owner || !this.#options.allowed()) throw new Error(ENDED)
    return job
  }

  #refuseWhilePaused(): void {
    const left = this.#resumeAt - this.#clock()
    if (left > 0) throw rateLimited(Math.ceil(left / 1000))
  }

  async #openSession(job: Job): Promise<string> {
    const answer = await this.#ask(job, 'session', {})
    const token = isRecord(answer) ? answer.token : undefined
    if (typeof token !== 'string' || !/^[A-Za-z0-9_-]{43}$/.test(token)) {
      throw new Error('在线歌词会话暂未建立')
    }
    return token
  }

  /** The answer's JSON, or null where the session counts no more. */
  async #ask(job: Job, name: 'session' | 'search', body: object, token?: string): Promise<unknown> {
    const { address, requester } = this.#options
    this.#request ??= requester()
    const reply = await this.#request({
      url: `${address}${PATH}${name}`,
      method: 'POST',
      body,
      ...(token && { authorization: `Bearer ${token}` }),
      signal: job.end.signal,
      timeoutMs: DEADLINE_MS,
      maxBytes: MAX_REPLY,
    }).catch((cause) => {
      throw new Error(job.end.signal.aborted ? ENDED : '无法连接在线歌词服务，请检查网络后重试', { cause })
    })
    if (!this.#isCurrent(job)) throw new Error(ENDED)
    if (reply.status === 429) {
      const seconds = pauseOf(reply)
      this.#resumeAt = this.#clock() + seconds * 1000
      throw rateLimited(seconds)
    }
    return readReply(reply)
  }
}

/** Only these three fields leave the computer, and only as a person would write them. */
function checkedQuery(given: unknown): OnlineLyricsQuery {
  const query = isRecord(given) ? given : {}
  const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  const title = textOf(query.title)
  const artist = textOf(query.artist)
  const text = artist ? `${title} ${artist}` : title
  if (title === '' || text.length > 240 || [...text].length > 120 || /\p{Cc}/u.test(text)) {
    throw new Error('歌词查询参数无效')
  }
  return { title, artist, ...queryDuration(query.duration) }
}
