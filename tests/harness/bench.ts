import { expect, test } from 'vitest'

/** Work that is timed, or that answers its own time in milliseconds. */
export type Timed = () => unknown

export interface Comparison {
  name: string
  /** Ours may take this many times as long as the yardstick. */
  atMost: number
  ours: Timed
  yardstick: Timed
  /** How often each is measured; the middle of its times counts. Default 5. */
  rounds?: number
  /** Work of many seconds needs no first round that doesn't count. */
  warmUp?: boolean
}

/** Measures two ways of doing the same in turns, within one run: only their ratio says something. */
export function compare({ name, atMost, ours, yardstick, rounds = 5, warmUp = true }: Comparison): void {
  test(name, async () => {
    const times = { ours: [] as number[], yardstick: [] as number[] }
    for (let round = warmUp ? 0 : 1; round <= rounds; round++) {
      const pair = { ours: await time(ours), yardstick: await time(yardstick) }
      if (round === 0) continue
      times.ours.push(pair.ours)
      times.yardstick.push(pair.yardstick)
    }
    const [own, other] = [middle(times.ours), middle(times.yardstick)]
    const ratio = own / other
    console.log(
      `${ratio.toFixed(2)} times the yardstick, at most ${atMost}: ${name} (${own.toFixed(1)} to ${other.toFixed(1)} ms)`,
    )
    expect(ratio, name).toBeLessThanOrEqual(atMost)
  })
}

async function time(work: Timed): Promise<number> {
  const start = performance.now()
  const own = await work()
  return typeof own === 'number' ? own : performance.now() - start
}

const middle = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!
