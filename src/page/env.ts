import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { Stop } from '#shared/scope'

/** One audio device as the browser lists it. */
export type OutputRecord = Pick<MediaDeviceInfo, 'deviceId' | 'groupId' | 'kind' | 'label'>

/** The audio constructors and devices, handed in so that a test brings its own. */
export interface AudioHost {
  newContext(options: { latencyHint: 'playback' | 'interactive'; sampleRate?: number }): AudioContext
  newMedia(src?: string): HTMLAudioElement
  /** A processor of the audio thread; its module has to be loaded in the context. */
  newWorklet(context: BaseAudioContext, name: string, options: AudioWorkletNodeOptions): AudioWorkletNode
  /** Opens a sound input; absent where the browser has none. */
  capture?(wanted: MediaTrackConstraints): Promise<MediaStream>
  /** Absent where the browser names no outputs: then there is no list and no fallback. */
  outputs?(): Promise<OutputRecord[]>
  onOutputsChanged(changed: () => void): Stop
}

/** Asks for the computer's MIDI ports, with system-exclusive messages. */
export type MidiHost = () => Promise<MIDIAccess>

/** Clocks, timers, storage and the state of the window, handed in so that a test turns them by hand. */
export interface PageEnv {
  /** Milliseconds since the page began. */
  now(): number
  /** Milliseconds since the epoch. */
  wallClock(): number
  timer(ms: number, run: () => void): Stop
  /** Hands over the time for which the frame is drawn: it is as even as the display. */
  frame(run: (now: number) => void): Stop
  idle(run: () => void, limitMs: number): Stop
  /** Both may throw. */
  storage: { get(key: string): string | null; set(key: string, value: string): void }
  visible(): boolean
  onVisible(changed: () => void): Stop
  focused(): boolean
  onFocus(changed: () => void): Stop
  preferences: {
    get(): UiPreferences
    set(patch: Partial<UiPreferences>): void
    onChange(changed: () => void): Stop
  }
}
