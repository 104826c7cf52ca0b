/*
 * Drives a MarkerTimer by hand and checks the delays it asks for.
 */
import { expect, it } from 'vitest'
import { MarkerTimer } from './marker-timer'

/** The delays that are asked for while the media stands at these positions, one for each wake. */
function delays(target: number, rate: number, positions: number[]): number[] {
  const asked: number[] = []
  let due: (() => void) | undefined
  let position = positions[0]!
  const timer = new MarkerTimer(
    (ms, run) => {
      asked.push(ms)
      due = run
      return () => {}
    },
    () => position,
  )
  const aim = () => timer.aimAt(target, position, rate, aim)
  aim()
  for (position of positions.slice(1)) due?.()
  return asked
}

it('waits for the marker at the speed of the media', () => {
  // From 2 to 3 at double speed takes 500 ms; the 0.1 ms left at 2.9999 is raised to the shortest
  // wait.
  expect(delays(3, 2, [2, 2.5])).toEqual([500, 250])
  expect(delays(3, 1, [2.9999])).toEqual([4])
})

it('asks ever less often while the clock stands still', () => {
  // The first wake has no earlier position to compare with, so doubling starts only after the
  // second stall; 256 is cut to 250.
  expect(delays(3, 1, Array(11).fill(2.9999))).toEqual([4, 4, 4, 8, 16, 32, 64, 128, 250, 250, 250])
})

it('leaves a timer alone that aims at the same place', () => {
  let armed = 0
  const timer = new MarkerTimer(
    () => {
      armed += 1
      return () => {}
    },
    () => 0,
  )
  // Only the changed rate arms again.
  for (const rate of [1, 1, 2]) timer.aimAt(3, 0, rate, () => {})
  expect(armed).toBe(2)
})
