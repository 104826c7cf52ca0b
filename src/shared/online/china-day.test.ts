/*
 * Pins the day and week borders of China time to fixed instants, whatever zone the tests run in.
 */
import { expect, test } from 'vitest'
import { beijingDay, nextMondayBeijing } from './china-day'

const at = (time: string) => Date.parse(`${time}+08:00`)

// A Monday's own midnight gives (8 - 1) % 7 = 0, which becomes seven days.
test.each([
  ['2026-05-31T23:59:00', '2026-05-31', '2026-06-01T00:00'], // a Sunday
  ['2026-06-01T00:00:00', '2026-06-01', '2026-06-08T00:00'],
  ['2026-12-30T07:00:00', '2026-12-30', '2027-01-04T00:00'],
])('%s in China is %s, and its week ends at %s', (time, day, monday) => {
  expect([beijingDay(at(time)), nextMondayBeijing(at(time))]).toEqual([day, at(monday)])
})
