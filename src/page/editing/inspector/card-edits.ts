import { isAudioTrack, isProgramTrack, type Track } from '#shared/show/records'
import type { PlayerOps, TrackPatch } from '../../player/core/ops'

type CardOps = Pick<PlayerOps, 'updateTracksById' | 'updateStageCueRange'>

/**
 * The inspector's changes, by identifier: what arrives late, such as the end of a composition, never reaches
 * cards that were selected meanwhile.
 */
export function createCardEdits(ops: CardOps, card: Track, selected: readonly Track[]) {
  const updater = (cards: readonly Track[]) => (patch: TrackPatch) =>
    ops.updateTracksById(
      cards.map(({ id }) => id),
      patch,
    )
  return {
    updateSelected: updater(selected),
    /** What only music has: a text card would come back as another record, and look edited. */
    updateSelectedMusic: updater(selected.filter(isAudioTrack)),
    updateSelectedPrograms: updater(selected.filter(isProgramTrack)),
    updatePrimarySelected: updater([card]),
    updateCueRange: (side: 'in' | 'out', seconds: number) => ops.updateStageCueRange(card.id, side, seconds),
  }
}

export type CardEdits = ReturnType<typeof createCardEdits>
