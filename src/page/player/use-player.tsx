import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react'
import { listWithDevice, type OutputDeviceOption } from '../audio/outputs/devices'
import type { PlayerState } from './core/state'
import type { Player } from './player'

const PlayerContext = createContext<Player | null>(null)

/** Hands the page's one Player to the views. */
export function PlayerProvider({ player, children }: { player: Player; children: ReactNode }) {
  return <PlayerContext value={player}>{children}</PlayerContext>
}

/** The Player's operations and parts; what it shows comes through the hooks below. */
export function usePlayer(): Player {
  const player = useContext(PlayerContext)
  if (!player) throw new Error('drawn outside the PlayerProvider')
  return player
}

/** One value of the state. The component is drawn again when it is another one, at most once per frame. */
export function usePlayerState<Value>(select: (state: PlayerState) => Value): Value {
  const { store } = usePlayer()
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}

/** As above, of what is worked out from the state; `read` must answer the same object while nothing changed. */
export function useDerived<Value>(read: (derived: Player['derived']) => Value): Value {
  const { store, derived } = usePlayer()
  return useSyncExternalStore(store.subscribe, () => read(derived))
}

/** What the guards forbid now, such as `(guards) => guards.edits()`. */
export function useGuards<Answer>(ask: (guards: Player['guards']) => Answer): Answer {
  const { store, guards } = usePlayer()
  return useSyncExternalStore(store.subscribe, () => ask(guards))
}

/** The outputs to choose from; the chosen one is among them for as long as it is connected. */
export function useOutputChoices(chosenId: string): readonly OutputDeviceOption[] {
  const { outputs } = usePlayer()
  const list = useSyncExternalStore(outputs.list.subscribe, outputs.list.get)
  const records = useSyncExternalStore(outputs.records.subscribe, outputs.records.get)
  return useMemo(() => listWithDevice(list, records, chosenId), [list, records, chosenId])
}
