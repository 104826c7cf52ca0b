import { isAudioTrack } from '#shared/show/records'
import { applyDeckSettings } from '../../audio/decks/settings'
import type { PlayerCore } from '../core/core'

/** A card that is edited while it sounds is heard as edited: its channels, fades, level, speed, points and loop. */
export function letDecksFollowCards({ store, library, engine, ops }: PlayerCore): void {
  const follow = () => {
    for (const [id, deck] of engine.decks) {
      const track = library.track(id)
      if (!track || deck.disposed || !isAudioTrack(track)) continue
      deck.channelRouter?.setMode(track.channelMode)
      applyDeckSettings(deck, ops.scheduledTrack(track))
    }
  }
  store.watch((state) => state.projects, follow)
  store.watch((state) => state.stopAfterPlayingIds, follow)
}
