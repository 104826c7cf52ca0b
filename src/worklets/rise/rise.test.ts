/*
 * Sends a sound that jumps from 0 to 0.5 through Rise, armed and not, and compares the result
 * sample by sample.
 */
import { expect, it } from 'vitest'
import { Rise } from './rise'

const BLOCK = 128
const FRAMES = 5 * BLOCK
/** Silence, and from the middle of a block on a sound that is loud at once. */
const FIRST = 200
const sound = Float32Array.from({ length: FRAMES }, (_, frame) => (frame < FIRST ? 0 : 0.5))

function hear(armed: boolean): Float32Array {
  const rise = new Rise(48_000)
  const heard = new Float32Array(FRAMES)
  for (let at = 0; at < FRAMES; at += BLOCK) {
    rise.process([sound.subarray(at, at + BLOCK)], [heard.subarray(at, at + BLOCK)], armed ? 1 : 0)
  }
  return heard
}

it('raises the first sound after a silence from its first sample on, when it is armed', () => {
  const heard = hear(true)
  const steps = heard.map((sample, frame) => Math.abs(sample - (heard[frame - 1] ?? 0)))
  // The way grows by 1/240 a frame and the soft curve is at most 1.5 times as steep, so the
  // largest step is about 0.5 * 1.5 / 240 = 0.0031. Unraised, it would be 0.5.
  expect(Math.max(...steps)).toBeLessThan(0.004)
  expect(heard[FIRST]).toBeGreaterThan(0)
  expect(heard.subarray(FIRST + 240)).toEqual(sound.subarray(FIRST + 240))
  expect(hear(false)).toEqual(sound)
})
