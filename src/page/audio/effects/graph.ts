import { normalizeOutputFx } from '#shared/audio/output-fx'
import type { PageEnv } from '../../env'
import { createEqualiser } from './equaliser'
import { createEffectTools } from './tools'
import { createTube } from './tube'

export interface OutputFxGraph {
  /** Takes any value, and moves to it without a click. */
  set(settings: unknown): void
  /** The compressor's present gain reduction in dB, 0 or negative. */
  getReduction(): number
  dispose(): void
}

/** The effects rack of one bus: equaliser, tube colour, compressor and make-up gain between two stages. */
export function createOutputFxGraph(
  context: BaseAudioContext,
  input: AudioNode,
  output: AudioNode,
  settings: unknown,
  timer: PageEnv['timer'],
): OutputFxGraph {
  const tools = createEffectTools(context, timer)
  const eqSum = tools.gain(1)
  const tubeSum = tools.gain(1)
  const equaliser = createEqualiser(tools, input, eqSum)
  const tube = createTube(tools, eqSum, tubeSum)

  const compressor = tools.own(context.createDynamicsCompressor())
  const dry = tools.gain(1)
  const wet = tools.gain(0)
  const makeup = tools.gain(1)
  tubeSum.connect(dry).connect(makeup)
  tubeSum.connect(compressor).connect(wet).connect(makeup)
  makeup.connect(output)

  let disposed = false
  const set = (value: unknown) => {
    if (disposed) return
    const fx = normalizeOutputFx(value)
    equaliser.set(fx)
    tube.set(fx)
    const wanted = fx.compressor
    const active = fx.enabled && wanted.enabled
    tools.smooth(compressor.threshold, wanted.threshold)
    tools.smooth(compressor.knee, wanted.knee)
    tools.smooth(compressor.ratio, wanted.ratio)
    tools.smooth(compressor.attack, wanted.attack / 1000)
    tools.smooth(compressor.release, wanted.release / 1000)
    tools.smooth(dry.gain, active ? 0 : 1)
    tools.smooth(wet.gain, active ? 1 : 0)
    tools.smooth(makeup.gain, active ? 10 ** (wanted.makeup / 20) : 1)
  }
  set(settings)

  return {
    set,
    getReduction: () => compressor.reduction,
    dispose() {
      if (disposed) return
      disposed = true
      equaliser.dispose()
      tube.dispose()
      tools.dispose()
    },
  }
}
