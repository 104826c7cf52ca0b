import { EQ_BAND_IDS, type EqBand, getEqBand, isCutFilter, type OutputFx } from '#shared/audio/output-fx'
import type { EffectTools } from './tools'

interface Bank {
  filters: BiquadFilterNode[]
  gain: GainNode
  /** The filter types: banks with the same ones can take over each other's settings. */
  signature: string
}

/** A cut filter takes its resonance in decibels, the others take it as it is. */
function filterResonance(band: EqBand): number {
  return isCutFilter(band.type) ? 20 * Math.log10(band.q) : band.q
}

/**
 * The equaliser between two stages. Knobs glide on the current bank of filters; a changed filter type
 * crossfades to a second bank, since a filter that changes its type while it sounds would click.
 */
export function createEqualiser(tools: EffectTools, input: AudioNode, output: AudioNode) {
  const { context } = tools
  const dry = tools.gain(1)
  input.connect(dry).connect(output)
  const retiring = new Set<Bank>()
  let current: Bank | null = null
  /** Waits for a running crossfade to end; only the newest is kept. */
  let parked: OutputFx | null = null

  const signatureOf = (fx: OutputFx) => EQ_BAND_IDS.map((band) => getEqBand(fx, band).type).join('/')

  function build(fx: OutputFx): Bank {
    const filters = EQ_BAND_IDS.map((id) => {
      const band = getEqBand(fx, id, context.sampleRate)
      const filter = tools.own(context.createBiquadFilter())
      filter.type = band.type
      tools.smooth(filter.frequency, band.frequency, true)
      tools.smooth(filter.Q, filterResonance(band), true)
      tools.smooth(filter.gain, fx.eq[id], true)
      return filter
    })
    const gain = tools.gain(0)
    let last = input
    for (const stage of [...filters, gain]) last = last.connect(stage)
    gain.connect(output)
    return { filters, gain, signature: signatureOf(fx) }
  }

  function retire(bank: Bank): void {
    retiring.add(bank)
    tools.smooth(bank.gain.gain, 0)
    tools.afterFade(() => {
      tools.detach(input, bank.filters[0]!)
      tools.release([...bank.filters, bank.gain])
      retiring.delete(bank)
      const next = parked
      if (next) set(next)
    })
  }

  function set(fx: OutputFx): void {
    parked = null
    const previous = current
    if (!fx.enabled || !fx.eq.enabled) {
      tools.smooth(dry.gain, 1)
      current = null
      if (previous) retire(previous)
      return
    }
    if (previous?.signature !== signatureOf(fx)) {
      if (retiring.size > 0) {
        parked = fx
        return
      }
      current = build(fx)
      tools.smooth(current.gain.gain, 1)
      if (previous) retire(previous)
    } else {
      EQ_BAND_IDS.forEach((id, index) => {
        const band = getEqBand(fx, id, context.sampleRate)
        const filter = previous.filters[index]!
        tools.smooth(filter.frequency, band.frequency)
        tools.smooth(filter.Q, filterResonance(band))
        tools.smooth(filter.gain, fx.eq[id])
      })
    }
    tools.smooth(dry.gain, 0)
  }

  return {
    set,
    dispose() {
      parked = null
      tools.detach(input, dry)
      for (const bank of current ? [current, ...retiring] : retiring) tools.detach(input, bank.filters[0]!)
    },
  }
}
