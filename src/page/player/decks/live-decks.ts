import { mediaAddress } from '#shared/media/address'
import { isAudioTrack } from '#shared/show/records'
import { keepForm } from '../../audio/decks/form'
import { applyDeckSettings } from '../../audio/decks/settings'
import type { PlayerCore } from '../core/core'
import { deckCard } from './deck-card'

/** A card that is edited while it sounds is heard as edited: its channels, fades, level, speed, points and loop. */
export function letDecksFollowCards(core: PlayerCore): void {
  const { store, library, engine, ops } = core
  const follow = () => {
    for (const [id, deck] of engine.decks) {
      const track = library.track(id)
      if (!track || deck.disposed || !isAudioTrack(track)) continue
      deck.channelRouter?.setMode(track.channelMode)
      applyDeckSettings(deck, ops.scheduledTrack(track))
      keepForm(core.loopFiles, deck, deckCard(core, id, deck).heard)
    }
  }
  store.watch((state) => state.projects, follow)
  store.watch((state) => state.stopAfterPlayingIds, follow)
  store.watch((state) => state.guardsRevision, follow)
}

/** A file can be repeated without a seam from now on. */
export function decksTakeLoop(core: PlayerCore, mediaId: string): void {
  for (const [id, deck] of core.engine.decks) {
    if (deck.sourceUrl === mediaAddress(mediaId))
      keepForm(core.loopFiles, deck, deckCard(core, id, deck).heard, true)
  }
}
