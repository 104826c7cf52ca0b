import { open } from 'node:fs/promises'
import type { RecordingEdit } from '#shared/recording/records'
import { clamp } from '#shared/values'
import { bytesOf, sampleBlocks, writeFully } from './blocks'
import { frameBytes, HEADER_BYTES, recordingHeader } from './header'
import { readCapture } from './read-capture'

/** No excerpt leaves louder than this: converters and codecs behind it overshoot a little. */
const PEAK_CEILING = 0.99

interface ExcerptOptions {
  signal?: AbortSignal | undefined
  /** Asked for the room that the excerpt takes, before it is written. */
  requireSpace?: (bytes: number) => Promise<void>
}

/** Writes the chosen stretch as a recording of its own, byte for byte unless its level has to change. */
export async function writeRecordingExcerpt(
  sourcePath: string,
  targetPath: string,
  { start, end, gainDb, peak }: RecordingEdit & { peak: number },
  { signal, requireSpace }: ExcerptOptions = {},
): Promise<void> {
  const source = await open(sourcePath, 'r')
  try {
    const { frames, rate, channels } = await readCapture(source)
    if (![start, end, gainDb].every(Number.isFinite)) throw new Error('请填写有效的截取范围和增益')
    const first = clamp(Math.round(start * rate), 0, frames)
    const last = clamp(Math.round(end * rate), 0, frames)
    if (last <= first) throw new Error('录音卡至少要保留一段声音')
    const gain = 10 ** (clamp(gainDb, -120, 12) / 20)
    const changes = gain !== 1 || !(peak <= PEAK_CEILING)

    await requireSpace?.(HEADER_BYTES + (last - first) * frameBytes(channels))
    const target = await open(targetPath, 'wx', 0o600)
    try {
      await writeFully(target, recordingHeader({ frames: last - first, rate, channels }), 0)
      let position = HEADER_BYTES
      for await (const { samples } of sampleBlocks(source, channels, first, last)) {
        signal?.throwIfAborted()
        if (changes) level(samples, gain)
        await writeFully(target, bytesOf(samples), position)
        position += samples.byteLength
      }
      await target.sync()
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
}

function level(samples: Float32Array, gain: number): void {
  for (let at = 0; at < samples.length; at++) {
    const value = samples[at]! * gain
    samples[at] = Number.isFinite(value) ? clamp(value, -PEAK_CEILING, PEAK_CEILING) : 0
  }
}
