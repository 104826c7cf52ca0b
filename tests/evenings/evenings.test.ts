import { beforeAll, expect, test } from 'vitest'
import { digestAtOnce } from '../harness/digest'
import { type Fault, playEvening, type Step, stepsOf } from './evening'

/** More of them by SEEDS=1000, one of them by SEEDS=17-17. */
const [first, last] = (process.env.SEEDS ?? '20').split('-').map(Number) as [number, number?]
const seeds = { from: last ? first : 1, to: last ?? first }

beforeAll(digestAtOnce)

/** Leaves out whatever isn't needed for the same fault. */
async function shrink(seed: number, steps: readonly Step[], fault: Fault): Promise<Fault> {
  const kind = (text = '') => text.split(':').slice(0, 2).join()
  let least = steps
  let same = fault
  for (let size = Math.ceil(steps.length / 2); size > 0; size = size > 1 ? Math.ceil(size / 2) : 0) {
    for (let at = 0; at < least.length; ) {
      const fewer = [...least.slice(0, at), ...least.slice(at + size)]
      const found = await playEvening(seed, fewer)
      if (found && kind(found.wrong) === kind(fault.wrong)) {
        least = fewer
        same = found
      } else at += size
    }
  }
  return same
}

test('whatever people do, music obeys them, and everybody is told what plays', { timeout: 1e9 }, async () => {
  const faults: string[] = []
  for (let seed = seeds.from; seed <= seeds.to; seed += 1) {
    const steps = stepsOf(seed)
    const found = await playEvening(seed, steps)
    if (!found) continue
    const { wrong, diary } = await shrink(seed, steps.slice(0, found.after + 1), found)
    faults.push([`evening ${seed}: ${wrong}`, ...diary].join('\n'))
    if (process.env.SEEDS) console.log(faults.at(-1))
  }
  expect(faults.join('\n')).toBe('')
})
