import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

export const useRemote = () => useObservable(usePlayer().remote.state)

export const usePhonesLetIn = () => useObservable(usePlayer().remote.state, ({ status }) => status.running)
