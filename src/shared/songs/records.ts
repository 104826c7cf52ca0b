import type { AudioTrack } from '../show/records'

/** "receive": phones send songs to this computer. "share": they fetch songs from it. */
export type SongMode = 'receive' | 'share'

/** A song that a phone has sent, and that no card plays yet. */
export interface SongInboxItem {
  readonly id: string
  /** With its extension. */
  readonly name: string
  readonly size: number
  /** In milliseconds since 1970. */
  readonly receivedAt: number
}

/** An open invitation to phones. */
export interface SongInvitation {
  /** One link for each address of this computer, the best one first; empty while it has no network. */
  readonly urls: readonly string[]
  /** In milliseconds since 1970. */
  readonly expiresAt: number
  /** What phones can fetch. */
  readonly files: readonly Pick<SongInboxItem, 'name' | 'size'>[]
}

export interface SongTransferState {
  /** Rises with each change: answers and events overtake each other. */
  readonly revision: number
  /** The oldest first. */
  readonly inbox: readonly SongInboxItem[]
  /** How many videos are having their sound taken out. */
  readonly extracting: number
  readonly receive: SongInvitation | null
  readonly share: SongInvitation | null
}

/** All that the desktop half needs to know of a card in order to find the operator's own file. */
export type SharedCard = Pick<
  AudioTrack,
  | 'mediaId'
  | 'originalMediaId'
  | 'fileName'
  | 'title'
  | 'pitchSemitones'
  | 'originalSrc'
  | 'src'
  | 'loudnessGainDb'
  | 'loudnessTargetLufs'
  | 'loudnessMeasurementMediaId'
>

/** What the phone's page is told before it sends anything. */
export interface SongRules {
  readonly maxSize: number
  readonly extensions: readonly string[]
  readonly videoExtensions: readonly string[]
}

/** So long a phone that may not send or fetch yet waits until it asks again. */
export const ASK_AGAIN_MS = 1000

/** Whether a phone may send, or fetch, its next song. */
export interface SongTurn {
  /** How many songs go first; it may go when there are none. */
  readonly before: number
  /** The song is here already: only the answer had got lost. */
  readonly arrived: boolean
}

/** One song on the phone's list. */
export interface OfferedSong {
  readonly name: string
  readonly size: number
  readonly href: string
}
