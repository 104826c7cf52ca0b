import type { Player } from '../player/player'
import type { EditingOps } from './ops'
import type { EditingState } from './state'

type TextCueOps = Pick<EditingOps, 'openTextCard'>

/** Notes and programme sheets: how they come into a show, and where they are written. */
export function createTextCues(player: Player, state: EditingState): TextCueOps {
  const { env, store, moments, ops } = player
  moments.on('textCard', (card) => ops.openTextCard(card))
  // The focus is never taken from a show that has gone on to something else.
  store.watch(
    ({ selection }) => selection.primaryId,
    (id) => id !== state.openedText.get() && state.openedText.set(null),
  )

  return {
    openTextCard({ id }) {
      env.preferences.set({ inspectorHidden: false })
      state.openedText.set(id)
    },
  }
}
