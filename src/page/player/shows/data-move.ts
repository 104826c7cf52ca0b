import { observable } from '#shared/observable'
import type { PlayerCore } from '../core/core'
import type { Refusal, RemoteSource } from '../core/guards'
import { abandonDeck } from '../decks/deck-start'

export const createMoving = () => observable(false)

const REFUSED = '正在准备迁移，请稍候'

/** The operator has been told, whoever holds a phone hasn't. */
const refuse = (action: string, from: RemoteSource): Refusal | null => {
  if (from === 'midi') return {}
  return ['play', 'next', 'previous'].includes(action) ? { message: REFUSED } : null
}

/** While the project data is about to move, no card starts; what sounds already goes on. */
export function followDataMove(core: PlayerCore, moving: ReturnType<typeof createMoving>): void {
  const { guards, engine, desktop, scope, ops } = core
  const busy = () => [...engine.decks.values()].some((deck) => deck.pending || deck.playRequested)
  guards.add(
    {
      start(_track, phase, by) {
        if (!moving.get() || phase === 'sounding') return null
        // A plan has nobody in front of it, and writes down why it didn't start.
        return by === 'schedule' ? { message: REFUSED } : {}
      },
      remote: (action, from) => (moving.get() ? refuse(action, from) : null),
      close: () => (moving.get() && busy() ? REFUSED : null),
    },
    [moving],
  )
  if (!desktop) return
  const { onProjectStoragePrepareRestart, onProjectStorageRestartFailed } = desktop.ombrixDesktop
  scope.add(
    onProjectStoragePrepareRestart(() => {
      moving.set(true)
      ops.withdrawStarts()
      for (const deck of engine.decks.values()) {
        if (deck.audio.paused && (deck.pending || deck.playRequested)) abandonDeck(deck)
      }
    }),
  )
  scope.add(onProjectStorageRestartFailed(() => moving.set(false)))
}
