import { randomUUID } from 'node:crypto'
import { isRecord } from '#shared/values'
import { SerialQueue } from '../storage/serial-queue'
import type { StateStorage } from '../storage/state-storage'
import { isMessageId } from './announcement'
import type { SignedEnvelope } from './envelope'

export const MAX_REMEMBERED = 20_000

/** What this installation remembers of the maker's news. */
export interface OnlineServicesDocument {
  schema: 1
  installationId: string
  /** The service has once recorded a report. */
  registered: boolean
  /** Messages of the kind "once" that were shown. */
  seen: string[]
  /** The last one that came, with its ETag. */
  envelope: SignedEnvelope | null
  etag: string
  /** The last one that was complete: with all its pictures, or with nothing to show. */
  cachedEnvelope?: SignedEnvelope
  cachedAt?: number
  /** Until when a message stays silent. */
  messageSnoozes?: Record<string, number>
}

function isDocument(value: unknown): value is OnlineServicesDocument {
  if (!isRecord(value)) return false
  const { schema, installationId, registered, seen } = value
  return (
    schema === 1 &&
    isMessageId(installationId) &&
    typeof registered === 'boolean' &&
    Array.isArray(seen) &&
    seen.length <= MAX_REMEMBERED &&
    seen.every(isMessageId)
  )
}

const newDocument = (): OnlineServicesDocument => ({
  schema: 1,
  installationId: randomUUID(),
  registered: false,
  seen: [],
  envelope: null,
  etag: '',
})

export class OnlineDocumentFile {
  /** A close waits for them. */
  readonly writes = new SerialQueue()
  readonly #file: string
  readonly #storage: Pick<StateStorage, 'readJson' | 'atomicWriteJson'>
  #loaded: Promise<OnlineServicesDocument> | undefined

  constructor(file: string, storage: Pick<StateStorage, 'readJson' | 'atomicWriteJson'>) {
    this.#file = file
    this.#storage = storage
  }

  /** Once in a run, also when it fails: what can't be read for a moment must not be replaced. */
  initialize(): Promise<OnlineServicesDocument> {
    this.#loaded ??= this.#load()
    return this.#loaded
  }

  /** Writes the document as it is at this moment. */
  save(document: OnlineServicesDocument): Promise<void> {
    const copy = structuredClone(document)
    return this.writes.run(() => this.#storage.atomicWriteJson(this.#file, copy))
  }

  async #load(): Promise<OnlineServicesDocument> {
    const stored = await this.#storage.readJson(this.#file, isDocument, { insist: true })
    if (stored.state === 'valid') return stored.value
    const unread = stored.state === 'unusable' && stored.copies.find(({ reason }) => reason === 'unreadable')
    if (unread) throw unread.cause
    const document = newDocument()
    await this.save(document)
    return document
  }
}
