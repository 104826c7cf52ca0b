import { beforeEach, expect, test, vi } from 'vitest'
import { Polling } from './polling'

let asked: number[]
let polling: Polling

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  asked = []
  polling = new Polling({
    ask() {
      asked.push(Date.now())
      return new Promise((done) => setTimeout(done, 100))
    },
    delay: () => 600,
  })
})

test('asks one question at a time, and who asks meanwhile gets news from the next', async () => {
  void polling.refresh()
  await vi.advanceTimersByTimeAsync(50)
  void polling.refresh()
  void polling.refresh()
  await vi.advanceTimersByTimeAsync(1000)
  // No timer is shorter than a millisecond.
  expect(asked).toEqual([0, 101, 801])
})

test('a wish for news takes the place of the question that was planned', async () => {
  void polling.refresh()
  await vi.advanceTimersByTimeAsync(300)
  void polling.refresh()
  await vi.advanceTimersByTimeAsync(900)
  expect(asked).toEqual([0, 300, 1000])
})

test('once it has ended it asks only on request', async () => {
  void polling.refresh()
  polling.stop()
  await vi.advanceTimersByTimeAsync(5000)
  expect(asked).toEqual([0])
})
