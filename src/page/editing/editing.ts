import type { PlayerCore } from '../player/core'
import { createArranging } from './arrange'
import { createCardEdits } from './cards'
import { createCopying } from './clipboard'
import { letDecksFollowCards } from './live-decks'
import { createLocating } from './locate'
import { createMarkerEdits } from './markers'
import type { EditingOps } from './ops'
import { createSequences } from './sequence'
import { createViewEdits } from './view'
import { createWindowEdits } from './window'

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
