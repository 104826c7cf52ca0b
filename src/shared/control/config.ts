import { isTimecodeRate, type TimecodeRate } from '../timecode/rates'
import { clamp, isRecord } from '../values'
import { type MidiBinding, normalizeMidiBindings } from './bindings'
import { type MidiControlMode, normalizeMidiScrollConfig, normalizeMidiVolumeConfig } from './knobs'

type Protocol = 'mtc' | 'ltc'
export type LossBehavior = 'stop' | 'pause' | 'continue'

/**
 * What is kept of MIDI control, and of timecode, which has no document of its own: both use one MIDI input. Whether MIDI
 * control is on isn't kept: each start begins without.
 */
export interface ProControlConfig {
  /** The master switch of timecode. */
  readonly timecodeEnabled: boolean
  /** For control and received timecode; empty leaves the choice to the player. */
  readonly midiInputId: string
  readonly bindings: readonly MidiBinding[]
  readonly volumeMode: MidiControlMode
  readonly volumeStep: number
  readonly volumeReverse: boolean
  readonly scrollMode: MidiControlMode
  readonly scrollStep: number
  readonly scrollReverse: boolean

  readonly direction: 'receive' | 'send'
  // Received timecode.
  readonly source: Protocol
  /** Empty is the system's own input. */
  readonly audioInputId: string
  /** Counted from 0. */
  readonly audioChannel: number
  readonly fps: TimecodeRate
  /** "HH:MM:SS:FF": what meets the IN point of a card without a start of its own. */
  readonly offset: string
  /** Added to the position that the timecode asks for. */
  readonly latencyMs: number
  /** Without progress for so long, timecode counts as lost. */
  readonly lossMs: number
  /** What older versions know of `lossBehavior`. */
  readonly stopOnLoss: boolean
  readonly lossBehavior: LossBehavior
  // Sent timecode.
  readonly sendSource: Protocol
  /** As `offset`. */
  readonly outputOffset: string
  readonly outputMidiId: string
  readonly outputAudioId: string
  /** Counted from 1; 0 is none. */
  readonly outputChannel: number
  readonly outputLevelDb: number
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const timecode = (value: unknown, usual: string) => (typeof value === 'string' ? value.slice(0, 11) : usual)
const protocol = (value: unknown): Protocol => (value === 'ltc' ? 'ltc' : 'mtc')

const within = (value: unknown, low: number, high: number, usual: number) =>
  typeof value === 'number' && Number.isFinite(value) ? clamp(value, low, high) : usual
const channel = (value: unknown, last: number) =>
  Number.isInteger(value) ? clamp(value as number, 0, last) : 0

function lossBehaviorOf({ lossBehavior, stopOnLoss }: Record<string, unknown>): LossBehavior {
  if (lossBehavior === 'stop' || lossBehavior === 'pause' || lossBehavior === 'continue') return lossBehavior
  return stopOnLoss === false ? 'continue' : 'stop'
}

/** A complete document out of any value. */
export function normalizeControlConfig(value: unknown): ProControlConfig {
  const given = isRecord(value) ? value : {}
  const volume = normalizeMidiVolumeConfig({
    mode: given.volumeMode,
    step: given.volumeStep,
    reverse: given.volumeReverse,
  })
  const scroll = normalizeMidiScrollConfig({
    mode: given.scrollMode,
    step: given.scrollStep,
    reverse: given.scrollReverse,
  })
  return {
    // Older documents have a switch for each direction.
    timecodeEnabled:
      typeof given.timecodeEnabled === 'boolean'
        ? given.timecodeEnabled
        : given.enabled === true || given.outputEnabled === true,
    midiInputId: text(given.midiInputId),
    bindings: normalizeMidiBindings(given.bindings),
    volumeMode: volume.mode,
    volumeStep: volume.step,
    volumeReverse: volume.reverse,
    scrollMode: scroll.mode,
    scrollStep: scroll.step,
    scrollReverse: scroll.reverse,
    source: protocol(given.source),
    audioInputId: text(given.audioInputId),
    audioChannel: channel(given.audioChannel, 31),
    fps: isTimecodeRate(given.fps) ? given.fps : 25,
    offset: timecode(given.offset, '00:00:00:00'),
    latencyMs: within(given.latencyMs, -500, 500, 0),
    lossMs: within(given.lossMs, 250, 5000, 1000),
    stopOnLoss: given.stopOnLoss !== false,
    lossBehavior: lossBehaviorOf(given),
    direction: given.direction === 'send' ? 'send' : 'receive',
    sendSource: protocol(given.sendSource),
    outputOffset: timecode(given.outputOffset, '01:00:00:00'),
    outputMidiId: text(given.outputMidiId),
    outputAudioId: text(given.outputAudioId),
    outputChannel: channel(given.outputChannel, 32),
    outputLevelDb: within(given.outputLevelDb, -30, -6, -18),
  }
}
