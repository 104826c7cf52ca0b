import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

/** Whether displays show lyrics, and who decides it. */
export function useLyricsSwitch() {
  return useObservable(usePlayer().lyrics.displaySwitch)
}

export function useLyricsLibrary() {
  return useObservable(usePlayer().lyrics.library.state)
}
