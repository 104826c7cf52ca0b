import type { PlayerCore } from '../core/core'
import { planBegins } from './plan-begins'
import { seenSelection } from './seen-selection'
import { UNSEEN_MS } from './who-wins'

/** Lets the operator's key and a phone or a plan that mean the same at the same moment do it once. */
export function playTogether(core: PlayerCore) {
  const { env, store, memory, moments, ops } = core
  const seenBy = seenSelection(core)
  const begins = planBegins(core)
  /** What sounded before a command of theirs that nobody at the computer has seen yet. */
  let before: { readonly at: number; readonly ids: readonly string[] } | null = null

  /** A card that waits for its check has no deck yet. */
  const playing = () => [
    ...ops.readDecks().flatMap(({ id, phase, stop }) => (phase === 'silent' || stop ? [] : [id])),
    ...memory.inspections.keys(),
  ]
  const unseen = () => (before && env.now() - before.at < UNSEEN_MS ? before.ids : null)
  /** The next key is an answer to what is seen by then. */
  const once = (isDone: boolean) => {
    if (isDone) before = null
    return isDone
  }

  moments.on('command', ({ by }) => {
    if (by === 'operator') before = null
    // One command can lead to others.
    if ((by === 'phone' || begins(by)) && !unseen()) before = { at: env.now(), ids: playing() }
  })

  return {
    /** The key means the cards that were selected when the operator reached for it. */
    giveSelectionBack(): void {
      const { primaryId, ids } = seenBy('operator', env.now())
      if (primaryId && ids !== store.get().selection.ids) ops.setSelection(primaryId, ids)
    },

    /** The key was to pause or go on, and that has just been done. */
    hasToggled(): boolean {
      const earlier = unseen()
      return once(earlier !== null && earlier.length > 0 !== playing().length > 0)
    },

    /** The key was to play these cards, and they have just been started. */
    hasStarted(ids: readonly string[]): boolean {
      const earlier = unseen()
      if (!earlier || ids.length === 0) return false
      const now = playing()
      return once(ids.every((id) => now.includes(id) && !earlier.includes(id)))
    },
  }
}
