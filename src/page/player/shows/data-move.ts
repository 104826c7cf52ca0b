import { observable } from '../../../shared/observable'
import { BUSES, type PlayerCore } from '../core/core'
import { abandonDeck } from '../decks/deck-start'

export const createMoving = () => observable(false)

/** While the project data is about to move, no card starts; what sounds already goes on. */
export function followDataMove(core: PlayerCore, moving: ReturnType<typeof createMoving>): void {
  const { memory, guards, engine, capacity, desktop, scope } = core
  guards.add({ start: (_track, phase) => (moving.get() && phase !== 'sounding' ? {} : null) })
  if (!desktop) return
  const { onProjectStoragePrepareRestart, onProjectStorageRestartFailed } = desktop.ombrixDesktop
  scope.add(
    onProjectStoragePrepareRestart(() => {
      moving.set(true)
      capacity.cancel()
      memory.inspections.clear()
      for (const bus of BUSES) memory.bus[bus].commandGeneration += 1
      for (const deck of engine.decks.values()) {
        if (deck.audio.paused && (deck.pending || deck.playRequested)) abandonDeck(deck)
      }
    }),
  )
  scope.add(onProjectStorageRestartFailed(() => moving.set(false)))
}
