import type { Computer } from './computer'
import { createLevels } from './level'

/** Somebody who pressed a key right after something else had acted means the same, and it is done. */
const SAME_WISH_MS = 500
const FALLS_SILENT_MS = 100

/** A computer with what the people in front of it want, as far as rules depend on it. */
export type Seat = ReturnType<typeof takeSeat>

export function takeSeat(computer: Computer) {
  const { player } = computer
  const { env, moments, following } = player
  let othersActedAt = Number.NEGATIVE_INFINITY
  const wishes = {
    /** Everything was stopped, and has to be silent from then on until somebody starts something. */
    quietFrom: Number.POSITIVE_INFINITY,
    /** Somebody pressed a key that has neither done nor said anything yet. */
    isWaiting: false,
  }
  /** When somebody last did what may end music; cards that have ended or been put back since the last look. */
  const ends = { commandAt: Number.NEGATIVE_INFINITY, cards: new Set<string>() }
  /** What sounded at the last look. */
  const sounded = new Set<string>()
  /** When each card was started. */
  const starts = new Map<string, number[]>()
  const mayStart = () => {
    wishes.quietFrom = Number.POSITIVE_INFINITY
  }
  moments.on('command', ({ by }) => {
    wishes.isWaiting = false
    ends.commandAt = env.now()
    if (by !== 'operator') othersActedAt = env.now()
    if (by === 'schedule' || by === 'timecode') mayStart()
  })
  moments.on('starting', ({ id }) => void starts.set(id, [...(starts.get(id) ?? []), env.now()]))
  moments.on('ended', ({ id }) => void ends.cards.add(id))
  moments.on('stopped', ({ id }) => void ends.cards.add(id))
  moments.on('textCard', () => {
    wishes.isWaiting = false
  })
  player.scope.add(following.on.subscribe(mayStart))
  return {
    ...computer,
    wishes,
    ends,
    sounded,
    starts,
    mayStart,
    levelOf: createLevels(player),
    /** Wants something that is answered by sound or by words. */
    async asks(act: () => unknown) {
      mayStart()
      // Where another computer has the say, the window tells so all the time.
      wishes.isWaiting = !following.on.get() && env.now() - othersActedAt > SAME_WISH_MS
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
