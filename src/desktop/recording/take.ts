import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import type { RecordingTakeStatus } from '#shared/recording/records'

/** A recording and its draft folder, from the first moment until it is discarded. */
export interface RecordingTake extends Omit<RecordingTakeStatus, 'previewUrl'> {
  readonly folder: string
  /** The recording itself. */
  readonly file: string
  /** The recorder was given up, and may still write. */
  unconfirmed: boolean
}

export const TAKE_ID = /^[0-9a-f]{64}$/

/** What lies in a draft folder beside "take.wav". */
export const DRAFT = {
  /** A recording that may hold sound of the show at its end, and how many bytes of it surely hold none. */
  raw: 'endpoint-capture.wav',
  safeBytes: 'endpoint-safe-bytes',
  description: 'result.json',
  pendingDescription: 'result.pending',
} as const

export function createTake(drafts: string, id = randomBytes(32).toString('hex')): RecordingTake {
  const folder = join(drafts, id)
  return {
    id,
    folder,
    file: join(folder, 'take.wav'),
    state: 'starting',
    seconds: 0,
    rate: 0,
    channels: 0,
    peak: 0,
    waveform: [],
    tail: [],
    device: '',
    retained: false,
    unconfirmed: false,
  }
}

/** Whether the recording can be heard. */
export const isComplete = ({ state }: RecordingTake) => state === 'ready' || state === 'exporting'

export const isCapturing = ({ state }: RecordingTake) =>
  state === 'starting' || state === 'recording' || state === 'stopping'

export function statusOf(take: RecordingTake): RecordingTakeStatus {
  const { folder: _, file: __, unconfirmed: ___, ...status } = take
  return { ...status, ...(isComplete(take) && { previewUrl: `/media/${take.id}` }) }
}
