import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { formatTimecode, type TimecodeFrame } from '#shared/timecode/frames'
import { MtcDecoder } from '#shared/timecode/mtc'
import { exactTimecodeRate, RATES, type TimecodeRate } from '#shared/timecode/rates'
import { type Following, MtcClock } from './clock'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

interface Heard {
  /** Seconds since the start. */
  readonly at: number
  readonly frame: TimecodeFrame
}

/**
 * Follows a player that says every 10 ms what `say` answers; null is silence. While the computer is held up, every
 * timer waits.
 */
function run(
  seconds: number,
  say: (now: number) => Partial<Following> | null,
  { fps = 25 as TimecodeRate, heldFrom = seconds, heldFor = 0, endsWith = 0 } = {},
) {
  const begin = performance.now()
  const now = () => (performance.now() - begin) / 1000
  const decoder = new MtcDecoder()
  const messages: { at: number; message: readonly number[] }[] = []
  const heard: Heard[] = []
  const clock = new MtcClock({
    fps,
    now: () => performance.now(),
    timer(ms, wake) {
      let timer = setTimeout(wakeOrWait, ms)
      function wakeOrWait() {
        const heldUp = now() >= heldFrom ? heldFrom + heldFor - now() : 0
        if (heldUp > 0) timer = setTimeout(wakeOrWait, heldUp * 1000)
        else wake()
      }
      return () => clearTimeout(timer)
    },
    send(message) {
      messages.push({ at: now(), message })
      if (messages.length === endsWith) clock.stop()
      const frame = decoder.push(message)
      if (frame) heard.push({ at: now(), frame })
    },
  })
  for (let step = 0; step < seconds * 100; step++) {
    const said = say(now())
    if (said) clock.follow({ position: now(), playing: true, locate: false, latencySeconds: 0, ...said })
    vi.advanceTimersByTime(10)
  }
  clock.stop()
  const ahead = heard.filter(({ frame }) => frame.running).map(({ at, frame }) => frame.position - at)
  return { messages, heard, ahead, located: heard.filter(({ frame }) => !frame.running) }
}

it('names the true position with each set, at every rate', () => {
  for (const fps of RATES) {
    const { ahead, messages, located } = run(2, (now) => ({ position: 3600.01 + now }), { fps })
    expect(located).toHaveLength(1)
    expect(messages.length / (8 * exactTimecodeRate(fps))).toBeCloseTo(1, 1)
    for (const difference of ahead) expect(Math.abs(difference - 3600.01)).toBeLessThan(0.002)
  }
})

it('waits for a programme that is heard later', () => {
  const { ahead, messages } = run(1, (now) => ({ position: 60 + now, latencySeconds: 0.05 }))
  expect(messages.slice(0, 2).map(({ at }) => Math.round(at * 1000))).toEqual([0, 60])
  for (const difference of ahead) expect(difference).toBeCloseTo(59.95, 2)
})

it('evens out a position that is told in steps, and goes along with a slow drift', () => {
  const { ahead, located } = run(4, (now) => ({ position: Math.floor((now * 1.001) / 0.021) * 0.021 }))
  const late = ahead.slice(10)
  expect(located).toHaveLength(1)
  expect(Math.max(...late) - Math.min(...late)).toBeLessThan(0.006)
})

it('says at once where a jump, a pause or a far correction leads, and nothing old follows', () => {
  const { messages, located } = run(3, (now) => {
    if (now < 1) return {}
    if (now < 2) return { position: 120 + now, locate: now < 1.005 }
    return { position: 122, playing: false, locate: now < 2.005 }
  })
  expect(located.map(({ at, frame }) => [Math.round(at), formatTimecode(frame)])).toEqual([
    [0, '00:00:00:00'],
    [1, '00:02:01:00'],
    [2, '00:02:02:00'],
  ])
  expect(messages.at(-1)!.message).toHaveLength(10)
  expect(run(2, (now) => ({ position: now + (now > 1 ? 0.09 : 0) })).located).toHaveLength(2)
  expect(run(2, (now) => ({ position: now + (now > 1 ? 0.07 : 0) })).located).toHaveLength(1)
})

it('makes nothing up after a hold-up', () => {
  const { messages, ahead } = run(2, () => ({}), { heldFrom: 1, heldFor: 0.137 })
  const between = (from: number, to: number) => messages.filter(({ at }) => at > from && at < to).length
  expect([between(0.895, 0.995), between(1.001, 1.136), between(1.136, 1.236)]).toEqual([10, 0, 11])
  for (const difference of ahead) expect(Math.abs(difference)).toBeLessThan(0.002)
})

it.each([1, 20])('gives a port nothing more that has failed with message %d', (endsWith) => {
  const { messages } = run(1, (now) => (now === 0 ? {} : null), { endsWith })
  expect(messages).toHaveLength(endsWith)
})

it('ends without the player, and begins anew when it is back', () => {
  const { messages, located } = run(3, (now) => (now < 1 || now > 2 ? {} : null))
  expect(messages.filter(({ at }) => at > 1.55 && at < 2)).toEqual([])
  expect(located.map(({ at }) => Math.round(at))).toEqual([0, 2])
})
