import type { Computer } from './computer'

/** Somebody who pressed a key right after something else had acted means the same, and it is done. */
const SAME_WISH_MS = 500
/** Two hands at once mean the same. */
const AT_ONCE_MS = 100
const FALLS_SILENT_MS = 100

/** A computer with what the people in front of it want, as far as rules depend on it. */
export type Seat = ReturnType<typeof takeSeat>

export function takeSeat(computer: Computer) {
  const { player } = computer
  const { env, moments, following } = player
  let othersActedAt = Number.NEGATIVE_INFINITY
  let askedAt = Number.NEGATIVE_INFINITY
  const wishes = {
    /** Everything was stopped, and has to be silent from then on until somebody starts something. */
    quietFrom: Number.POSITIVE_INFINITY,
    /** Somebody pressed a key that has neither done nor said anything yet. */
    isWaiting: false,
    /** When somebody last did anything. */
    actedAt: Number.NEGATIVE_INFINITY,
  }
  const mayStart = () => {
    wishes.quietFrom = Number.POSITIVE_INFINITY
  }
  moments.on('command', ({ by }) => {
    wishes.isWaiting = false
    if (by !== 'sequence') wishes.actedAt = env.now()
    if (by !== 'operator') othersActedAt = env.now()
    if (by === 'schedule' || by === 'timecode') mayStart()
  })
  moments.on('textCard', () => {
    wishes.isWaiting = false
  })
  player.scope.add(following.on.subscribe(mayStart))
  return {
    ...computer,
    wishes,
    mayStart,
    /** Wants something that is answered by sound or by words. */
    async asks(act: () => unknown) {
      mayStart()
      // Where another computer has the say, the window tells so all the time.
      const isDone = env.now() - othersActedAt < SAME_WISH_MS || env.now() - askedAt < AT_ONCE_MS
      wishes.isWaiting = !isDone && !following.on.get()
      askedAt = env.now()
      await act()
    },
    /** Wants silence, after a fade of so many seconds. */
    async stops(fadeSeconds: number, act: () => unknown) {
      // Another computer has the say here: it alone stops the music.
      if (!following.on.get()) wishes.quietFrom = env.now() + fadeSeconds * 1000 + FALLS_SILENT_MS
      await act()
    },
  }
}
