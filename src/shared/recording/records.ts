/** One output of this computer, as the recorder lists it. */
export interface RecordingDevice {
  uid: string
  name: string
  isDefault: boolean
}

export type TakeState =
  'starting' | 'recording' | 'stopping' | 'ready' | 'failed' | 'exporting' | 'discarding'

/** What the page knows of the one take there is. */
export interface RecordingTakeStatus {
  id: string
  state: TakeState
  seconds: number
  rate: number
  channels: number
  /** The largest sample of the whole take, or the level of the last moment while it records. */
  peak: number
  /** One peak for each column, once the take is complete. */
  waveform: number[]
  /** The last moments while it records, oldest first. */
  tail: number[]
  device: string
  message?: string
  /** It holds a recording that couldn't be made safe yet. */
  retained: boolean
  /** Where the finished take can be heard. */
  previewUrl?: string
}

/** Whether Windows records an output whole, or everything but this player. */
export type WindowsCaptureMode = 'exclude-process' | 'endpoint'

export interface RecordingDevices {
  supported: boolean
  devices: RecordingDevice[]
  draft: RecordingTakeStatus | null
  message?: string
  windowsMode?: WindowsCaptureMode
}

/** What the operator makes of a take. */
export interface RecordingEdit {
  /** Seconds into the take. */
  start: number
  end: number
  gainDb: number
  title: string
}
