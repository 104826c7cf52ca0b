import type { TimecodeRate } from './rates'

/** What the page and the two LTC processors of the audio thread say to each other. */

export const LTC_OUTPUT = { module: '/ltc-output-worklet.js', processor: 'ombrix-ltc-output' } as const
export const LTC_INPUT = { module: '/ltc-worklet.js', processor: 'ombrix-ltc-decoder' } as const

/** The signal must not be loud, whatever was stored. */
export const LTC_LEVEL_DB = { lowest: -30, highest: -6 } as const
/** The longest time by which the signal can be held back, or leave ahead. */
export const LONGEST_LTC_DELAY = 0.1

export interface LtcOutputOptions {
  readonly fps: TimecodeRate
  /** Counted from 1. */
  readonly channel: number
  readonly levelDb: number
}

/** Comes every few milliseconds, also while nothing plays: without it the signal ends. */
export interface LtcTransport {
  readonly type: 'transport'
  readonly playing: boolean
  /** Timecode in seconds. */
  readonly position: number
  /** The context's time at which that was the position. */
  readonly contextTime: number
  /** The signal begins anew there, however close it is. */
  readonly locate: boolean
  /** How much later than this signal the programme is heard; below 0 when it is heard earlier. */
  readonly outputLatencySeconds: number
}

/** The transport messages stopped while the signal ran, and have stayed away for seconds. */
export interface LtcStarved {
  readonly starved: true
}

export interface LtcInputOptions {
  readonly fps: TimecodeRate
  /** Counted from 0. */
  readonly channel: number
}

export type LtcInputReport =
  | {
      readonly bits: Uint8Array
      /** The signal's level, 1 at full scale. */
      readonly peak: number
      /** The context's time at the end of the frame. */
      readonly contextTime: number
    }
  | { readonly rateMismatch: true; readonly detectedFps: number }
