/*
 * Joins one effect's panel to the player: settings come from useOutputFx, while followLevels
 * writes peaks and gain reduction into an observable that the panel reads. Following restarts when
 * playback starts or stops or the effect changes.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { observable } from '#shared/observable'
import { usePlayer, usePlayerState } from '../../player/use-player'
import { useObservable } from '../../use-observable'
import { useOutputFx } from '../use-output-fx'
import { followLevels, type LiveLevels, NO_LEVELS } from './live-levels'
import { ProFxPlugin } from './plugin'
import type { EffectId } from './registry'

/** The panel of one effect, with the settings in force and the sound of the moment. */
export function MeteredPlugin({ effectId }: { effectId: EffectId }) {
  const { effects, engine, env } = usePlayer()
  const { stereoAnalysers } = engine
  const value = useOutputFx()
  const analysers = useObservable(stereoAnalysers)
  const active = usePlayerState((state) => state.playingIds.length > 0)
  const wrapper = useRef<HTMLDivElement>(null)
  // Made once and kept for the life of the component. Readings go into the observable and not into
  // state, so they don't redraw the whole panel.
  const [live] = useState(() => observable<LiveLevels>(NO_LEVELS))

  useLayoutEffect(() => {
    // The spectrum reads the sound by itself.
    if (effectId === 'spectrum') return
    const source = {
      analysis: engine.analysis,
      now: env.now,
      getReduction: () => engine.getCompressionReduction(),
    }
    // The ref is filled by the time a layout effect runs. The returned stop function serves as its
    // cleanup, so an old subscription ends before the next begins.
    return followLevels(wrapper.current!, source, live, active)
  }, [engine, env, live, effectId, active])

  return (
    <div ref={wrapper} className="metered-plugin">
      <ProFxPlugin
        {...{ effectId, value, live }}
        onChange={effects.changeOutputFx}
        sampleRate={analysers?.left.context.sampleRate}
        analysisActive={active}
      />
    </div>
  )
}
