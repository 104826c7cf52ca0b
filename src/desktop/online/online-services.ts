import { join } from 'node:path'
import { nextMondayBeijing } from '#shared/online/china-day'
import type { Announcement } from '#shared/online/records'
import type { StateStorage } from '../storage/state-storage'
import { Activity, type ActivityFacts } from './activity'
import { decodeSnapshot, isMessageId } from './announcement'
import { AnnouncementPictures } from './announcement-pictures'
import type { SignedEnvelope } from './envelope'
import type { TrustedKeys } from './keys'
import { MAX_REMEMBERED, OnlineDocumentFile, type OnlineServicesDocument } from './online-document'
import type { Requester } from './requester'

/** The page waits for two seconds; the rest is for the way to it. */
const STARTUP_MS = 1900
/** How long a message without an end is shown from the cache. */
const LEGACY_CACHE_AGE = 7 * 24 * 60 * 60 * 1000
const MAX_ETAG = 100

export interface OnlineServicesOptions {
  userData: string
  storage: Pick<StateStorage, 'readJson' | 'atomicWriteJson'>
  /** Of the service. */
  address: string
  request: Requester
  keys: TrustedKeys
  online: () => boolean
  facts: ActivityFacts
  clock?: () => number
  startupMs?: number
}

/** The message that a start may show, and the report that the program runs. */
export class OnlineServices {
  readonly document: OnlineDocumentFile
  readonly #options: OnlineServicesOptions
  readonly #clock: () => number
  readonly #pictures: AnnouncementPictures
  readonly #activity: Activity
  /** Once it is made, nothing that arrives changes it. */
  #decision: Promise<void> | undefined
  #pending: Announcement | null = null
  #cached: Announcement | null = null
  /** Undefined until the service has answered completely. */
  #latest: Announcement | null | undefined
  readonly #offered = new Set<string>()

  constructor(options: OnlineServicesOptions) {
    const { userData, storage, address, request, online, facts, clock = Date.now } = options
    this.#options = options
    this.#clock = clock
    this.document = new OnlineDocumentFile(join(userData, 'online-services-v1.json'), storage)
    this.#pictures = new AnnouncementPictures({
      folder: join(userData, 'online-images-v1'),
      address,
      request,
    })
    this.#activity = new Activity({ address, request, online, clock, document: this.document, facts })
  }

  reportActivity(): Promise<boolean> {
    return this.#activity.reportActivity()
  }

  /** The message of this start, with its pictures; decided once, within a fixed time. */
  async check(): Promise<Announcement | null> {
    this.#decision ??= this.#decide()
    await this.#decision
    return this.#pending
  }

  /** A message of the kind "once" is used up with this. */
  async markSeen(id: string): Promise<boolean> {
    const shown = this.#pending
    if (!shown || shown.id !== id) return false
    this.#offered.add(id)
    const document = await this.document.initialize()
    if (shown.mode === 'once' && !document.seen.includes(id)) {
      if (document.seen.length >= MAX_REMEMBERED) return false
      document.seen.push(id)
      await this.document.save(document)
    }
    this.#pending = null
    return true
  }

  /** Only for what was offered in this run: the operator has never seen what came later. */
  async snoozeThisWeek(id: string): Promise<boolean> {
    try {
      const document = await this.document.initialize()
      if (!isMessageId(id) || (this.#pending?.id !== id && !this.#offered.has(id))) return false
      const now = this.#clock()
      const before = document.messageSnoozes
      const active = Object.entries(before ?? {}).filter(
        ([key, until]) => isMessageId(key) && Number.isFinite(until) && until > now,
      )
      if (active.length >= MAX_REMEMBERED && !active.some(([key]) => key === id)) return false
      document.messageSnoozes = { ...Object.fromEntries(active), [id]: nextMondayBeijing(now) }
      try {
        await this.document.save(document)
      } catch {
        if (before) document.messageSnoozes = before
        else delete document.messageSnoozes
        return false
      }
      if (this.#pending?.id === id) this.#pending = null
      return true
    } catch {
      return false
    }
  }

  async #decide(): Promise<void> {
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<void>((resolve) => {
      timer = setTimeout(resolve, this.#options.startupMs ?? STARTUP_MS)
    })
    await Promise.race([this.#prepare().catch(() => {}), late])
    clearTimeout(timer)
    const candidate = this.#latest === undefined ? this.#cached : this.#latest
    if (!candidate) return
    const document = await this.document.initialize()
    if (this.#isEligible(candidate, document) && !this.#isSnoozed(candidate.id, document)) {
      this.#pending = candidate
    }
  }

  async #prepare(): Promise<void> {
    const document = await this.document.initialize()
    void this.reportActivity()
    this.#cached = await this.#loadCached(document).catch(() => null)
    if (this.#options.online()) await this.#readAnnouncement(document)
  }

  #decode(envelope: unknown): Announcement | null {
    return decodeSnapshot(envelope, this.#options.keys)
  }

  #isEligible(message: Announcement, { seen }: OnlineServicesDocument): boolean {
    const { id, mode, expiresAt } = message
    if (this.#offered.has(id) || (mode === 'once' && seen.includes(id))) return false
    return expiresAt === undefined || Date.parse(expiresAt) > this.#clock()
  }

  #isSnoozed(id: string, { messageSnoozes = {} }: OnlineServicesDocument): boolean {
    const until = Object.hasOwn(messageSnoozes, id) ? messageSnoozes[id] : undefined
    return Number.isFinite(until) && until! > this.#clock()
  }

  async #loadCached(document: OnlineServicesDocument): Promise<Announcement | null> {
    const { cachedEnvelope, envelope, cachedAt = Number.NaN } = document
    const message = this.#decode(cachedEnvelope ?? envelope)
    if (!message || !this.#isEligible(message, document)) return null
    const fresh = message.expiresAt !== undefined || this.#clock() - cachedAt < LEGACY_CACHE_AGE
    return fresh ? this.#pictures.prepareImages(message, false) : null
  }

  async #readAnnouncement(document: OnlineServicesDocument): Promise<void> {
    const { address, request } = this.#options
    const { status, data, etag } = await request({
      url: `${address}/api/ombrix/v1/announcement`,
      ...(document.envelope && { etag: document.etag }),
    })
    const envelope: SignedEnvelope | null =
      status === 200 ? JSON.parse(data.toString('utf8')) : status === 304 ? document.envelope : null
    if (!envelope) return
    const message = this.#decode(envelope)
    const previous = this.#previous(document)
    document.envelope = envelope
    if (status === 200) document.etag = etag.slice(0, MAX_ETAG)

    if (!message || !this.#isEligible(message, document)) {
      this.#latest = null
      this.#cached = null
      await this.#keep(document, envelope)
      return this.#pictures.pruneImages([])
    }
    // First, so that the tag outlives a picture that can't be fetched.
    await this.document.save(document)
    try {
      this.#latest = await this.#pictures.prepareImages(message, true)
      await this.#keep(document, envelope)
    } finally {
      await this.#pictures.pruneImages([message, previous])
    }
  }

  #previous({ cachedEnvelope }: OnlineServicesDocument): Announcement | null {
    try {
      return this.#decode(cachedEnvelope)
    } catch {
      return null
    }
  }

  #keep(document: OnlineServicesDocument, envelope: SignedEnvelope): Promise<void> {
    document.cachedEnvelope = envelope
    document.cachedAt = this.#clock()
    return this.document.save(document)
  }
}
