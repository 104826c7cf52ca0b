import type { Room } from '../room'
import { ANSWERS } from './answers'
import { FOLLOWING } from './following'
import { MACHINES } from './machines'
import { SOUND } from './sound'

/** Watches every computer by every rule; answers the first that is broken, for people to read. */
export function createRules(room: Room): () => string | null {
  const { clock, host, follower } = room
  const seats = follower ? [host, follower] : [host]
  const watches = seats.flatMap((seat) =>
    [...SOUND, ...ANSWERS, ...(seat === follower ? FOLLOWING : MACHINES)].map(({ name, passes, watch }) => ({
      rule: `${seat.name}: ${name}`,
      passes,
      look: watch(seat, room),
      since: Number.POSITIVE_INFINITY,
    })),
  )
  return () => {
    for (const watch of watches) {
      const wrong = watch.look()
      watch.since = wrong ? Math.min(watch.since, clock.now()) : Number.POSITIVE_INFINITY
      if (clock.now() - watch.since >= watch.passes) {
        return typeof wrong === 'string' ? `${watch.rule}: ${wrong}` : watch.rule
      }
    }
    return null
  }
}
