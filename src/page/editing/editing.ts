import { createLocating } from '../player/commands/locate'
import { createViewEdits } from '../player/commands/opening'
import { createWindowEdits } from '../player/commands/window'
import type { PlayerCore } from '../player/core/core'
import { letDecksFollowCards } from '../player/decks/live-decks'
import { createSequences } from '../player/order/sequence'
import { createArranging } from './arrange'
import { createCardEdits } from './cards'
import { createCopying } from './clipboard'
import { createMarkerEdits } from './markers'
import type { EditingOps } from './ops'

/** Everything that the operator does to the library and to the window, apart from playing it. */
export function createEditing(core: PlayerCore): EditingOps {
  letDecksFollowCards(core)
  return {
    ...createViewEdits(core),
    ...createWindowEdits(core),
    ...createArranging(core),
    ...createCopying(core),
    ...createCardEdits(core),
    ...createSequences(core),
    ...createMarkerEdits(core),
    ...createLocating(core),
  }
}
