import { type FileHandle, open } from 'node:fs/promises'
import { bytesOf, writeFully } from '../capture/blocks'
import { frameBytes, HEADER_BYTES, MAX_DATA_BYTES, recordingHeader } from '../capture/header'
import { type CaptureSummary, summarizeCapture } from '../capture/summary'
import { Peaks } from './peaks'

/** More unwritten sound would make the last flush of a slow disk too long. */
const FLUSH_EACH_MS = 5_000

interface Options {
  rate: number
  channels: number
  /** Told at once when the disk takes no more; `finish` rejects with the reason. */
  onRefusal: () => void
}

/** Writes sound as it comes into a new file, which reads whenever the recorder dies. */
export class CaptureWriter {
  readonly #file: Promise<FileHandle>
  readonly #peaks: Peaks
  /** All that was asked of the file, in order. */
  #written: Promise<void>
  #flushedAt = performance.now()
  #frames = 0

  constructor(
    path: string,
    private readonly options: Options,
  ) {
    this.#peaks = new Peaks(options.channels)
    this.#file = open(path, 'wx+', 0o600)
    this.#written = this.#file.then((file) => writeFully(file, recordingHeader({ ...options, frames: 0 }), 0))
    this.#written.catch(options.onRefusal)
  }

  get seconds(): number {
    return this.#frames / this.options.rate
  }

  /** Takes what still fits into a WAV file, and answers its largest sample. */
  add(samples: Float32Array): { peak: number; full: boolean } {
    const { channels, onRefusal } = this.options
    const room = Math.floor(MAX_DATA_BYTES / frameBytes(channels)) - this.#frames
    const taken = samples.subarray(0, room * channels)
    const position = HEADER_BYTES + this.#frames * frameBytes(channels)
    this.#frames += taken.length / channels
    this.#written = this.#written.then(() => this.#write(taken, position))
    this.#written.catch(onRefusal)
    return { peak: this.#peaks.add(taken), full: taken.length < samples.length }
  }

  async #write(samples: Float32Array, position: number): Promise<void> {
    const file = await this.#file
    await writeFully(file, bytesOf(samples), position)
    if (performance.now() - this.#flushedAt < FLUSH_EACH_MS) return
    await file.datasync()
    this.#flushedAt = performance.now()
  }

  /** Completes the header, and says what was recorded. */
  async finish(): Promise<CaptureSummary> {
    const file = await this.#file
    try {
      await this.#written
      const facts = { ...this.options, frames: this.#frames }
      const summary = this.#peaks.summary() ?? (await summarizeCapture(file, facts))
      await writeFully(file, recordingHeader(facts), 0)
      await file.sync()
      return summary
    } finally {
      await file.close()
    }
  }
}
