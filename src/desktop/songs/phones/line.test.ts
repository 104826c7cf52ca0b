/*
 * Checks with a faked clock how waiting songs keep, lose and regain their places.
 */
import { expect, test, vi } from 'vitest'
import { SongLine } from './line'

test('phones keep their order while they ask, and one that is gone holds up nobody', () => {
  vi.useFakeTimers()
  const line = new SongLine()
  const ask = (...ids: string[]) => ids.map((id) => line.ask(id))
  expect(ask('a', 'b', 'c')).toEqual([0, 1, 2])
  vi.advanceTimersByTime(4000)
  expect(ask('c', 'b')).toEqual([2, 1])
  // Here a was last heard 8000 ms ago, past the limit of 6000, while b and c asked 4000 ms ago.
  vi.advanceTimersByTime(4000)
  expect(ask('c', 'b')).toEqual([1, 0])
  line.leave('b')
  expect(ask('a', 'c', 'b')).toEqual([1, 0, 2])
})
