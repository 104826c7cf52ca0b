import type { Player } from '../player/player'
import { createChannelCopy } from './channel-copy'
import { createSampleRates } from './inspector/sample-rates'
import { createProgramPin } from './program-pin'
import type { EditingState } from './state'

/** What views see of editing: its open questions, and what follows the Player by itself. */
export const createEditingViews = (player: Player, state: EditingState) => ({
  ...state,
  pinnedProgram: createProgramPin(player),
  channelCopy: createChannelCopy(player),
  sampleRates: createSampleRates(player),
})
