import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { audioAdjustments } from '#shared/audio/audio-adjustments'
import type { AudioFields, Track } from '#shared/show/records'
import { fill, type TextValue } from '#shared/text/fill'
import type { Deck } from './decks/deck'

/** How the card in the transport is heard, which need not be how it stands in the library. */
export type TransportAudio = { readonly kind?: Track['kind'] } & Pick<
  AudioFields,
  'playbackRate' | 'pitchSemitones'
>

/** The rate comes from the decoder, the pitch from the file that it plays. */
export function transportAudioTrack(
  track: Track | null | undefined,
  deck: Pick<Deck, 'audio' | 'sourceUrl' | 'assetTrack' | 'disposed'> | null | undefined,
): TransportAudio | undefined {
  if (!track) return undefined
  const { kind } = track
  if (!deck || deck.disposed) {
    return { kind, playbackRate: track.playbackRate, pitchSemitones: track.pitchSemitones }
  }
  const { assetTrack, sourceUrl } = deck
  const heard = [track, assetTrack].find((one) => one.id === track.id && one.src === sourceUrl)
  // At rest for a moment, before it starts anew, a decoder has no speed.
  const playbackRate = deck.audio.playbackRate || track.playbackRate || 1
  return {
    kind,
    playbackRate: playbackRate >= 0.5 && playbackRate <= 2 ? playbackRate : undefined,
    pitchSemitones: heard?.pitchSemitones,
  }
}

/** Draws again only when the card, its deck or the decoder's rate change. */
export function useTransportAudioTrack(
  track: Track | null | undefined,
  deck: Deck | null | undefined,
): TransportAudio | undefined {
  const audio = deck && !deck.disposed ? deck.audio : null
  const subscribe = useCallback(
    (changed: () => void) => {
      audio?.addEventListener('ratechange', changed)
      return () => audio?.removeEventListener('ratechange', changed)
    },
    [audio],
  )
  const rate = useSyncExternalStore(subscribe, () => audio?.playbackRate)
  const { sourceUrl, assetTrack, disposed } = deck ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: a deck changes in place, so its fields are listed
  return useMemo(() => transportAudioTrack(track, deck), [track, deck, sourceUrl, assetTrack, disposed, rate])
}

/** The badge texts of a card's speed and pitch; without a translation they are in Chinese. */
export function trackAudioLabels(
  card: TransportAudio | null | undefined,
  translate: (text: string, values: readonly TextValue[]) => string = fill,
): string[] {
  if (!card) return []
  const { speedPercent, semitones } = audioAdjustments(card)
  const labels: string[] = []
  if (speedPercent !== undefined) labels.push(translate('变速 {0}%', [speedPercent]))
  if (semitones !== undefined) {
    labels.push(translate('已变调 {0}', [semitones > 0 ? `+${semitones}` : semitones]))
  }
  return labels
}
