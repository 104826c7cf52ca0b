import { mediaIdOfAddress } from '#shared/media/address'
import { ENTRY_STEP_SECONDS, FIRST_ENTRY_SECONDS, type SongEntries } from '#shared/media/song-entries'
import { isAudioTrack, type Track } from '#shared/show/records'

/** What a frame may need of those before it, and some more. */
const AHEAD_SECONDS = 0.35

/**
 * A frame of an MP3 needs some of those before it, and the browser begins right at the wanted one: up to 0.2 s would
 * be lost. So the player's server gives a song in two more forms, which name the places to begin at.
 */
export interface SongForm {
  /** Null for the song itself, which is whole from its start only. */
  readonly entries: SongEntries | null
  /** It begins with the music, not with the silence of its encoder. */
  readonly isWholeAtStart: boolean
}

const isFarBehind = (entries: SongEntries, position: number) => {
  const behind = (position + ENTRY_STEP_SECONDS - FIRST_ENTRY_SECONDS[entries]) % ENTRY_STEP_SECONDS
  return position < AHEAD_SECONDS || behind >= AHEAD_SECONDS
}

/** Null for all other music. */
export function songFormFor(track: Track, position: number): SongForm | null {
  if (!isAudioTrack(track) || track.format !== 'MP3' || !mediaIdOfAddress(track.src)) return null
  // A copy for exact seeking. The browser would read it to its end before it sounds, were it not for the places.
  const isCopy = track.originalMediaId !== undefined && track.originalMediaId !== track.mediaId
  if (position === 0 && !isCopy) return { entries: null, isWholeAtStart: true }
  return { entries: isFarBehind('early', position) ? 'early' : 'late', isWholeAtStart: isCopy }
}

/** Whether a decoder of this form gives all sound from there on. */
export function reaches({ entries, isWholeAtStart }: SongForm, position: number): boolean {
  if (position === 0) return isWholeAtStart
  return entries !== null && isFarBehind(entries, position)
}

export const songAddress = (src: string, form: SongForm | null) =>
  form?.entries ? `${src}?entries=${form.entries}` : src
