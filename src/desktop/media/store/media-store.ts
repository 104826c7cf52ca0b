import { mkdir, readdir, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { AUDIO_TYPES } from '#shared/media/formats'
import { SerialQueue } from '../../storage/serial-queue'
import type { StateStorage } from '../../storage/state-storage'
import { isMediaIndex, usableEntries, validMediaEntry } from './entries'
import type { MediaEntry, MediaFiles, MediaIndex, StoredMedia } from './records'
import { serialiseIndex } from './serialise-index'
import { isReceivedBesides, storedFileId } from './stored-names'

/** Changes of some entries: a whole entry for a new file, only the changed fields for a known one. */
export type EntryPatches = ReadonlyMap<string, Partial<MediaEntry>>

export interface MediaStoreOptions {
  /** The project data folder. */
  root: string
  storage: StateStorage
}

/**
 * The stored files, each named by the SHA-256 of its bytes, and the index of what is known of them.
 * Every write of the index, every import and every removal is a step of `queue`.
 */
export class MediaStore {
  readonly folder: string
  readonly indexFile: string
  readonly queue = new SerialQueue()
  readonly #storage: StateStorage
  #index: MediaIndex = { version: 1, files: {} }

  constructor(options: MediaStoreOptions) {
    this.folder = join(options.root, 'media')
    this.indexFile = join(options.root, 'media-index.json')
    this.#storage = options.storage
  }

  /** Read anew at each use: the collector replaces the whole record. Its entries stay the same objects. */
  get files(): MediaFiles {
    return this.#index.files
  }

  entry(id: unknown): MediaEntry | null {
    if (typeof id !== 'string' || !Object.hasOwn(this.files, id)) return null
    const entry = this.files[id]
    return validMediaEntry(id, entry) ? entry : null
  }

  /** The entry with the place of its file, which may be gone; null for an unknown identifier. */
  resolve(id: unknown): StoredMedia | null {
    const entry = this.entry(id)
    return entry && { ...entry, path: this.pathOf(entry) }
  }

  pathOf(entry: MediaEntry): string {
    return join(this.folder, entry.storedName)
  }

  /**
   * What is not in the index is known by its name: music that somebody has copied into the folder, and all of it
   * when the index is missing, damaged, locked or an older one. A card must not be silent beside its own file.
   * Answers the identifiers of this music.
   */
  async load(): Promise<string[]> {
    const stored = await this.#storage.readJson(this.indexFile, isMediaIndex)
    await mkdir(this.folder, { recursive: true, mode: 0o700 })
    const known = stored.state === 'valid' ? usableEntries(stored.value.files) : {}
    const others = await entriesFromNames(this.folder, known)
    this.#index = { version: 1, files: { ...known, ...others } }
    return Object.keys(others)
  }

  /** Writes the given entries, or all live ones. Only inside a step of `queue`. */
  async write(files: MediaFiles = this.files): Promise<void> {
    await this.#storage.atomicWriteSerializedJson(this.indexFile, serialiseIndex(files))
  }

  /**
   * Writes the index with these changes, and makes them live once it is on disk. Running checks write
   * into the live entries meanwhile, hence field by field. Only inside a step of `queue`.
   */
  async commit(patches: EntryPatches): Promise<void> {
    const next = { ...this.files }
    for (const [id, patch] of patches) next[id] = { ...next[id], ...patch } as MediaEntry
    await this.write(next)
    for (const [id, patch] of patches) {
      const live = this.files[id]
      if (live) Object.assign(live, patch)
      else this.files[id] = patch as MediaEntry
    }
  }

  /** Writes the index without these entries, then forgets them. Only inside a step of `queue`. */
  async forget(ids: ReadonlySet<string>): Promise<void> {
    const kept = Object.fromEntries(Object.entries(this.files).filter(([id]) => !ids.has(id)))
    await this.write(kept)
    this.#index = { version: 1, files: kept }
  }
}

/** What the names of further stored files tell; the next full checks bring the rest. */
async function entriesFromNames(folder: string, known: MediaFiles): Promise<MediaFiles> {
  const files: MediaFiles = {}
  const names = await readdir(folder).catch(() => [])
  for (const storedName of names.sort()) {
    const id = storedFileId(storedName)
    const mimeType = AUDIO_TYPES[extname(storedName)]
    if (!id || known[id] || !mimeType || (files[id] && !isReceivedBesides(storedName))) continue
    const status = await stat(join(folder, storedName)).catch(() => null)
    if (!status?.isFile()) continue
    files[id] = {
      id,
      storedName,
      sourceName: storedName,
      mimeType,
      size: status.size,
      lastModified: status.mtimeMs,
      importedAt: status.ctime.toISOString(),
    }
  }
  return files
}
