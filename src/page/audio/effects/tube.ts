import { getTubeSettings, type OutputFx } from '#shared/audio/output-fx'
import type { EffectTools } from './tools'

/** Input span of the colour curve, in full-scale units either way. */
const TUBE_DOMAIN = 16
/** Input span of the identity curve: nothing that a show plays comes near. */
const DRY_DOMAIN = 256
const COLOUR_POINTS = 32769
const WARM_UP_FRAMES = 256
const FADE_SECONDS = 0.025
const BUTTERWORTH_DB = 20 * Math.log10(Math.SQRT1_2)

/** Adds even harmonics only, no first-order part, and stays below 2 for every input. */
export function tubeTransfer(x: number): number {
  return (x * x) / (1 + 0.5 * x * x)
}

let curves: { colour: Float32Array<ArrayBuffer>; identity: Float32Array<ArrayBuffer> } | undefined

/** Both curves are the same for every graph, and made on the first need. */
function sharedCurves() {
  curves ??= {
    colour: Float32Array.from({ length: COLOUR_POINTS }, (_, point) =>
      tubeTransfer(((2 * point) / (COLOUR_POINTS - 1) - 1) * TUBE_DOMAIN),
    ),
    identity: Float32Array.of(-DRY_DOMAIN, DRY_DOMAIN),
  }
  return curves
}

/**
 * Tube colouring between two stages. The unshaped sound takes the reference path, whose shaper does
 * nothing but delay and filter as the colour shaper's oversampling does: so the two meet without comb
 * filtering, and no stage clips.
 */
export function createTube(tools: EffectTools, input: AudioNode, output: AudioNode) {
  const { context } = tools
  const bypass = tools.gain(1)
  input.connect(bypass).connect(output)
  let stage: ReturnType<typeof build> | null = null
  /** Raised by every switch, so that a removal that is no longer wanted does nothing. */
  let generation = 0

  function build() {
    const nodes: AudioNode[] = []
    const own = <Node extends AudioNode>(node: Node): Node => {
      nodes.push(node)
      return tools.own(node)
    }
    const gain = (value: number) => {
      const node = tools.gain(value)
      nodes.push(node)
      return node
    }
    const filter = (type: BiquadFilterType, frequency: number, q = BUTTERWORTH_DB) => {
      const node = own(context.createBiquadFilter())
      node.type = type
      node.frequency.value = frequency
      node.Q.value = q
      return node
    }
    const shaper = (curve: Float32Array<ArrayBuffer>) => {
      const node = own(context.createWaveShaper())
      node.curve = curve
      node.oversample = '4x'
      return node
    }
    const chain = (...stages: AudioNode[]) => {
      stages.reduce((from, to) => from.connect(to))
    }
    const rate = context.sampleRate
    const { colour, identity } = sharedCurves()

    const preFilter = filter('highpass', 80)
    const harmonics = gain(0)
    const coloured = gain(1)
    chain(
      preFilter,
      filter('lowpass', Math.min(2500, 0.2 * rate)),
      gain(1 / TUBE_DOMAIN),
      shaper(colour),
      filter('highpass', 70),
      filter('lowpass', Math.min(6000, 0.35 * rate)),
      harmonics,
      coloured,
    )
    const reference = gain(1 / DRY_DOMAIN)
    const referenceShaper = shaper(identity)
    const body = filter('peaking', 220, 0.6)
    const tone = filter('highshelf', Math.min(4500, 0.35 * rate))
    chain(reference, referenceShaper, body, tone, coloured)

    const compensation = gain(1)
    const wet = gain(1)
    const dry = gain(0)
    const mixed = gain(1)
    const trim = gain(1)
    const gate = gain(0)
    chain(coloured, compensation, wet, mixed)
    chain(referenceShaper, dry, mixed)
    chain(mixed, trim, gate, output)
    input.connect(preFilter)
    input.connect(reference)
    return {
      nodes,
      entries: [preFilter, reference],
      harmonics,
      body,
      tone,
      compensation,
      dry,
      wet,
      trim,
      gate,
    }
  }

  function remove(): void {
    const leaving = stage
    if (!leaving) return
    generation += 1
    const asked = generation
    tools.smooth(leaving.gate.gain, 0)
    tools.afterFade(() => {
      if (generation !== asked || stage !== leaving) return
      for (const entry of leaving.entries) tools.detach(input, entry)
      tools.release(leaving.nodes)
      stage = null
    })
  }

  return {
    set(fx: OutputFx): void {
      const tube = getTubeSettings(fx)
      if (!fx.enabled || !tube.enabled || tube.drive <= 0 || tube.mix <= 0) {
        tools.smooth(bypass.gain, 1)
        remove()
        return
      }
      generation += 1
      const fresh = !stage
      stage ??= build()
      const blend = tube.mix / 100
      const warmth = tube.warmth / 100
      const move = (param: AudioParam, target: number) => tools.smooth(param, target, fresh)
      move(stage.harmonics.gain, (0.014 * tube.drive) / 18)
      move(stage.body.gain, 1.5 * warmth)
      move(stage.tone.gain, -2.8 * warmth)
      move(stage.compensation.gain, 10 ** ((-0.35 * warmth) / 20))
      move(stage.dry.gain, 1 - blend)
      move(stage.wet.gain, blend)
      move(stage.trim.gain, 10 ** (tube.outputDb / 20))
      if (fresh) {
        const warmUp = WARM_UP_FRAMES / context.sampleRate
        tools.ramp(stage.gate.gain, 0, 1, warmUp, FADE_SECONDS)
        tools.ramp(bypass.gain, bypass.gain.value, 0, warmUp, FADE_SECONDS)
      } else {
        tools.smooth(stage.gate.gain, 1)
        tools.smooth(bypass.gain, 0)
      }
    },
    dispose(): void {
      tools.detach(input, bypass)
      for (const entry of stage?.entries ?? []) tools.detach(input, entry)
      stage = null
    },
  }
}
