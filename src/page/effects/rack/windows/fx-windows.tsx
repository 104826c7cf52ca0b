import { usePlayer } from '../../../player/use-player'
import { useObservable } from '../../../use-observable'
import { useOpenEffects } from '../../use-output-fx'
import { MeteredPlugin } from '../metered-plugin'
import { getOutputEffect } from '../registry'
import { ProFloatingWindow } from './floating-window'

/** A window for each open effect, over the whole of the main one. */
export function ProFxWindows() {
  const { closeEffect, askedFor } = usePlayer().effects
  const asked = useObservable(askedFor)
  return (
    <div className="effect-windows">
      {useOpenEffects().map((id, order) => {
        const { title, width, height } = getOutputEffect(id)
        return (
          <ProFloatingWindow
            key={id}
            {...{ title, width, height, order }}
            asked={asked?.id === id ? asked : null}
            onClose={() => closeEffect(id)}
          >
            <MeteredPlugin effectId={id} />
          </ProFloatingWindow>
        )
      })}
    </div>
  )
}
