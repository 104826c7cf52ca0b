import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import { validFineWaveformDetail, type WaveformDetail } from '#shared/media/waveform-detail'
import { isRecord } from '#shared/values'
import { type FileIdentity, fileIdentity, sameFile } from '../file-identity'
import type { StoredMedia } from './records'

export interface FineWaveformOptions {
  folder: string
  resolve: (id: string) => StoredMedia | null
  /** Decodes a file for its fine waveform; undefined when that has to wait. */
  build: (media: StoredMedia) => Promise<WaveformDetail | undefined>
}

/**
 * The finest waveforms, one file for each identifier. All of it can be made again, so a file that is
 * half written, unreadable or of another state of its media simply counts as absent.
 */
export class FineWaveformCache {
  readonly #options: FineWaveformOptions
  readonly #writes = new Map<string, Promise<void>>()
  readonly #builds = new Map<string, Promise<WaveformDetail | null>>()

  constructor(options: FineWaveformOptions) {
    this.#options = options
  }

  async get(id: string, { allowBuild = false } = {}): Promise<WaveformDetail | null> {
    const media = this.#options.resolve(id)
    const status = media && (await stat(media.path).catch(() => null))
    if (!media || !status) return null
    const kept = await this.#read(id, status)
    if (kept || !allowBuild) return kept
    let building = this.#builds.get(id)
    if (!building) {
      building = this.#build(media, fileIdentity(status)).finally(() => this.#builds.delete(id))
      this.#builds.set(id, building)
    }
    return building
  }

  save(id: string, file: FileIdentity, detail: WaveformDetail): Promise<void> {
    return this.#afterWrites(id, async () => {
      await mkdir(this.#options.folder, { recursive: true, mode: 0o700 })
      const text = JSON.stringify({ ...fileIdentity(file), detail })
      await writeFile(this.#pathOf(id), text, { mode: 0o600 })
    })
  }

  remove(id: string): Promise<void> {
    return this.#afterWrites(id, () => rm(this.#pathOf(id), { force: true }))
  }

  get idle(): boolean {
    return this.#writes.size === 0
  }

  /** Waits for the writes under way; those that fail are made again with the next waveform. */
  async drain(): Promise<void> {
    await Promise.allSettled(this.#writes.values())
  }

  #pathOf(id: string): string {
    if (!isMediaId(id)) throw new Error(`No media identifier: ${id}`)
    return join(this.#options.folder, `${id}.json`)
  }

  #afterWrites(id: string, write: () => Promise<void>): Promise<void> {
    const writing = (this.#writes.get(id) ?? Promise.resolve()).catch(() => {}).then(write)
    this.#writes.set(id, writing)
    const done = () => {
      if (this.#writes.get(id) === writing) this.#writes.delete(id)
    }
    writing.then(done, done)
    return writing
  }

  async #read(id: string, file: FileIdentity): Promise<WaveformDetail | null> {
    await this.#writes.get(id)?.catch(() => {})
    try {
      const kept: unknown = JSON.parse(await readFile(this.#pathOf(id), 'utf8'))
      const fits = isRecord(kept) && sameFile(kept as unknown as FileIdentity, file)
      return fits && validFineWaveformDetail(kept.detail) ? kept.detail : null
    } catch {
      return null
    }
  }

  async #build(media: StoredMedia, before: FileIdentity): Promise<WaveformDetail | null> {
    try {
      const detail = await this.#options.build(media)
      const after = await stat(media.path)
      if (!validFineWaveformDetail(detail) || !sameFile(before, after)) return null
      this.save(media.id, before, detail).catch(() => {})
      return detail
    } catch {
      return null
    }
  }
}
