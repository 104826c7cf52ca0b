import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { PersistedState } from '#shared/show/records'

/** Stands for the path of a dropped file; good once, for a short time, for the page that dropped it. */
export type DropHandle = string

export interface LoadedState {
  version: 1
  /** Null when there is nothing that could be restored. */
  data: PersistedState | null
  updatedAt: string | null
}

export interface Saved {
  ok: true
}

export interface SavedState extends Saved {
  updatedAt: string
}

/** What the page answers when the window wants to close. */
export type CloseFlushResult = { ok: true } | { ok: false; message: string }

export interface SystemVolume {
  supported: boolean
  /** 0 to 100. */
  volume: number | null
}

/** A monitor's display fields, each a number and each optional. */
export type MonitorDisplayFields = Partial<Record<'scale' | 'lyrics' | 'cue' | 'lyricTrimMs', number>>

export interface MonitorDisplayDocument {
  version: 1
  /** By slot, "1" to "32". */
  monitors: Record<string, MonitorDisplayFields>
}

/** Panel layout and the like, known before the first frame; raw, to be normalised by the page. */
export type InitialUiPreferences = Readonly<
  Pick<UiPreferences, 'locale' | 'theme' | 'doubleClickPlay' | 'postFadeOut'> &
    Partial<Record<keyof UiPreferences, unknown>>
>

export interface ProWindowState {
  id: string
  fullscreen: boolean
  visible: boolean
}

export type ProWindowAction = 'fullscreen' | 'focus' | 'close'

export interface StorageRestartFailure {
  stage: 'save' | 'prepare' | 'restart'
  message: string
  detail?: string
}

export interface ShowPackageProgress {
  operation: 'import' | 'export'
  phase: 'preparing' | 'packing' | 'unpacking' | 'checking' | 'extracting' | 'copying' | 'finishing'
  transferId?: string
  cancellable?: boolean
  playbackProtected?: boolean
  done?: number
  total?: number
}

export type SettingsKey = 'control' | 'outputFx' | 'schedule' | 'monitor' | 'lyrics'
export type SettingsDocument = Record<string, unknown>

export interface RemoteActionDispatch {
  dispatchId: string
  /** Milliseconds since the epoch. */
  expiresAt: number
  action: unknown
}

/** What a phone is told of its action. */
export type RemoteActionResult = { ok: true } | { ok: false; message: string }

export interface Activity {
  active: boolean
}

/** A frame of the show that this computer follows. */
export interface SyncFrameEvent {
  generation: number
  receivedAt: number
  globalStopRevision?: number
  [field: string]: unknown
}

export interface SyncContentEvent {
  generation: number
  value: { manifest: { revision: number; fingerprint: string }; [field: string]: unknown }
}

export interface SyncStopEvent {
  generation: number
  value: { revision: number; [field: string]: unknown }
}

export interface MtcTransport {
  trackId?: string | null
  position?: number
  playing?: boolean
  playbackRate?: number
  locate?: boolean
  outputLatencySeconds?: number
}

export interface MtcError {
  session: string
  error: string
}
