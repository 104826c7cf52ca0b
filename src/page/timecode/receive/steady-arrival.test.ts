import { expect, it } from 'vitest'
import { SteadyArrival } from './steady-arrival'

/** Timecode whose frames come after these waits, in milliseconds: when each is said to have been complete. */
function arrivals(waits: readonly number[], drift = 1): number[] {
  const arrival = new SteadyArrival()
  return waits.map((wait, frame) => {
    const moment = frame * 40 * drift
    return Math.round(arrival.of(frame * 0.04, moment + wait) - moment)
  })
}

it('goes by the earliest frames, and follows only what is really elsewhere', () => {
  expect(arrivals([30, 55, 10, 90, 12, 10, 60])).toEqual([30, 30, 10, 10, 10, 10, 10])
  expect(arrivals([10, 10, 600, 600])).toEqual([10, 10, 600, 600])
  expect(arrivals([10, 200, 200, 10])).toEqual([10, 10, 11, 10])
  expect(arrivals([10, ...new Array(6).fill(200)]).slice(-2)).toEqual([200, 200])
  // Two clocks that differ by a thousandth are 40 ms apart after a thousand frames.
  expect(Math.abs(arrivals(new Array(2000).fill(10), 1.001).at(-1)! - 10)).toBeLessThan(25)
})
