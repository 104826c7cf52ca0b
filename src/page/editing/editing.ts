import { joinOperations } from '../player/core/door'
import type { Player } from '../player/player'
import { createArranging } from './arrange'
import { createCardEdits } from './cards'
import { createCopying } from './clipboard'
import { createDialogs } from './dialog'
import { createMarkerEdits } from './markers'
import type { EditingOps } from './ops'
import { createStandbyEdits } from './standby'
import type { EditingState } from './state'
import { createTextCues } from './text-cues'

/** Everything that the operator does to the cards, categories and shows of the library. */
export const createEditing = (player: Player, state: EditingState): EditingOps =>
  joinOperations(
    createArranging(player),
    createCopying(player),
    createCardEdits(player),
    createMarkerEdits(player),
    createTextCues(player, state),
    createDialogs(player, state),
    createStandbyEdits(player, state),
  )
