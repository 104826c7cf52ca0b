import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from 'react'
import { listWithDevice, type OutputDeviceOption } from '../audio/outputs/devices'
import type { Program } from '../program'
import { useObservable } from '../use-observable'
import type { Guards } from './core/guards'
import type { PlayerState } from './core/state'

const PlayerContext = createContext<Program | null>(null)

/** Hands the page's one Player to the views. */
export function PlayerProvider({ player, children }: { player: Program; children: ReactNode }) {
  return <PlayerContext value={player}>{children}</PlayerContext>
}

/** The Player and the subjects beside it; what it shows comes through the hooks below. */
export function usePlayer(): Program {
  const player = useContext(PlayerContext)
  if (!player) throw new Error('drawn outside the PlayerProvider')
  return player
}

/** One value of the state. The component is drawn again when it is another one, at most once per frame. */
export function usePlayerState<Value>(select: (state: PlayerState) => Value): Value {
  const { store } = usePlayer()
  return useObservable(store, select)
}

/** As above, of what is worked out from the state; `read` must answer the same object while nothing changed. */
export function useDerived<Value>(read: (derived: Program['derived']) => Value): Value {
  const { store, derived } = usePlayer()
  return useSyncExternalStore(store.subscribe, () => read(derived))
}

/** What the guards forbid now, such as `(guards) => guards.edits()`. */
export function useGuards<Answer>(ask: (guards: Guards) => Answer): Answer {
  const { store, guards } = usePlayer()
  return useSyncExternalStore(store.subscribe, () => ask(guards))
}

/** How everything sounds now, whoever has the say. */
export const useSoundRules = () => useObservable(usePlayer().soundRules)

/** The outputs to choose from; the chosen one is among them for as long as it is connected. */
export function useOutputChoices(chosenId: string): readonly OutputDeviceOption[] {
  const { outputs } = usePlayer()
  const list = useObservable(outputs.list)
  const records = useObservable(outputs.records)
  return useMemo(() => listWithDevice(list, records, chosenId), [list, records, chosenId])
}

const LOOK_MS = 1000

/** For lists of sound devices that stay open: nobody tells of some that come back, and in silence nobody looks. */
export function useFreshDevices(): void {
  const { outputs } = usePlayer()
  useEffect(() => {
    void outputs.refresh()
    return outputs.lookEvery(LOOK_MS)
  }, [outputs])
}
