import { observable } from '#shared/observable'
import type { OpenDialog } from './dialog-state'
import type { OpenStandbyRequest } from './standby'

/** What editing shows beside the cards themselves; made before the Player, whose operations write it. */
export const createEditingState = () => ({
  /** The text card that was opened last: its field takes the focus as soon as it is drawn. */
  openedText: observable<string | null>(null),
  /** The running order that lies open; `detached` in a window of its own. */
  programme: observable<{ readonly id: string; readonly detached: boolean } | null>(null),
  dialog: observable<OpenDialog | null>(null),
  standby: observable<OpenStandbyRequest | null>(null),
  /** The card whose play key is being set. */
  playKeyCard: observable<string | null>(null),
})

export type EditingState = ReturnType<typeof createEditingState>
