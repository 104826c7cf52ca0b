import { Scope } from '#shared/scope'
import type { PageEnv } from '../../env'
import { attempt, disconnectAll } from '../graph'
import { glideParam, setParam, whenAudioTimePassed } from '../params'

const GLIDE_SECONDS = 0.012
/** Audio time from the start of a fade-out until its stages may go. */
const RETIRE_SECONDS = 0.15
const POLL_MS = 15

/** What the stages of one effects graph share: they are owned, glide, and leave after audio has passed. */
export function createEffectTools(context: BaseAudioContext, timer: PageEnv['timer']) {
  const owned = new Set<AudioNode>()
  const waits = new Scope()
  const targets = new WeakMap<AudioParam, number>()

  let moment: number | undefined
  /**
   * When a change that is made now begins, the same for all that are made together. The audio thread works in bursts:
   * in the middle of one its clock is in the past at once, and a glide from there would begin with a step.
   */
  const soon = () => {
    if (moment === undefined) {
      moment = context.currentTime + ((context as Partial<AudioContext>).baseLatency ?? 0)
      queueMicrotask(() => {
        moment = undefined
      })
    }
    return moment
  }

  const own = <Node extends AudioNode>(node: Node): Node => {
    owned.add(node)
    return node
  }

  return {
    context,
    own,
    gain(value: number): GainNode {
      const node = own(context.createGain())
      node.gain.value = value
      return node
    },
    /** Moves a parameter without a click; one that is on its way there already is left alone. */
    smooth(param: AudioParam, target: number, immediate = false): void {
      if (!immediate && targets.get(param) === target) return
      targets.set(param, target)
      if (immediate) setParam(param, target, context.currentTime)
      else glideParam(param, target, soon(), GLIDE_SECONDS)
    },
    /** A straight line to the target, after a while. */
    ramp(param: AudioParam, from: number, target: number, wait: number, duration: number): void {
      const start = soon() + wait
      targets.set(param, target)
      setParam(param, from, context.currentTime)
      param.setValueAtTime(from, start)
      param.linearRampToValueAtTime(target, start + duration)
    },
    /** Once a fade-out that starts now has been played; never after the disposal. */
    afterFade(run: () => void, seconds = RETIRE_SECONDS): void {
      let forget = () => {}
      const stop = whenAudioTimePassed(
        context,
        timer,
        soon() + seconds,
        { pollMs: POLL_MS, standing: 'wait' },
        () => {
          forget()
          run()
        },
      )
      forget = waits.add(stop)
    },
    detach(from: AudioNode, to: AudioNode): void {
      attempt(() => from.disconnect(to))
    },
    release(nodes: Iterable<AudioNode>): void {
      for (const node of nodes) owned.delete(node)
      disconnectAll(nodes)
    },
    dispose(): void {
      waits.dispose()
      disconnectAll(owned)
      owned.clear()
    },
  }
}

export type EffectTools = ReturnType<typeof createEffectTools>
