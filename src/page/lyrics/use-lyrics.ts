import { useSyncExternalStore } from 'react'
import { usePlayer } from '../player/use-player'

/** Whether displays show lyrics, and who decides it. */
export function useLyricsSwitch() {
  const { displaySwitch } = usePlayer().lyrics
  return useSyncExternalStore(displaySwitch.subscribe, displaySwitch.get)
}

export function useLyricsLibrary() {
  const { state } = usePlayer().lyrics.library
  return useSyncExternalStore(state.subscribe, state.get)
}
