import type { Revised } from '#shared/online/records'
import { isRecord } from '#shared/values'
import { SerialQueue } from '../storage/serial-queue'
import type { StateStorage } from '../storage/state-storage'
import type { SignedEnvelope } from './envelope'
import { MAX_JSON, type Requester } from './requester'

const MAX_ETAG = 100

interface Cached {
  schema: 1
  envelope: SignedEnvelope
  etag: string
}

export interface SignedContentOptions<Content> {
  /** What is known before anything was published. */
  initial: Content
  /** Where the last publication is kept. */
  file: string
  storage: Pick<StateStorage, 'readJson' | 'atomicWriteJson'>
  url: string
  request: Requester
  online: () => boolean
  /** Throws unless the signature holds and the content is whole. */
  decode: (envelope: unknown) => Content
  onChange: (content: Content) => void
  maxBytes?: number
  /** Between two requests; by default there is one in a run. */
  pauseMs?: number
  clock?: () => number
}

/** What the maker publishes in revisions: the newest one that was ever verified here, with or without a network. */
export class SignedContent<Content extends Revised> {
  /** A close waits for them. */
  readonly writes = new SerialQueue()
  readonly #options: SignedContentOptions<Content>
  #content: Content
  #etag: string | null = null
  #loaded: Promise<void> | undefined
  #refresh: Promise<boolean> | null = null
  #askedAt = Number.NEGATIVE_INFINITY

  constructor(options: SignedContentOptions<Content>) {
    this.#options = options
    this.#content = options.initial
  }

  async get(): Promise<Content> {
    await this.#initialize()
    return this.#content
  }

  /** True when there was something newer. */
  refresh(): Promise<boolean> {
    this.#refresh ??= this.#ask()
      .catch(() => false)
      .finally(() => {
        this.#refresh = null
      })
    return this.#refresh
  }

  #initialize(): Promise<void> {
    this.#loaded ??= this.#load().catch(() => {})
    return this.#loaded
  }

  async #load(): Promise<void> {
    const { file, storage, decode } = this.#options
    const accepts = (value: unknown): value is Cached => {
      if (!isRecord(value) || value.schema !== 1) return false
      decode(value.envelope)
      return true
    }
    const stored = await storage.readJson(file, accepts)
    if (stored.state !== 'valid') return
    const { envelope, etag } = stored.value
    this.#content = decode(envelope)
    this.#etag = typeof etag === 'string' ? etag.slice(0, MAX_ETAG) : ''
  }

  async #ask(): Promise<boolean> {
    const { url, request, online, decode, file, storage, onChange } = this.#options
    const { maxBytes = MAX_JSON, pauseMs = Number.POSITIVE_INFINITY, clock = Date.now } = this.#options
    await this.#initialize()
    const now = clock()
    if (now - this.#askedAt < pauseMs || !online()) return false
    this.#askedAt = now
    const reply = await request({ url, maxBytes, ...(this.#etag && { etag: this.#etag }) })
    if (reply.status !== 200) return false
    const envelope: SignedEnvelope = JSON.parse(reply.data.toString('utf8'))
    const next = decode(envelope)
    const { revision } = this.#content
    // Neither an old publication nor a changed one under the same revision takes the place of what is known.
    if (next.revision < revision || (this.#etag !== null && next.revision === revision)) return false
    const cached: Cached = { schema: 1, envelope, etag: reply.etag.slice(0, MAX_ETAG) }
    await this.writes.run(() => storage.atomicWriteJson(file, cached))
    this.#etag = cached.etag
    this.#content = next
    onChange(next)
    return true
  }
}
