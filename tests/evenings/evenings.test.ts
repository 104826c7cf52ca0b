import { beforeAll, expect, test } from 'vitest'
import { digestAtOnce } from './digest'
import { playEvening, type Step, stepsOf } from './evening'

/** More of them by SEEDS=1000, one of them by SEEDS=17-17. */
const [first, last] = (process.env.SEEDS ?? '30').split('-').map(Number) as [number, number?]
const seeds = { from: last ? first : 1, to: last ?? first }

beforeAll(digestAtOnce)

/** Leaves out whatever isn't needed for the same fault. */
async function shrink(seed: number, steps: readonly Step[], wrong: string): Promise<readonly Step[]> {
  const kind = (text = '') => text.split(':').slice(0, 2).join()
  let least = steps
  for (let size = Math.ceil(steps.length / 2); size > 0; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let at = 0; at < least.length; ) {
      const fewer = [...least.slice(0, at), ...least.slice(at + size)]
      const found = await playEvening(seed, fewer)
      if (kind(found?.wrong) === kind(wrong)) least = fewer
      else at += size
    }
  }
  return least
}

test('whatever people do, music obeys them, and everybody is told what plays', { timeout: 1e9 }, async () => {
  const faults: string[] = []
  for (let seed = seeds.from; seed <= seeds.to; seed += 1) {
    const steps = stepsOf(seed)
    const found = await playEvening(seed, steps)
    if (!found) continue
    const least = await shrink(seed, steps.slice(0, found.after + 1), found.wrong)
    const acts = least.map(({ at, hand, wait }) => `${at}: ${hand}, ${wait / 10} s`)
    faults.push(`evening ${seed}: ${found.wrong}\n  ${acts.join('\n  ')}`)
  }
  expect(faults.join('\n')).toBe('')
})
