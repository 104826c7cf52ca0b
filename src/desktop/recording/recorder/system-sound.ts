import type { RecordingDevice } from '#shared/recording/records'
import type { SampleFormat } from '../capture/header'

/** Why the sound ended: as asked, since its output went away, or since whoever brings it has died. */
export type SoundEnd = 'stopped' | 'moved' | 'broken'

export interface SoundListener {
  /** Told before the first samples. */
  onFormat(format: SampleFormat): void
  /** Whole frames, as 32-bit floats in a buffer of their own. */
  onFrames(samples: Float32Array<ArrayBuffer>): void
}

/** Something that can be recorded. */
export interface Source {
  name: string
  /** Brings its sound until `stop`; rejects when it can't be heard at all. */
  hear(listener: SoundListener, stop: AbortSignal): Promise<SoundEnd>
}

/** An output of this computer, with all that it plays. */
export interface Output extends RecordingDevice, Source {}

/** What one system has to say about its sound. */
export interface SystemSound {
  listOutputs(): Promise<Output[]>
  /** All that this computer plays, but for one program and whatever that has started. Only Windows offers it. */
  allBut?(program: number): Source
}
