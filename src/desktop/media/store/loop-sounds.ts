import { mkdir, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import type { LoopSound } from '#shared/media/records'
import { isRecord } from '#shared/values'
import { isCanceled } from '../../jobs/cancellation'
import { untilToolGone } from '../../jobs/errors'
import type { WorkFile } from '../../jobs/work-folders'
import type { Log } from '../../storage/state-storage'
import { requireDiskSpace } from '../../system/disk-budget'
import { t } from '../../text/localization'
import type { LoopSamples } from '../../web/loop-stream'
import { declaredAudioData } from '../checks/container-facts'
import { musicSeconds } from '../checks/mp4-length'
import { firstMpegFrame } from '../checks/mpeg-frames'
import { readingRanges } from '../checks/positioned-reads'
import { type FileIdentity, fileIdentity, sameFile } from '../file-identity'
import { moveImportFile } from './import-files'
import { SONG_LABEL, type StoredMedia } from './records'

/** So much stays from one run to the next, of the sounds that were used last. */
const KEPT_BYTES = 4 * 1024 ** 3
/** A decoded second has up to so many bytes: two channels of 32 bits, 48,000 times. */
const SECOND_BYTES = 384_000

export interface LoopSoundOptions {
  folder: string
  resolve: (id: string) => StoredMedia | null
  /** Decodes a whole file, when its turn has come. */
  decode: (media: StoredMedia, signal: AbortSignal) => Promise<WorkFile>
  log: Log
}

/**
 * The samples of stored music, of which the server can repeat any range. WAV files are read where they lie. Of all
 * others there is a decoded copy, which can be made again: half written, unreadable or of another state of its
 * medium, it counts as absent.
 */
export class LoopSounds {
  readonly #options: LoopSoundOptions
  readonly #known = new Map<string, { file: FileIdentity; samples: LoopSamples }>()
  readonly #making = new Map<string, Promise<LoopSamples | null>>()
  #closing = new AbortController()

  constructor(options: LoopSoundOptions) {
    this.#options = options
  }

  /** No decode runs or waits for its turn. */
  get idle(): boolean {
    return this.#making.size === 0
  }

  async drain(): Promise<void> {
    await Promise.all(this.#making.values())
  }

  /**
   * Answers once the samples can be served; null: they can't be. Those of a song's copy come from its original: FFmpeg
   * gives the silence of the encoder with the copy.
   */
  async prepare(id: unknown, originalId?: unknown): Promise<LoopSound | null> {
    const media = isMediaId(id) ? this.#options.resolve(id) : null
    if (!media) return null
    const isCopy = media.formatLabel === SONG_LABEL && isMediaId(originalId)
    const source = (isCopy && this.#options.resolve(originalId)) || media
    const samples = (await this.samples(media.id)) ?? (await this.#make(media, source))
    if (!samples) return null
    const { sampleRate, frames } = samples
    return { sampleRate, frames, seekLag: await seekLagOf(media) }
  }

  /** What can be served at once. */
  async samples(id: string): Promise<LoopSamples | null> {
    const media = this.#options.resolve(id)
    const status = media && (await stat(media.path).catch(() => null))
    if (!media || !status) return null
    const known = this.#known.get(id)
    if (known && sameFile(known.file, status)) return known.samples
    const samples = (await samplesOf(media.path)) ?? (await this.#copied(media, status))
    if (samples) this.#known.set(id, { file: fileIdentity(status), samples })
    return samples
  }

  async remove(id: string): Promise<void> {
    this.#known.delete(id)
    for (const path of [this.#noteOf(id), this.#copyOf(id)]) await rm(path, { force: true })
  }

  /** Lets the sounds go that were not used for longest. Only at the start: a running show loses nothing. */
  async trim(most = KEPT_BYTES): Promise<void> {
    const { folder } = this.#options
    const names = await readdir(folder).catch(() => [])
    const sounds = await Promise.all(
      [...new Set(names.map((name) => name.slice(0, name.indexOf('.'))))]
        .filter(isMediaId)
        .map(async (id) => ({
          id,
          size: (await stat(this.#copyOf(id)).catch(() => null))?.size ?? 0,
          usedAt: (await stat(this.#noteOf(id)).catch(() => null))?.mtimeMs ?? 0,
        })),
    )
    let kept = 0
    for (const { id, size, usedAt } of sounds.sort((a, b) => b.usedAt - a.usedAt)) {
      kept += size
      if (usedAt === 0 || kept > most) await this.remove(id)
    }
  }

  /** Ends what runs; the next request after a close that came to nothing works again. */
  stopForClose(): void {
    this.#closing.abort()
  }

  #copyOf(id: string): string {
    return join(this.#options.folder, `${id}.wav`)
  }

  /** Tells of which state of its medium a copy was made, and by its own time when it was used last. */
  #noteOf(id: string): string {
    return join(this.#options.folder, `${id}.json`)
  }

  async #copied({ id, formatLabel, path }: StoredMedia, medium: FileIdentity): Promise<LoopSamples | null> {
    try {
      const note: unknown = JSON.parse(await readFile(this.#noteOf(id), 'utf8'))
      if (!isRecord(note) || !sameFile(note as unknown as FileIdentity, medium)) return null
      // Of a song's copy, one that doesn't say what it was made from has the silence of the encoder.
      if (formatLabel === SONG_LABEL && !note.from) return null
      const now = new Date()
      await utimes(this.#noteOf(id), now, now)
      const samples = await samplesOf(this.#copyOf(id))
      const seconds = await readingRanges(path, medium.size, undefined, musicSeconds)
      if (!samples || seconds === null) return samples
      // FFmpeg gives the last packet whole, with the silence that fills it.
      return { ...samples, frames: Math.min(samples.frames, Math.round(seconds * samples.sampleRate)) }
    } catch {
      return null
    }
  }

  #make(media: StoredMedia, source: StoredMedia): Promise<LoopSamples | null> {
    const { id } = media
    const running = this.#making.get(id)
    if (running) return running
    const making = this.#decode(media, source).finally(() => this.#making.delete(id))
    this.#making.set(id, making)
    return making
  }

  async #decode(media: StoredMedia, source: StoredMedia): Promise<LoopSamples | null> {
    const { folder, decode, log } = this.#options
    const { id, path } = media
    if (this.#closing.signal.aborted) this.#closing = new AbortController()
    const { signal } = this.#closing
    try {
      const before = fileIdentity(await stat(path))
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await requireDiskSpace(folder, Math.ceil((media.verification?.duration ?? 0) * SECOND_BYTES))
      const sound = await decode(source, signal)
      try {
        if (!sameFile(before, await stat(path))) return null
        await this.remove(id)
        // Flushed before the note: after a power cut it would vouch for silence.
        await moveImportFile(sound.path, this.#copyOf(id))
        await writeFile(this.#noteOf(id), JSON.stringify({ ...before, from: source.id }), { mode: 0o600 })
      } finally {
        await sound.cleanup().catch(() => {})
      }
      return await this.samples(id)
    } catch (error) {
      await untilToolGone(error)
      if (!isCanceled(error)) log(t('循环素材准备失败，将按普通方式循环'), error)
      return null
    }
  }
}

async function samplesOf(path: string): Promise<LoopSamples | null> {
  try {
    const facts = await declaredAudioData(path, (await stat(path)).size)
    return facts?.kind === 'wav' && facts.samples ? { path, ...facts.samples } : null
  } catch {
    return null
  }
}

/** Of MP3 files, the browser counts the silence of the encoder whenever it seeks. */
async function seekLagOf({ path }: StoredMedia): Promise<number> {
  const { size } = await stat(path)
  return (await firstMpegFrame(path, size).catch(() => null))?.leftOut ?? 0
}
