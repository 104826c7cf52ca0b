import { lstat, readFile } from 'node:fs/promises'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'
import type { CaptureFacts } from './header'
import { type CaptureSummary, WAVEFORM_COLUMNS } from './summary'

const MAX_BYTES = 32 * 1024
const MAX_TEXT = 160

/** Kept beside a finished take, so that it needn't be read through again. */
export interface RecordingDescription extends CaptureSummary {
  seconds: number
  rate: number
  channels: number
  device: string
  message?: string
}

/** The description of this very capture, or null when there is none that fits it. */
export async function readDescription(
  path: string,
  { frames, rate, channels }: CaptureFacts,
): Promise<RecordingDescription | null> {
  try {
    const facts = await lstat(path)
    if (!facts.isFile() || facts.size > MAX_BYTES) return null
    const value: unknown = JSON.parse(await readFile(path, 'utf8'))
    if (!isRecord(value) || value.rate !== rate || value.channels !== channels) return null
    const { seconds, peak, waveform, device, message } = value
    if (!isNumber(seconds) || Math.abs(seconds - frames / rate) > 0.001 || !isNumber(peak)) return null
    if (!isWaveform(waveform)) return null
    return {
      seconds,
      rate,
      channels,
      peak,
      waveform,
      device: text(device) ?? '',
      message: text(message),
    }
  } catch {
    // Whatever is wrong with it, the capture itself tells the same.
    return null
  }
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isWaveform = (value: unknown): value is number[] =>
  Array.isArray(value) && value.length > 0 && value.length <= WAVEFORM_COLUMNS && value.every(isNumber)
const text = (value: unknown) => (typeof value === 'string' ? cutText(value, MAX_TEXT) : undefined)
