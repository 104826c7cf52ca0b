import { createHash, randomUUID } from 'node:crypto'
import { access, type FileHandle, lstat, mkdir, open, rm, stat } from 'node:fs/promises'
import { basename, extname, join, posix, win32 } from 'node:path'
import { AUDIO_TYPES } from '#shared/media/formats'
import type { ImportedMedia } from '#shared/media/records'
import type { Stop } from '#shared/scope'
import { type SyncMediaDescriptor, validMedia } from '#shared/sync/content'
import { type FileIdentity, fileIdentity, sameFile } from '../../media/file-identity'
import { importedMedia } from '../../media/store/entries'
import type { MediaStore } from '../../media/store/media-store'
import type { MediaEntry } from '../../media/store/records'
import { isWhole } from '../../media/store/take-in'
import { renameFresh } from '../../storage/files'
import { SerialQueue } from '../../storage/serial-queue'
import { type FreeSpaceQuery, requireDiskSpace } from '../../system/disk-budget'

const SCRATCH = '.sync-parts'

/** One file on its way into the store. */
export interface SyncMediaReceiver {
  /** Takes the next bytes; each call waits for the ones before. */
  write(bytes: Buffer): Promise<void>
  /** Resolves once the file is whole, has its name, and stands in the index. */
  finish(): Promise<ImportedMedia>
  /** Leaves nothing behind; without effect on a finished file. */
  abort(): Promise<void>
}

export const receiveCancelled = () =>
  Object.assign(new Error('演出接收已取消，当前播放继续。'), { name: 'AbortError' })

/** Files that are no longer where the store has put them. */
export class LostFiles extends Error {
  readonly ids: readonly string[]

  constructor(ids: readonly string[], options?: ErrorOptions) {
    super('同步素材不存在', options)
    this.ids = ids
  }
}

/** The store's music as it crosses between computers: each file is proven before it leaves, and when it has come. */
export class SyncContentMedia {
  readonly #store: MediaStore
  readonly #freeSpace: FreeSpaceQuery | undefined
  /** How many hold each file, which nothing may remove meanwhile. */
  readonly #pins = new Map<string, number>()
  /** Files whose bytes fitted their name, as they were then. */
  readonly #proven = new Map<string, FileIdentity>()

  constructor(store: MediaStore, freeSpace?: FreeSpaceQuery) {
    this.#store = store
    this.#freeSpace = freeSpace
  }

  pinnedIds(): Iterable<string> {
    return this.#pins.keys()
  }

  pin(ids: readonly string[]): Stop {
    const held = [...new Set(ids)]
    for (const id of held) this.#pins.set(id, (this.#pins.get(id) ?? 0) + 1)
    return () => {
      for (const id of held.splice(0)) {
        const left = (this.#pins.get(id) ?? 1) - 1
        if (left > 0) this.#pins.set(id, left)
        else this.#pins.delete(id)
      }
    }
  }

  /** Fails with all files that are lost, so that whoever asks can go on without them. */
  async describe(ids: readonly string[]): Promise<SyncMediaDescriptor[]> {
    const release = this.pin(ids)
    try {
      const lost = await this.#lost(ids)
      if (lost.length > 0) throw new LostFiles(lost)
      const described: SyncMediaDescriptor[] = []
      for (const id of ids) described.push(await this.#describe(this.#entry(id)))
      return described
    } finally {
      release()
    }
  }

  /** The file, ready to be read at any place; whoever asks closes it. */
  async open(id: string): Promise<FileHandle> {
    const entry = this.#entry(id)
    const proven = await this.#prove(entry)
    if (!proven) throw new Error('同步素材内容校验失败，请重新导入音乐')
    const file = await open(this.#store.pathOf(entry), 'r')
    if (sameFile(proven, await file.stat())) return file
    await file.close()
    throw new Error('同步素材在发送前发生变化')
  }

  /** Whether the store has this very file already. */
  async has({ id, size }: SyncMediaDescriptor): Promise<boolean> {
    const entry = this.#store.entry(id)
    const proven = entry && (await this.#prove(entry).catch(() => null))
    return proven?.size === size
  }

  async requireSpace(bytes: number): Promise<void> {
    await requireDiskSpace(await this.#scratchFolder(), bytes, this.#freeSpace)
  }

  async receive(descriptor: SyncMediaDescriptor, signal: AbortSignal): Promise<SyncMediaReceiver> {
    if (!isUsable(descriptor)) throw unusable()
    const { id, size } = descriptor
    const path = join(await this.#scratchFolder(), `${id}-${randomUUID()}.part`)
    const file = await open(path, 'wx', 0o600)
    const release = this.pin([id])
    const writes = new SerialQueue()
    const hash = createHash('sha256')
    let written = 0
    let ended = false
    const discard = async () => {
      if (ended) return
      ended = true
      await file.close().catch(() => {})
      await rm(path, { force: true }).finally(release)
    }
    const check = () => {
      if (signal.aborted) throw receiveCancelled()
      if (ended) throw new Error('同步素材接收已结束')
    }
    return {
      write: (bytes) =>
        writes.run(async () => {
          check()
          if (written + bytes.length > size) throw new Error('同步音频数据长度无效')
          hash.update(bytes)
          await file.writeFile(bytes)
          written += bytes.length
        }),
      finish: () =>
        writes.run(async () => {
          check()
          if (written !== size || hash.digest('hex') !== id) {
            throw new Error('同步音频完整性校验失败，请重新连接重试')
          }
          // The index that names the file outlives a power cut, and so must its bytes.
          await file.datasync()
          await file.close()
          const entry = await this.#store.queue.run(() => {
            check()
            return this.#install(path, descriptor)
          })
          await discard()
          return importedMedia(entry, descriptor.fileName)
        }),
      abort: () => writes.run(discard),
    }
  }

  /** Only inside a step of the store's queue, so that nobody else takes the name. */
  async #install(path: string, { id, fileName, extension, mimeType, size }: SyncMediaDescriptor) {
    const plain = `${id}${extension}`
    const entry: MediaEntry = {
      id,
      storedName: plain,
      sourceName: fileName,
      mimeType,
      size,
      lastModified: (await stat(path)).mtimeMs,
      importedAt: new Date().toISOString(),
    }
    const isTaken = await lstat(this.#store.pathOf(entry)).catch(() => null)
    if (!isTaken || !(await isWhole(this.#store, entry, {}))) {
      // A damaged file keeps its name: it may be playing.
      if (isTaken) entry.storedName = `${id}.sync-${randomUUID()}${extension}`
      await renameFresh(path, this.#store.pathOf(entry))
    }
    await this.#store.commit(new Map([[id, entry]]))
    return entry
  }

  #entry(id: string): MediaEntry {
    const entry = this.#store.entry(id)
    if (!entry) throw new LostFiles([id])
    return entry
  }

  async #lost(ids: readonly string[]): Promise<string[]> {
    const places = ids.map(async (id) => access(this.#store.pathOf(this.#entry(id))))
    const found = await Promise.allSettled(places)
    return ids.filter((_, at) => found[at]!.status === 'rejected')
  }

  async #describe(entry: MediaEntry): Promise<SyncMediaDescriptor> {
    const { id, sourceName, storedName } = entry
    const extension = extname(storedName)
    const proven = await this.#prove(entry)
    if (!proven) throw new Error('同步素材内容校验失败，请重新导入音乐')
    const isSame = extname(sourceName).toLowerCase() === extension
    const descriptor: SyncMediaDescriptor = {
      id,
      // A copy for playback goes by the name of what it was made from.
      fileName: isSame ? sourceName : `${basename(sourceName, extname(sourceName))}${extension}`,
      size: proven.size,
      extension,
      mimeType: AUDIO_TYPES[extension] ?? '',
    }
    const named = isUsable(descriptor) ? descriptor : { ...descriptor, fileName: `${id}${extension}` }
    if (!isUsable(named)) throw unusable()
    return named
  }

  /** The file's present state when its bytes fit its name; what the store has checked is not read again. */
  async #prove(entry: MediaEntry): Promise<FileIdentity | null> {
    const file = await stat(this.#store.pathOf(entry)).catch((cause) => {
      throw new LostFiles([entry.id], { cause })
    })
    const identity = fileIdentity(file)
    const known = this.#proven.get(entry.id)
    if (known && sameFile(known, identity)) return known
    if (!(await isWhole(this.#store, entry, {}))) return null
    this.#proven.set(entry.id, identity)
    return identity
  }

  async #scratchFolder(): Promise<string> {
    const folder = join(this.#store.folder, SCRATCH)
    await mkdir(folder, { recursive: true, mode: 0o700 })
    // What comes from outside must not land where a link leads.
    if (!(await lstat(this.#store.folder)).isDirectory()) throw new Error('同步素材目录无效')
    if (!(await lstat(folder)).isDirectory()) throw new Error('同步暂存目录无效')
    return folder
  }
}

/** A name that leads to no other folder, on whatever system. */
const isPlainName = (name: string): boolean =>
  name !== '.' && name !== '..' && name === posix.basename(name) && name === win32.basename(name)

/** Names and types come from another computer: they decide nothing but an extension out of the store's own list. */
function isUsable(descriptor: SyncMediaDescriptor): boolean {
  const { fileName, extension, mimeType } = descriptor
  const isKnown = Object.hasOwn(AUDIO_TYPES, extension) && AUDIO_TYPES[extension] === mimeType
  const isNamed = isPlainName(fileName) && extname(fileName).toLowerCase() === extension
  return validMedia(descriptor) && isKnown && isNamed
}

const unusable = () => new Error('同步音频信息无效或格式不受支持')
