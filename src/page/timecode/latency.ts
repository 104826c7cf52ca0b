import { clamp } from '#shared/values'
import { HELD_SECONDS } from '../audio/decoders/decoder'
import type { Player } from '../player/player'

/** More than one road can make good. */
const LONGEST_LATENCY = 0.1
/** A media element tells its position in steps of 21 ms: mostly it is further. */
const HALF_A_STEP = 0.0107
/** As many looks as a quarter of a second has. */
const LOOKS = 25

const middle = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

/**
 * Answers how much later than its position says a card is heard, seen from where the timecode leaves. `own` is what
 * the timecode itself has before it: with more than the card has, it leaves ahead.
 */
export function createLatency({ engine, store }: Pick<Player, 'engine' | 'store'>, own?: () => number) {
  let device = ''
  let context: AudioContext | null = null
  let looks: number[] = []
  let known = 0

  /** What the system says wavers by some milliseconds. */
  function deviceLatency(): number {
    const { audioContext } = engine
    const { outputDeviceId } = store.get()
    if (audioContext !== context || outputDeviceId !== device) {
      context = audioContext
      device = outputDeviceId
      looks = []
    }
    const ours = own?.()
    // An output that has just been opened says 0.
    const theirs = context?.state === 'running' ? context.outputLatency : 0
    if (theirs > 0 && ours !== 0 && looks.length < LOOKS) {
      looks.push(theirs - (ours ?? 0))
      if (looks.length === LOOKS) known = middle(looks)
    }
    return known
  }

  return () => {
    const later = HELD_SECONDS + engine.getOutputProtectionLatencySeconds() + deviceLatency()
    // A sound output tells its own time in such steps, too.
    return own
      ? clamp(later, -LONGEST_LATENCY, LONGEST_LATENCY)
      : clamp(later - HALF_A_STEP, 0, LONGEST_LATENCY)
  }
}
