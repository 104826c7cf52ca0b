// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createWindowVisibility } from './window-visibility'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  let report: (visible: boolean) => void = () => {}
  // Each question stays pending until a test calls its resolver, so the test decides the order of
  // the answers.
  const answers: ((visible: boolean) => void)[] = []
  const getWindowVisibility = vi.fn(() => new Promise<boolean>((resolve) => answers.push(resolve)))
  const visibility = createWindowVisibility({
    document,
    desktop: {
      getWindowVisibility,
      onWindowVisibility: (handler) => {
        report = handler
        return () => {}
      },
    },
  })
  return { visibility, answers, getWindowVisibility, report: (visible: boolean) => report(visible) }
}

test('asks in a short burst, never steadily, and again when the window disappears', async () => {
  const { visibility, getWindowVisibility, report } = setUp()
  expect(visibility.getWindowVisible()).toBe(true)
  await vi.advanceTimersByTimeAsync(60_000)
  // One question at once and three more at 100, 350 and 900 ms make 4; the rest of the minute adds
  // none.
  expect(getWindowVisibility).toHaveBeenCalledTimes(4)
  report(false)
  expect(visibility.getWindowVisible()).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  // Going from visible to hidden starts a second burst, so 4 + 4 = 8.
  expect(getWindowVisibility).toHaveBeenCalledTimes(8)
  visibility.dispose()
})

test('an answer that an event or a newer question has overtaken is dropped', async () => {
  const { visibility, answers, report } = setUp()
  const changed = vi.fn()
  visibility.subscribe(changed)
  report(false)
  // This question was asked before the event, and the event count has moved on since.
  answers[0]!(true)
  await vi.advanceTimersByTimeAsync(100)
  // At 100 ms a third question went out, so the answer to the second is out of date.
  answers[1]!(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(visibility.getWindowVisible()).toBe(false)
  answers.at(-1)!(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(visibility.getWindowVisible()).toBe(true)
  // Once for the event, once for the last answer; dropped answers reach no listener.
  expect(changed).toHaveBeenCalledTimes(2)
  visibility.dispose()
})
