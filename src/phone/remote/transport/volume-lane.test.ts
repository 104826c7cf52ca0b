import { beforeEach, expect, test, vi } from 'vitest'
import { VolumeLane } from './volume-lane'

let sent: { value: number; at: number }[]
let answer: () => Promise<void>
let isConnected: boolean
let failures: number
let lane: VolumeLane
const now = () => Date.now()

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  sent = []
  failures = 0
  isConnected = true
  answer = () => new Promise((done) => setTimeout(done, 30))
  lane = new VolumeLane({
    now,
    isConnected: () => isConnected,
    send(value) {
      sent.push({ value, at: now() - 1_000_000 })
      return answer()
    },
    failed: () => {
      failures += 1
    },
    changed() {},
    idle() {},
  })
})

test('a quick hand sends few values, and its last one always', async () => {
  for (let step = 1; step <= 20; step++) {
    lane.choose(step / 20)
    await vi.advanceTimersByTimeAsync(5)
  }
  await vi.advanceTimersByTimeAsync(500)
  expect(sent.map(({ at }) => at)).toEqual([0, 80, 160])
  expect(sent.at(-1)!.value).toBe(1)
  expect(lane.status).toBe('sent')
})

test('an older state of the computer doesn’t move the fader back, until the phone’s claim has run out', async () => {
  lane.choose(0.5)
  await vi.advanceTimersByTimeAsync(1000)
  lane.adopt(0.9)
  expect(lane.value).toBe(0.5)
  await vi.advanceTimersByTimeAsync(1000)
  lane.adopt(0.9)
  expect(lane.value).toBe(0.9)
  // The same value is a new wish now.
  lane.choose(0.5)
  await vi.advanceTimersByTimeAsync(100)
  expect(sent.map(({ value }) => value)).toEqual([0.5, 0.5])
})

test('what failed is told and never sent again', async () => {
  answer = () => Promise.reject(new Error('gone'))
  lane.choose(0.5)
  lane.choose(0.6)
  await vi.advanceTimersByTimeAsync(1000)
  expect([sent.length, failures, lane.status]).toEqual([1, 1, 'untouched'])
  lane.adopt(0.9)
  expect(lane.value).toBe(0.9)
})

test('a value that waits for a connection is dropped when the page goes out of sight', async () => {
  isConnected = false
  lane.choose(0.5)
  lane.drop()
  isConnected = true
  lane.pump()
  expect(sent).toEqual([])
})
