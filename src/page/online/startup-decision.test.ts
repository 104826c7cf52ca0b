import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { holdStartupDecision } from './startup-decision'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const after = (ms: number) => () =>
  new Promise<string>((resolve) => setTimeout(() => resolve('announcement'), ms))

test.each([
  ['in time', after(100), 'announcement'],
  ['too late', after(2100), null],
  ['never, with a failure', () => Promise.reject(new Error('offline')), null],
  [
    'never, failing at once',
    () => {
      throw new Error('broken')
    },
    null,
  ],
])('an answer that comes %s is decided at the end of the window, once', async (_, request, decision) => {
  const publish = vi.fn()
  holdStartupDecision<string>(request, publish)
  await vi.advanceTimersByTimeAsync(1999)
  expect(publish).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(publish.mock.calls).toEqual([[decision]])
})

test('a cancelled window decides nothing', async () => {
  const publish = vi.fn()
  const cancel = holdStartupDecision(after(1000), publish)
  await vi.advanceTimersByTimeAsync(500)
  cancel()
  await vi.advanceTimersByTimeAsync(5000)
  expect(publish).not.toHaveBeenCalled()
})
