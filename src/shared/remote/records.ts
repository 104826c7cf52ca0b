import type { LyricsDocument } from '../lyrics/records'
import type { StageAssistantAcknowledgement } from '../stage/assistant'
import type { MonitorNotice, NoticeDuration } from '../stage/notice'
import type { RemoteTextCue } from '../stage/text-cues'

/** A card that can't start now is named all the same: nothing is skipped. */
export type NavigationState = 'ready' | 'unready' | 'end' | 'empty' | 'blocked'

/** The card that "previous" or "next" would play. */
export interface NavigationTarget {
  readonly name: string
  readonly state: NavigationState
}

export interface RemoteNavigation {
  readonly previous: NavigationTarget
  readonly next: NavigationTarget
}

export interface RemoteShow {
  readonly id: string
  readonly name: string
  /** How many of its music cards can be played. */
  readonly trackCount: number
}

export interface RemoteCategory {
  readonly id: string
  readonly name: string
}

/** A music card that can be played. */
export interface RemoteTrack {
  readonly id: string
  readonly name: string
  /** Seconds. */
  readonly duration: number
  readonly rate: number
  readonly categoryId: string | null
  /** Its place inside its category. */
  readonly categoryOrder?: number
  readonly hasPlayed: boolean
}

/** A text card as a phone gets it: a look that was not valid is left out. */
export type PhoneTextCue = Pick<RemoteTextCue, 'id' | 'kind' | 'name' | 'text' | 'runs' | 'fontSize'> &
  Partial<RemoteTextCue>

export interface PhoneDelivery {
  readonly deliveryId: string
  /** Milliseconds since the epoch. */
  readonly sentAt: number
  readonly cue: PhoneTextCue
  /** All of them, `cue` first; absent when it is the only one. */
  readonly cues?: readonly PhoneTextCue[]
}

/** The last cue to the stage assistants, and who confirmed it. */
export interface PhoneStageAssistant {
  readonly cue: PhoneDelivery | null
  readonly acknowledgements: readonly StageAssistantAcknowledgement[]
}

/** What changes with the library, and not with the clock. */
export interface RemoteLists {
  readonly projects: readonly RemoteShow[]
  /** Those of the active show. */
  readonly categories: readonly RemoteCategory[]
  /** Those of the active show, as its navigation plays them. */
  readonly tracks: readonly RemoteTrack[]
}

/** The player as it is at one moment; identifiers are those that phones see and send back. */
interface RemoteMoment {
  /** Absent when it is unknown: an older preview no longer holds then. */
  readonly navigation?: RemoteNavigation
  readonly lyricsEnabled: boolean
  /** Those of the playing card. */
  readonly lyrics?: LyricsDocument | null
  /** The language of the computer's window. */
  readonly locale?: 'zh' | 'en'
  readonly showLocked: boolean
  readonly canClearPlayed: boolean
  readonly canEditTextCues: boolean
  readonly canSendNotice: boolean
  readonly notice: MonitorNotice | null
  readonly stageAssistant?: PhoneStageAssistant
  /** Milliseconds since the epoch, when the player was read. */
  readonly sampledAt: number
  /** The active show; empty when there is none. */
  readonly projectId: string
  readonly projectName: string
  /** Music cards; empty when there is none. */
  readonly selectedTrackId: string
  readonly playingTrackId: string
  readonly playingName: string
  /** It sounds, and is not paused. */
  readonly isPlaying: boolean
  /** Everything was stopped, and this still fades out. */
  readonly isFading: boolean
  /** Seconds into the file, and its length. */
  readonly position: number
  readonly duration: number
  readonly rate: number
  /** 0 to 1. */
  readonly volume: number
}

export interface RemoteState extends RemoteMoment, RemoteLists {
  readonly textCues: readonly PhoneTextCue[]
  readonly leftOut?: LeftOut
}

/** How many text cards of the show are too many for phones, and how many of these are programmes. Absent: none. */
export interface LeftOut {
  readonly cues: number
  readonly programs: number
}

/**
 * What the page publishes. Text cues, deliveries and lyrics that didn't change may be left out, and the lists too,
 * all three or none.
 */
export type PublishedState = RemoteMoment & {
  readonly textCues?: readonly PhoneTextCue[]
} & (RemoteLists | { readonly [List in keyof RemoteLists]?: undefined })

/** One frame of the stage display on phones. Positions are seconds into the file. */
export interface PhoneMonitorSnapshot {
  readonly lyricsEnabled: boolean
  readonly lyrics?: LyricsDocument | null
  readonly trackId: string
  readonly title: string
  /** The card's own title where a note takes its place. */
  readonly originalTitle: string
  readonly projectName: string
  readonly nextTitle: string
  readonly outputName: string
  readonly timecode: string
  readonly format: string
  readonly isPlaying: boolean
  readonly timecodeActive: boolean
  readonly position: number
  readonly duration: number
  readonly inPoint: number
  readonly outPoint: number
  readonly rate: number
  /** Semitones that are heard. */
  readonly pitch: number
  readonly preservePitch: boolean
  readonly theme: 'light' | 'dark'
  readonly locale: 'zh' | 'en'
  readonly spectrumEnabled: boolean
  readonly spectrumAvailable: boolean
  readonly metersAvailable: boolean
  readonly notice: MonitorNotice | null
  /** Peaks from 0 to 1. */
  readonly waveform: readonly number[]
  /** Decibels, as all levels here. */
  readonly spectrum: readonly number[]
  readonly meterDb: Stereo
  readonly meterHoldDb: Stereo
  /** How long each overload lamp stays lit. */
  readonly overloadRemainingMs: Stereo
  /** Milliseconds since the epoch. */
  readonly sampledAt: number
}

/** Left and right. */
export type Stereo = readonly [number, number]

/** What each command of a phone says beside its name. A `projectId` ties it to the show that the phone saw. */
interface ActionFields {
  play: { readonly projectId?: string; readonly trackId?: string }
  pause: unknown
  stop: unknown
  /** As the Escape key stops. */
  stopEsc: unknown
  project: { readonly projectId: string }
  next: { readonly projectId?: string }
  previous: { readonly projectId?: string }
  select: { readonly projectId?: string; readonly trackId: string }
  /** Seconds into the playing card, which `trackId` names: another one may play by now. */
  seek: { readonly value: number; readonly trackId?: string }
  /** 0 to 1. */
  volume: { readonly value: number }
  clearPlayed: { readonly projectId: string }
  /** `baseText` is what the phone began with. */
  editTextCue: {
    readonly projectId: string
    readonly trackId: string
    readonly text: string
    readonly baseText: string
  }
  'notice-send': {
    readonly text: string
    readonly durationMs: NoticeDuration
    readonly senderName?: string
  }
  'notice-clear': unknown
  'stage-assistant-ack': { readonly deliveryId: string; readonly clientId: string; readonly name: string }
}

export type RemoteActionType = keyof ActionFields

/** One command of a phone. Its `id` is made by the phone, and carried out once. */
export type RemoteAction<Type extends RemoteActionType = RemoteActionType> = {
  [T in Type]: { readonly id: string; readonly type: T } & ActionFields[T]
}[Type]

export type InternetStatus = 'off' | 'starting' | 'ready' | 'error'

/** How phones reach this computer. Links that can't be used now are empty. */
export interface RemoteStatus {
  readonly monitorLanUrls: readonly string[]
  readonly monitorPublicUrl: string
  readonly running: boolean
  /** The best address first. */
  readonly lanUrls: readonly string[]
  readonly publicUrl: string
  readonly internetStatus: InternetStatus
  /** What the relay said last. */
  readonly error: string
  /** A phone in the local network has asked within the last seconds. */
  readonly lanClientConnected: boolean
}

/**
 * The answer to a remote page's poll. What the phone holds already is left out: it sends the revisions that it has.
 * The lists are missing when it asked for the transport only.
 */
export type StateReply = Omit<RemoteMoment, 'stageAssistant'> &
  Partial<RemoteLists> & {
    readonly textCuesRevision: string
    readonly textCues?: readonly PhoneTextCue[]
    readonly leftOut?: LeftOut
    readonly partial?: true
    /** Names the lists; an answer leaves them out for a phone that holds them. */
    readonly libraryRevision: string
    readonly lyricsRevision: string
    /** The player has told its state within the last seconds; commands work only then. */
    readonly available: boolean
    /** The computer's clock, and how old the state was then. */
    readonly receivedAt: number
    readonly stateAgeMs: number
  }

/** A frame as it reaches the stage display, with the programme sheets of the active show. */
export type MonitorReplySnapshot = PhoneMonitorSnapshot & {
  readonly programProjectId: string
  readonly programProjectName: string
  readonly programsRevision: string
  readonly programs?: readonly PhoneTextCue[]
  /** So many more are too many for phones. */
  readonly programsLeftOut?: number
  readonly lyricsRevision: string
}

/** The answer to a stage display's poll. */
export interface MonitorReply {
  readonly stageAssistantSupported: boolean
  readonly stageAssistantAvailable: boolean
  readonly stageAssistantRevision?: string
  readonly stageAssistant?: PhoneStageAssistant
  readonly canSendNotice: boolean
  readonly snapshot: MonitorReplySnapshot | null
  readonly available: boolean
  readonly serverNow: number
  readonly snapshotAgeMs: number
}

/** The answer to a command. A refusal is in Chinese; the phone's page translates it. */
export type ActionReply =
  { readonly ok: true; readonly id: string } | { readonly ok: false; readonly error: string }

/** The answer to any request that is turned away. */
export interface RefusedReply {
  readonly error: string
}
