import { isMeasured, type PlayableAudio, preservePlayableOriginal } from '#shared/media/compatibility'
import type { AudioTrack } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { clamp } from '#shared/values'
import { isUnconfirmedAudioError } from './audio-errors'

/** Part of a music card; `undefined` clears its field. */
export type CardPatch = Partial<Omit<AudioTrack, 'id' | 'kind'>>

export const CHECK_UNFINISHED = '素材检查未完成，请重新点击播放以检查'

/** What a finished media check changes in a card, whoever asked for it. */
export function applyChecked(track: AudioTrack, playable: PlayableAudio): CardPatch {
  const { duration } = playable
  const files = preservePlayableOriginal(track, playable)
  // The level goes along to a plain copy, from which another copy may be made one day.
  const keepsLevel = files.compatibilityPlayback !== undefined && isMeasured(track)
  const patch = {
    ...files,
    ...(keepsLevel && { loudnessMeasurementMediaId: files.mediaId }),
    status: 'ready',
    error: undefined,
  } as const
  if (!(duration > 0)) return patch
  const cueIn = clamp(track.cueIn || 0, 0, duration)
  const cueOut = clamp(track.cueOut > 0 ? track.cueOut : duration, cueIn, duration)
  return { ...patch, cueIn, cueOut }
}

/** The card's last check proved nothing against its file: playing the card checks it again. */
export const isUnconfirmed = ({ status, error }: Pick<AudioTrack, 'status' | 'error'>) =>
  status === 'checking' && !!error

/** A failure that proves nothing against the file leaves the card to be checked again when it is played. */
export function failedCheck(error: unknown): { status: 'checking' | 'error'; error: string } {
  return {
    status: isUnconfirmedAudioError(error) ? 'checking' : 'error',
    error: failureText(error) || CHECK_UNFINISHED,
  }
}
