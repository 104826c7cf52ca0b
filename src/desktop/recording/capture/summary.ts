import type { FileHandle } from 'node:fs/promises'
import { sampleBlocks } from './blocks'

export const WAVEFORM_COLUMNS = 768

/** How a whole recording looks and how loud it gets. */
export interface CaptureSummary {
  waveform: number[]
  peak: number
}

/** Reads a capture through for the peak of each column of its picture. */
export async function summarizeCapture(
  file: FileHandle,
  { frames, channels }: { frames: number; channels: number },
): Promise<CaptureSummary> {
  const waveform = new Array<number>(Math.min(WAVEFORM_COLUMNS, frames)).fill(0)
  for await (const { samples, frame } of sampleBlocks(file, channels, 0, frames)) {
    for (let at = 0; at < samples.length; at++) {
      const value = Math.abs(samples[at]!)
      const column = Math.floor(((frame + Math.floor(at / channels)) * waveform.length) / frames)
      if (value > waveform[column]! && value < Number.POSITIVE_INFINITY) waveform[column] = value
    }
  }
  return { waveform, peak: Math.max(0, ...waveform) }
}
