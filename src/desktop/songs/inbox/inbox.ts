import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import type { SongInboxItem } from '#shared/songs/records'
import { cleanupAudioOutput } from '../../jobs/work-folders'
import type { FreeSpaceQuery } from '../../system/disk-budget'
import { type ExtractSound, incomingSong, receiveSong, type SongKinds, toldToPhone } from './receive'
import { isItemId, restoreInbox } from './restore'
import { InboxRoom, limits, type SongInboxPolicy } from './room'

export interface SongInboxOptions extends SongKinds {
  /** The folder of the inbox; it appears with the first song. */
  readonly root: string
  readonly extractAudio: ExtractSound
  /** The show sounds now. */
  readonly isPlaying?: () => boolean
  readonly onChange?: () => void
  readonly policy?: SongInboxPolicy
  readonly freeSpace?: FreeSpaceQuery
}

export interface AcceptOptions {
  readonly signal: AbortSignal
  readonly onExtracting?: () => void
}

const IMPORTING = '来歌正在导入，请稍候'

/** Keeps the songs that phones have sent until the operator makes cards of them or removes them. */
export class SongInbox {
  readonly policy: SongInboxPolicy
  readonly #options: SongInboxOptions
  readonly #room: InboxRoom
  #items = new Map<string, SongInboxItem>()
  /** Songs whose file is being used. */
  readonly #busy = new Set<string>()
  /** Songs that an import has taken on, with its request. */
  readonly #claims = new Map<string, string>()
  #loaded: Promise<void> | null = null

  constructor(options: SongInboxOptions) {
    this.#options = options
    this.policy = options.policy ?? limits
    this.#room = new InboxRoom(this.policy, options.freeSpace)
  }

  /** Finds the songs of earlier runs, once. A failure is tried again by the next who asks. */
  load(): Promise<void> {
    const { root, types } = this.#options
    this.#loaded ??= restoreInbox(root, types).then(
      (items) => {
        this.#items = items
      },
      (error) => {
        this.#loaded = null
        throw error
      },
    )
    return this.#loaded
  }

  /** The oldest first. */
  list(): readonly SongInboxItem[] {
    return [...this.#items.values()].sort((one, other) => one.receivedAt - other.receivedAt)
  }

  /** How many songs are on their way. */
  arrivingCount(): number {
    return this.#room.slots.size
  }

  extractingCount(): number {
    return [...this.#room.slots].filter(({ extracting }) => extracting).length
  }

  /** Resolves once the song is in the inbox; fails with what the phone is to read, where there is something to read. */
  async accept(
    body: Readable,
    name: string,
    size: number,
    { signal, onExtracting }: AcceptOptions,
  ): Promise<void> {
    const { root, extractAudio, isPlaying = () => false, onChange } = this.#options
    await this.load()
    const song = incomingSong(name, this.#options)
    const slot = this.#room.reserve(size, song.isVideo, this.list())
    const id = randomUUID()
    const folder = join(root, id)
    let isKept = false
    try {
      await mkdir(root, { recursive: true, mode: 0o700 })
      await this.#room.requireDisk(root, slot, size, song.isVideo)
      const received = await receiveSong(song, {
        body,
        size,
        folder,
        slot,
        signal,
        isPlaying,
        extractAudio,
        onExtracting: () => {
          slot.extracting = true
          onExtracting?.()
          onChange?.()
        },
      })
      this.#items.set(id, { id, name: song.storedName, size: received, receivedAt: Date.now() })
      isKept = true
    } catch (error) {
      await cleanupAudioOutput(() => rm(folder, { recursive: true, force: true }), error)
      throw toldToPhone(error)
    } finally {
      this.#room.slots.delete(slot)
      if (isKept || slot.extracting) onChange?.()
    }
  }

  /** Lets `run` use the song's file, which nobody else may use meanwhile. */
  async withFile<T>(id: string, run: (path: string) => Promise<T>): Promise<T> {
    await this.load()
    const item = this.#items.get(id)
    if (!item || this.#busy.has(id)) throw new Error('收件已处理或正在使用，请刷新后重试')
    this.#busy.add(id)
    try {
      return await run(join(this.#options.root, id, item.name))
    } finally {
      this.#busy.delete(id)
    }
  }

  /** Claims the song for an import; the claim lasts until the song is removed or the import has ended. */
  async copyForImport<T>(id: string, owner: string, copy: (path: string) => Promise<T>): Promise<T> {
    if (this.#claims.has(id)) throw new Error(IMPORTING)
    this.#claims.set(id, owner)
    try {
      return await this.withFile(id, copy)
    } catch (error) {
      this.#claims.delete(id)
      throw error
    }
  }

  /** The import has ended: what it hasn't taken can be imported again. */
  release(owner: string): void {
    for (const [id, claimant] of this.#claims) if (claimant === owner) this.#claims.delete(id)
  }

  /** `owner`: the import that has made a card of the song. */
  async remove(id: string, owner?: string): Promise<void> {
    if (!isItemId(id)) throw new Error('无效的收件编号')
    await this.load()
    const claimant = this.#claims.get(id)
    if (claimant !== undefined && claimant !== owner) throw new Error(IMPORTING)
    if (!this.#items.has(id)) return
    await this.withFile(id, (path) => rm(join(path, '..'), { recursive: true, force: true, maxRetries: 4 }))
    this.#items.delete(id)
    this.#claims.delete(id)
    this.#options.onChange?.()
  }
}
