import { joinOperations } from '../player/core/door'
import type { Player } from '../player/player'
import { createArranging } from './arrange'
import { createCardEdits } from './cards'
import { createCopying } from './clipboard'
import { createMarkerEdits } from './markers'
import type { EditingOps } from './ops'

/** Everything that the operator does to the cards, categories and shows of the library. */
export const createEditing = (player: Player): EditingOps =>
  joinOperations(
    createArranging(player),
    createCopying(player),
    createCardEdits(player),
    createMarkerEdits(player),
  )
