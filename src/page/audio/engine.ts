import type { Stop } from '#shared/scope'
import type { AudioHost, PageEnv } from '../env'
import type { Deck } from './decks/deck'

/** The meter tap: what the programme output plays, left and right. */
export interface StereoAnalysers {
  readonly left: AnalyserNode
  readonly right: AnalyserNode
}

/** A value that can be read and followed. */
export interface Observable<T> {
  get(): T
  subscribe(changed: () => void): Stop
}

/** Owns the page's one output context, the programme chain, the decks and the monitor bus. */
export interface AudioEngine {
  /** By card identifier, the most recently used deck last. */
  readonly decks: Map<string, Deck>
  /** None before the first build and after `teardown`. */
  readonly audioContext: AudioContext | null
  /** Where the envelopes of the main decks go. */
  readonly masterGain: GainNode | null
  readonly stereoAnalysers: Observable<StereoAnalysers | null>
  /** The start order for a deck that begins to sound: each call gives the next higher number. */
  nextPlayOrder(): number
  /** The system stopped the output during playback and it could not be resumed. */
  onInterrupted(run: () => void): Stop
  /** The monitor bus stopped; the message is for the operator. */
  onMonitorUnavailable(run: (message: string) => void): Stop

  /** Where the envelopes of the monitor decks go; throws while there is no live context. */
  getMonitorInput(): GainNode
  /** True when the monitor device plays; never fails. */
  prepareMonitorOutput(deviceId: string): Promise<boolean>
  disableMonitorOutput(): void

  /** The live output context, built if needed; the volume (0 to 100) sets only a new chain's fader. */
  ensureAudioEngine(volume: number): AudioContext
  /** True when the programme now plays on that device ("default" for the system's output); never fails. */
  routeOutput(deviceId: string): Promise<boolean>
  /** The running context, once the output protection is ready. */
  resumeContext(volume: number): Promise<AudioContext>
  setMasterVolume(value: number, monitorValue?: number, usesSystemVolume?: boolean, immediate?: boolean): void
  setDucking(active: boolean, percent: number): void
  /** Takes any value and repairs it. */
  setOutputFx(settings: unknown): void
  /** The compressor's present gain reduction in dB, 0 or negative. */
  getCompressionReduction(): number
  getOutputProtectionLatencySeconds(): number
  isContextAlive(): boolean
  teardown(): void
}

export declare function createAudioEngine(host: { audio: AudioHost; env: PageEnv }): AudioEngine
