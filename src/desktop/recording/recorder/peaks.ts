import { type CaptureSummary, WAVEFORM_COLUMNS } from '../capture/summary'

const FRAMES_EACH = 1_024
/** Fewer peaks for each column would put sounds into the neighbouring one. */
const LEAST_PER_COLUMN = 4

/** The loudest sample of each stretch of a recording, so that its picture needs no second look at the file. */
export class Peaks {
  readonly #peaks: number[] = []
  #frames = 0

  constructor(private readonly channels: number) {}

  /** Answers the largest sample. */
  add(samples: Float32Array): number {
    let largest = 0
    for (let at = 0; at < samples.length; at++) {
      const value = Math.abs(samples[at]!)
      if (!(value < Number.POSITIVE_INFINITY)) continue
      const stretch = Math.floor((this.#frames + Math.floor(at / this.channels)) / FRAMES_EACH)
      if (!(value <= this.#peaks[stretch]!)) this.#peaks[stretch] = value
      if (value > largest) largest = value
    }
    this.#frames += samples.length / this.channels
    return largest
  }

  /** Null for a recording so short that its file tells more. */
  summary(): CaptureSummary | null {
    const count = Math.ceil(this.#frames / FRAMES_EACH)
    if (count < WAVEFORM_COLUMNS * LEAST_PER_COLUMN) return null
    const waveform = new Array<number>(WAVEFORM_COLUMNS).fill(0)
    for (let at = 0; at < count; at++) {
      const column = Math.floor((at * WAVEFORM_COLUMNS) / count)
      waveform[column] = Math.max(waveform[column]!, this.#peaks[at] ?? 0)
    }
    return { waveform, peak: Math.max(...waveform) }
  }
}
