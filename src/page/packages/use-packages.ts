import { useSyncExternalStore } from 'react'
import { usePlayer } from '../player/use-player'
import type { PackagesState } from './state'

/** One value of the state; progress alone draws nobody again who doesn't show it. */
export function usePackages<Value>(select: (state: PackagesState) => Value): Value {
  const { state } = usePlayer().packages
  return useSyncExternalStore(state.subscribe, () => select(state.get()))
}
