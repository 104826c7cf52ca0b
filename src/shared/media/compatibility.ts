import { isMediaId } from '#shared/identifiers'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import type { AudioTrack, CompatibilityPlayback } from '#shared/show/records'

/** What a card can play after its check: its own source, or a playback copy. */
export interface PlayableAudio {
  src: string
  duration: number
  /** Only when a playback copy is played. */
  mediaId?: string
  format?: string
  waveform?: number[]
  waveformDetail?: WaveformDetail
  /** The browser that found the source playable. */
  playbackProfile?: string
  /** The copy with an exact seek index is still to be made. */
  seekIndexPending?: boolean
  originalMediaId?: string
  originalSrc?: string
  compatibilityPlayback?: CompatibilityPlayback
}

/** The fields of a card that tell which file it plays and which one it came from. */
export type MediaLink = Pick<
  AudioTrack,
  | 'mediaId'
  | 'src'
  | 'originalMediaId'
  | 'originalSrc'
  | 'compatibilityPlayback'
  | 'pitchSemitones'
  | 'loudnessTargetLufs'
  | 'loudnessGainDb'
  | 'loudnessMeasurementMediaId'
  | 'loudnessAnalysisStatus'
>

function isCompatibilityPlayback(value: unknown): value is CompatibilityPlayback {
  if (typeof value !== 'object' || value === null || Object.keys(value).length !== 3) return false
  const { version, originalMediaId, mediaId } = value as Partial<CompatibilityPlayback>
  return version === 1 && isMediaId(originalMediaId) && isMediaId(mediaId) && originalMediaId !== mediaId
}

/** Earlier releases rendered loudness into the audio: such a file is no plain copy of anything. */
export function hasRenderedLoudness(card: MediaLink): boolean {
  return (
    card.loudnessTargetLufs !== undefined &&
    card.loudnessGainDb === undefined &&
    card.loudnessMeasurementMediaId === undefined &&
    card.loudnessAnalysisStatus === undefined
  )
}

const playsSourcePitch = (card: MediaLink) => !card.pitchSemitones

export function hasValidCompatibilityPlayback(card: MediaLink): boolean {
  const proof = card.compatibilityPlayback
  return (
    isCompatibilityPlayback(proof) &&
    proof.originalMediaId === card.originalMediaId &&
    proof.mediaId === card.mediaId &&
    playsSourcePitch(card) &&
    !hasRenderedLoudness(card)
  )
}

/** Whether the card's loudness was measured on what it plays, or on what that is a plain copy of. */
export function isMeasured(card: MediaLink): boolean {
  const { mediaId, originalMediaId, loudnessMeasurementMediaId: measured } = card
  if (!mediaId || !measured) return false
  return measured === mediaId || (measured === originalMediaId && hasValidCompatibilityPlayback(card))
}

/**
 * Adds the link to the operator's own file to a playable copy. The proof is set in every case, to
 * nothing when it no longer holds, so that merging the answer into the card clears an old one.
 */
export function preservePlayableOriginal(card: MediaLink, playable: PlayableAudio): PlayableAudio {
  const copy = playable.mediaId
  const source = card.originalMediaId ?? card.mediaId
  if (!copy || copy === card.mediaId || !source) return playable

  const playsSource = !card.originalMediaId || card.originalMediaId === card.mediaId
  const sourceAddress = card.originalSrc ?? (playsSource ? card.src : undefined)
  const proven =
    playsSourcePitch(card) &&
    !hasRenderedLoudness(card) &&
    (playsSource || hasValidCompatibilityPlayback(card)) &&
    isMediaId(source) &&
    isMediaId(copy) &&
    source !== copy
  return {
    ...playable,
    originalMediaId: source,
    ...(sourceAddress ? { originalSrc: sourceAddress } : {}),
    compatibilityPlayback: proven ? { version: 1, originalMediaId: source, mediaId: copy } : undefined,
  }
}
