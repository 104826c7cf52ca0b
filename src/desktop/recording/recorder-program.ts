import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { RecordingDevice } from '#shared/recording/records'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'
import { WAVEFORM_COLUMNS } from './capture/summary'

const MAX_TAIL = 120
const MAX_FAILURE = 240
const MAX_ERROR_OUTPUT = 1_024
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL = /[\u0000-\u001f\u007f]/g

/** What a recorder says, checked and bounded: it may be a program of the system's maker or of ours. */
export type RecorderNews =
  | { event: 'started'; rate: number; channels: number; device: string }
  | { event: 'meter'; seconds: number; peak: number; tail: number[] }
  | { event: 'capture-stopped' }
  | { event: 'finished'; full: boolean; interrupted: boolean; peak: number; waveform: number[] }
  | { event: 'failure'; message: string }

/** A number that can be shown; whatever is none counts as 0. */
export const finite = (value: unknown, limit = Number.POSITIVE_INFINITY): number =>
  Number.isFinite(value) ? Math.min(limit, Math.max(0, value as number)) : 0

const levels = (value: unknown, most: number): number[] =>
  Array.isArray(value) ? value.slice(0, most).map((level) => finite(level, 4)) : []
const text = (value: unknown, most: number) => (typeof value === 'string' ? cutText(value, most) : '')

/** The outputs that a recorder lists; it may say more of each. */
export function readOutputs(answer: string): RecordingDevice[] {
  const listed: unknown = JSON.parse(answer)
  if (!Array.isArray(listed)) throw new Error('The recorder answered no list')
  return listed.filter(isRecord).flatMap(({ uid, name, isDefault }) => {
    const known = typeof uid === 'string' && typeof name === 'string'
    return known ? [{ uid, name, isDefault: isDefault === true }] : []
  })
}

/** Null for a line that says nothing known. */
function readNews(line: string): RecorderNews | null {
  let said: unknown
  try {
    said = JSON.parse(line)
  } catch {
    return null
  }
  if (!isRecord(said)) return null
  switch (said.event) {
    case 'started': {
      const { rate, channels } = said
      return {
        event: 'started',
        rate: finite(rate),
        channels: finite(channels),
        device: text(said.device, 160),
      }
    }
    case 'meter': {
      const { seconds, peak, tail } = said
      return { event: 'meter', seconds: finite(seconds), peak: finite(peak, 4), tail: levels(tail, MAX_TAIL) }
    }
    case 'capture-stopped':
      return { event: 'capture-stopped' }
    case 'finished':
      return {
        event: 'finished',
        full: said.reason === 'size-limit',
        interrupted: said.interrupted === true,
        peak: finite(said.peak, 64),
        waveform: levels(said.waveform, WAVEFORM_COLUMNS),
      }
    case 'failure':
      return { event: 'failure', message: text(said.message, MAX_FAILURE) }
    default:
      return null
  }
}

/** Follows a running recorder; answers what it has complained of last. */
export function followRecorder(child: ChildProcess, hear: (news: RecorderNews) => void): () => string {
  createInterface({ input: child.stdout! }).on('line', (line) => {
    const news = readNews(line)
    if (news) hear(news)
  })
  let complaints = ''
  child.stderr!.setEncoding('utf8').on('data', (part: string) => {
    complaints = (complaints + part).slice(-MAX_ERROR_OUTPUT)
  })
  // A recorder that has just ended hears no stop.
  child.stdin!.on('error', () => {})
  return () => complaints.replace(CONTROL, ' ').trim().slice(-MAX_FAILURE)
}
