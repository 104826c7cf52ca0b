import { normalizeOutputFx } from '#shared/audio/output-fx'
import type { PageEnv } from '../../env'
import { createCompressor } from './compressor'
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

/** The effects rack of one bus: equaliser, tube colour and compressor between two stages. */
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

  const compressor = createCompressor(tools, tubeSum, output)

  let disposed = false
  const set = (value: unknown) => {
    if (disposed) return
    const fx = normalizeOutputFx(value)
    equaliser.set(fx)
    tube.set(fx)
    compressor.set(fx)
  }
  set(settings)

  return {
    set,
    getReduction: compressor.getReduction,
    dispose() {
      if (disposed) return
      disposed = true
      equaliser.dispose()
      tube.dispose()
      compressor.dispose()
      tools.dispose()
    },
  }
}
