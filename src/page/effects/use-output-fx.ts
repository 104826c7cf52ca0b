import { useSyncExternalStore } from 'react'
import type { OutputFx } from '#shared/audio/output-fx'
import { usePlayer } from '../player/use-player'
import type { EffectId } from './rack/registry'

/** The settings that are heard now. */
export function useOutputFx(): OutputFx {
  const { outputFx } = usePlayer().effects
  return useSyncExternalStore(outputFx.subscribe, outputFx.get)
}

/** The effects whose panels are open. */
export function useOpenEffects(): readonly EffectId[] {
  const { openEffects } = usePlayer().effects
  return useSyncExternalStore(openEffects.subscribe, openEffects.get)
}
