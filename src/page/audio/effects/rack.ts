/*
 * Builds an effects graph between two nodes and keeps the latest settings beside it, so that a
 * rebuilt graph starts with what was last set.
 */
import { normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'
import type { PageEnv } from '../../env'
import { createOutputFxGraph } from './graph'

const RENEW_EVERY_MS = 1000

/** The effects of one bus, which can be replaced by fresh ones when a broken sample has silenced them. */
export function createEffectsRack(
  env: Pick<PageEnv, 'timer' | 'now'>,
  context: BaseAudioContext,
  input: AudioNode,
  output: AudioNode,
  settings: OutputFx,
) {
  const build = () => createOutputFxGraph(context, input, output, current, env.timer)
  let current = settings
  let graph = build()
  let renewedAt = Number.NEGATIVE_INFINITY
  let disposed = false

  return {
    set(next: unknown): void {
      current = normalizeOutputFx(next)
      graph.set(current)
    },
    getReduction: () => graph.getReduction(),
    renew(): void {
      // After a renewal at 5000 ms, a call at 5999 does nothing and one at 6000 builds again; the
      // very first call passes because renewedAt starts at minus infinity.
      if (disposed || env.now() - renewedAt < RENEW_EVERY_MS) return
      renewedAt = env.now()
      graph.dispose()
      graph = build()
    },
    dispose(): void {
      disposed = true
      graph.dispose()
    },
  }
}
