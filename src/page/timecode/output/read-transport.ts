import { cueStart } from '#shared/show/cue-range'
import { isAudioTrack, type TrackTimecodePolicy } from '#shared/show/records'
import type { Player } from '../../player/player'
import type { TransportSnapshot } from './planner'

export interface LeadingCard extends Omit<TransportSnapshot, 'outputLatencySeconds'> {
  readonly timecode: TrackTimecodePolicy | undefined
}

/** The card that leads the main output, asked anew each time. */
export function readLeadingCard(player: Player, revision: number): LeadingCard {
  const { playingId } = player.store.get()
  const track = player.library.track(playingId ?? '')
  const card = track && isAudioTrack(track) ? track : null
  const deck = card && player.ops.readDecks().find(({ id, bus }) => id === card.id && bus === 'main')
  return {
    trackId: card?.id ?? null,
    timecode: card?.timecode,
    position: card && deck ? Math.max(0, deck.position - cueStart(card)) : 0,
    playing: deck?.phase === 'sounding' && !deck.seeking,
    playbackRate: card?.playbackRate ?? 1,
    revision,
  }
}
