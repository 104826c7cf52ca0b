import { chanceOf } from './chance'
import { openDiary } from './diary'
import type { Hand } from './hands/hand'
import { HANDS } from './hands/hands'
import { openRoom } from './room'
import { createRules } from './rules/rules'
import { findLoss } from './rules/saved'

/** One act, with a seed of its own: it is the same whatever comes before it. */
export interface Step {
  readonly at: keyof typeof HANDS
  readonly hand: string
  readonly act: Hand
  readonly seed: number
  /** Tenths of a second until the next one; two hands can also act at once. */
  readonly wait: number
}

/** What went wrong first, after how many steps, and all that had happened until then. */
export interface Fault {
  readonly wrong: string
  readonly after: number
  readonly diary: readonly string[]
}

const STEPS = 25

const hasFollower = (seed: number) => seed % 3 === 0

export function stepsOf(seed: number): Step[] {
  const { next, pick, is } = chanceOf(seed * 7919)
  return Array.from({ length: STEPS }, () => {
    const at = hasFollower(seed) && is(0.4) ? 'follower' : 'host'
    const who = pick(HANDS[at])
    const hand = pick(Object.keys(who))
    return {
      at,
      hand,
      act: who[hand]!,
      seed: Math.floor(next() * 2 ** 31),
      wait: pick([0.2, 1, 3, 6, 31, 91]),
    }
  })
}

/** Plays the steps in the room of the seed. Answers null where all went well. */
export async function playEvening(seed: number, steps: readonly Step[]): Promise<Fault | null> {
  const room = await openRoom(seed, hasFollower(seed))
  const { clock, host, follower } = room
  const diary = openDiary(clock)
  diary.follow(host)
  if (follower) diary.follow(follower)
  const look = createRules(room)
  const errors: unknown[] = []
  const hear = (error: unknown) => void errors.push(error)
  process.on('unhandledRejection', hear)

  let after = -1
  async function findFault(): Promise<string | null> {
    for (const { at, hand, act, seed, wait } of steps) {
      after += 1
      const seat = room[at]!
      diary.note(`${at}: ${hand}`)
      seat.wishes.actedAt = clock.now()
      void act(seat, chanceOf(seed), room)
      for (let left = wait; left > 0; left -= 1) {
        await clock.advance(0.1 * Math.min(1, left))
        if (errors.length > 0) throw errors[0]
        const wrong = look()
        if (wrong) return wrong
      }
    }
    return findLoss(room)
  }
  try {
    const wrong = await findFault().catch((error) => `an error: ${error?.stack ?? error}`)
    return wrong === null ? null : { wrong, after, diary: diary.lines }
  } finally {
    process.off('unhandledRejection', hear)
    host.end()
    follower?.end()
  }
}
