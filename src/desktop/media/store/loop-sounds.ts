import { stat } from 'node:fs/promises'
import { isMediaId } from '#shared/identifiers'
import type { LoopSound } from '#shared/media/records'
import type { LoopSamples } from '../../web/loop-stream'
import { declaredAudioData } from '../checks/container-facts'
import { type FileIdentity, fileIdentity, sameFile } from '../file-identity'
import type { StoredMedia } from './records'

export interface LoopSoundOptions {
  resolve: (id: string) => StoredMedia | null
}

/** Finds the samples of stored music, so that the server can repeat any range of them. */
export class LoopSounds {
  readonly #options: LoopSoundOptions
  readonly #known = new Map<string, { file: FileIdentity; samples: Promise<LoopSamples | null> }>()

  constructor(options: LoopSoundOptions) {
    this.#options = options
  }

  /** Answers once the samples can be served; null: they can't be. */
  async prepare(id: unknown): Promise<LoopSound | null> {
    const samples = isMediaId(id) ? await this.samples(id) : null
    return samples && { sampleRate: samples.sampleRate, frames: samples.frames }
  }

  async samples(id: string): Promise<LoopSamples | null> {
    const media = this.#options.resolve(id)
    const status = media && (await stat(media.path).catch(() => null))
    if (!media || !status) return null
    const known = this.#known.get(id)
    if (known && sameFile(known.file, status)) return known.samples
    const samples = samplesOf(media.path, status.size)
    this.#known.set(id, { file: fileIdentity(status), samples })
    return samples
  }
}

async function samplesOf(path: string, size: number): Promise<LoopSamples | null> {
  const facts = await declaredAudioData(path, size).catch(() => null)
  return facts?.kind === 'wav' && facts.samples ? { path, ...facts.samples } : null
}
