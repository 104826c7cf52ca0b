import type { PlayerCore } from '../core/core'
import type { Caller } from '../core/moments'
import { UNSEEN_MS } from './who-wins'

/** Answers whether a command begins a plan. With its next card nothing begins: whoever presses a key then has heard music. */
export function planBegins({ env, moments }: PlayerCore) {
  let endedAt = Number.NEGATIVE_INFINITY
  moments.on('ended', () => {
    endedAt = env.now()
  })
  return (by: Caller) => by === 'schedule' && env.now() - endedAt >= UNSEEN_MS
}
