import { clearedLoudness } from '#shared/effects/loudness-fields'
import { type PlayableAudio, preservePlayableOriginal } from '#shared/media/compatibility'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { AudioTrack } from '#shared/show/records'
import { patched } from '#shared/values'
import type { CardPatch } from '../../media/card-checks'
import type { Player } from '../../player/player'
import { levelledFields } from '../loudness/measured'
import type { AudioJobs, Operation } from '../operation'

export interface PitchWork extends Pick<Player, 'desktop' | 'audioChecks' | 'env'> {
  audio: AudioJobs
  operation: Operation
}

/** The card without its copy, as far as it is known before the original is checked. */
const unpitched = { ...clearedLoudness, pitchSemitones: 0 } as const

/**
 * The card's points on another file of the same song. Files of one song differ by some milliseconds: a card that
 * plays to its end does so on each of them.
 */
function cuePoints(track: AudioTrack, duration: number): Pick<AudioTrack, 'duration' | 'cueIn' | 'cueOut'> {
  const toTheEnd = cueEnd(track) >= track.duration
  return {
    duration,
    cueIn: Math.min(cueStart(track), duration),
    cueOut: toTheEnd ? duration : Math.min(cueEnd(track), duration),
  }
}

/** What the card takes over from a file that was found to play. */
const playing = (track: AudioTrack, mediaId: string, playable: PlayableAudio) => ({
  ...playable,
  ...cuePoints(track, playable.duration),
  mediaId: playable.mediaId ?? mediaId,
  waveform: playable.waveform,
  waveformDetail: playable.waveformDetail,
  status: 'ready' as const,
  error: undefined,
})

/** Puts the card onto its new file. It gets the card as it is by then: its points may have been moved meanwhile. */
export type FileChange = (card: AudioTrack) => CardPatch

/** The card in another pitch: a file of its own, always made from the original. */
export async function inPitch(
  { audio, audioChecks, operation, env }: PitchWork,
  track: AudioTrack,
  pitchSemitones: number,
): Promise<FileChange> {
  const originalMediaId = track.originalMediaId ?? track.mediaId
  if (!originalMediaId) throw new Error('此素材尚未进入桌面素材库，请重新导入。')
  const { file, ...loudness } = await operation.job('pitch', (jobId) =>
    audio.prepare(originalMediaId, { normalize: false, targetLufs: -18, pitchSemitones, jobId }),
  )
  const playable = await operation.wait(audioChecks.inspectPlayableAudio(file.url))
  const playsOriginal = !track.originalMediaId || track.originalMediaId === track.mediaId
  const measuredAt = env.wallClock()
  return (card) => ({
    ...playing(card, file.id, playable),
    ...levelledFields(card, playable.mediaId ?? file.id, loudness, measuredAt),
    compatibilityPlayback: undefined,
    originalMediaId,
    originalSrc: track.originalSrc ?? (playsOriginal ? track.src : undefined),
    pitchSemitones,
  })
}

/** The card on its original again. */
export async function restored(
  { audio, desktop, audioChecks, operation, env }: PitchWork,
  track: AudioTrack,
): Promise<FileChange> {
  const mediaId = track.originalMediaId
  if (!mediaId) return () => unpitched
  const src = await operation.wait(desktop!.ombrixDesktop.getMediaUrl(mediaId))
  if (!src) throw new Error('原始素材不可用，请从原演出包重新导入。')
  const playable = await operation.wait(audioChecks.inspectPlayableAudio(src))
  const loudness =
    track.loudnessTargetLufs === undefined
      ? null
      : await operation.job('loudness', (jobId) => audio.analyze(mediaId, { jobId }).catch(() => null))
  const measuredAt = env.wallClock()
  const links = { originalMediaId: undefined, originalSrc: undefined, compatibilityPlayback: undefined }
  // Asked about the original: of a card in another pitch no playback copy can be proven.
  const original = patched<AudioTrack>(track, { ...unpitched, ...links, mediaId, src })
  return (card) => {
    const file = playing(card, mediaId, preservePlayableOriginal(original, playable))
    return {
      ...links,
      ...file,
      ...unpitched,
      ...(loudness && levelledFields(card, file.mediaId, loudness, measuredAt)),
    }
  }
}
