import type { OutputFx } from '#shared/audio/output-fx'
import { ownMakeup } from './own-makeup'
import type { EffectTools } from './tools'

const FADE_SECONDS = 0.025

interface Way {
  readonly gain: GainNode
  /** Where its gain stands, or goes to. */
  level: number
}

/** A compressor that stands still while it is heard. */
interface Side extends Way {
  readonly node: DynamicsCompressorNode
}

/**
 * The compressor between two stages. The browser's own takes new settings in steps, which crackle under a knob. So
 * there are two: the silent one takes the settings, and the sound crosses over to it.
 */
export function createCompressor(tools: EffectTools, input: AudioNode, output: AudioNode) {
  const { context } = tools
  const dry: Way = { gain: tools.gain(1), level: 1 }
  input.connect(dry.gain).connect(output)
  const side = (): Side => {
    const node = tools.own(context.createDynamicsCompressor())
    const gain = tools.gain(0)
    node.connect(gain).connect(output)
    return { node, gain, level: 0 }
  }
  const sides = [side(), side()] as const
  let heard: Side | null = null
  let inForce = ''
  let crossing = false
  /** Waits for the crossing to end; only the newest is kept. */
  let parked: OutputFx | null = null

  function fade(way: Way, target: number): void {
    tools.ramp(way.gain.gain, way.level, target, 0, FADE_SECONDS)
    way.level = target
  }

  function takeSettings({ node }: Side, wanted: OutputFx['compressor']): void {
    // While the compressor is off, nothing flows through it: it costs nothing.
    input.connect(node)
    tools.smooth(node.threshold, wanted.threshold, true)
    tools.smooth(node.knee, wanted.knee, true)
    tools.smooth(node.ratio, wanted.ratio, true)
    tools.smooth(node.attack, wanted.attack / 1000, true)
    tools.smooth(node.release, wanted.release / 1000, true)
  }

  function set(fx: OutputFx): void {
    if (crossing) {
      parked = fx
      return
    }
    const wanted = fx.compressor
    const active = fx.enabled && wanted.enabled
    const settings = active ? JSON.stringify(wanted) : ''
    if (settings === inForce) return
    inForce = settings

    const leaving = heard
    heard = active ? sides[leaving === sides[0] ? 1 : 0] : null
    if (heard) {
      takeSettings(heard, wanted)
      // Quiet sound leaves as it came, whatever the browser adds.
      const added = wanted.makeup - ownMakeup(wanted.threshold, wanted.knee, wanted.ratio)
      fade(heard, 10 ** (added / 20))
    }
    if (leaving) fade(leaving, 0)
    if (!heard || !leaving) fade(dry, heard ? 0 : 1)

    crossing = true
    tools.afterFade(() => {
      crossing = false
      if (!heard) for (const { node } of sides) tools.detach(input, node)
      const next = parked
      parked = null
      if (next) set(next)
    }, FADE_SECONDS)
  }

  return {
    set,
    getReduction: () => heard?.node.reduction ?? 0,
    dispose(): void {
      tools.detach(input, dry.gain)
      for (const { node } of sides) tools.detach(input, node)
    },
  }
}
