import type { AudioFields, Track } from '../show/records'
import { MAX_PLAYBACK_RATE, MIN_PLAYBACK_RATE } from './playback-rate'

/** What of a card is heard otherwise than recorded; each absent while it is as recorded. */
export interface AudioAdjustments {
  /** Speed in percent, to one decimal. */
  speedPercent?: number
  /** Whole semitones, at most 12 either way. */
  semitones?: number
}

/** The one rule for which speed and which pitch are shown. */
export function audioAdjustments(
  card: { readonly kind?: Track['kind'] } & Pick<AudioFields, 'playbackRate' | 'pitchSemitones'>,
): AudioAdjustments {
  if (card.kind === 'note' || card.kind === 'program') return {}
  const { playbackRate: rate = 1, pitchSemitones: semitones = 0 } = card
  const adjustments: AudioAdjustments = {}
  if (rate >= MIN_PLAYBACK_RATE && rate <= MAX_PLAYBACK_RATE && Math.abs(rate - 1) > 0.00001) {
    adjustments.speedPercent = Math.round(rate * 1000) / 10
  }
  if (Number.isInteger(semitones) && semitones !== 0 && Math.abs(semitones) <= 12) {
    adjustments.semitones = semitones
  }
  return adjustments
}
