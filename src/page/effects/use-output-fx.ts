import type { OutputFx } from '#shared/audio/output-fx'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import type { EffectId } from './rack/registry'

/** The settings that are heard now. */
export function useOutputFx(): OutputFx {
  return useObservable(usePlayer().effects.outputFx)
}

/** The effects whose panels are open. */
export function useOpenEffects(): readonly EffectId[] {
  return useObservable(usePlayer().effects.openEffects)
}
