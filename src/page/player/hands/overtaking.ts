import type { RemoteActionType } from '#shared/remote/records'
import type { Player } from '../player'
import { REACTION_MS } from './who-wins'

const STOPS: ReadonlySet<RemoteActionType> = new Set(['stop', 'stopEsc'])

/** A phone's command comes later than it was given, and means what was there then. */
export interface Tap {
  /** On the page's clock. */
  readonly at: number
  /** Somebody has taken the music in hand since: nothing of the command's own may start. */
  readonly isOvertaken: boolean
}

/**
 * On a slow network a tap arrives long after it was made. What the operator has started, paused or stopped in the hall
 * meanwhile, and every stop of a phone, is a later word.
 */
export function watchOvertaking({ env, moments, scope }: Player) {
  let lastWordAt = Number.NEGATIVE_INFINITY
  scope.add(
    moments.on('command', ({ kind, by, cards }) => {
      const inHall = kind === 'stop all' || cards.some(({ bus }) => bus === 'main')
      if (by !== 'operator' || !inHall || kind === 'seek') return
      const until = kind === 'stop all' ? env.now() + REACTION_MS : env.now()
      lastWordAt = Math.max(lastWordAt, until)
    }),
  )
  /** `tappedAt`: milliseconds since the epoch. */
  return (type: RemoteActionType, tappedAt: number): Tap => {
    const at = env.now() - Math.max(0, env.wallClock() - tappedAt)
    const isOvertaken = at < lastWordAt
    if (STOPS.has(type)) lastWordAt = Math.max(lastWordAt, at)
    return { at, isOvertaken }
  }
}
