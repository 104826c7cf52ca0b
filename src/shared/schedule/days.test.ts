import { beforeAll, expect, test } from 'vitest'
import { testRule } from '../testing/schedule'
import { nationalDay } from './calendar'
import { addDays, localDate, weekdayOf } from './dates'
import { dueSchedule, occurrence, scheduleDayDecision } from './days'
import { adjacentOccurrence, nextSchedule } from './next'
import type { ScheduleRule } from './records'

// In 2026, 02:30 is missing there on 29 March and comes twice on 25 October.
beforeAll(() => {
  process.env.TZ = 'Europe/Berlin'
})

const at = (text: string) => new Date(text).getTime()
const day = (instant: number | null) => instant && localDate(instant)

test.each([
  ['2026-02-14', 'workday'],
  ['2026-02-16', 'holiday'],
  ['2026-03-07', 'weekend'],
  ['2027-06-09', 'holiday'],
  ['2028-01-01', 'unknown'],
])('%s is a %s', (date, kind) => {
  expect(nationalDay(date, weekdayOf(date))).toBe(kind)
})

test.each<[date: string, rule: Partial<ScheduleRule>, decision: string]>([
  ['2026-02-16', { repeat: 'restday' }, 'run'],
  ['2026-02-14', { repeat: 'restday' }, 'excluded'],
  ['2028-02-14', { repeat: 'restday' }, 'unknown'],
  ['2028-02-14', { repeat: 'restday', includeDates: [{ start: '2028-02-14', end: '2028-02-14' }] }, 'run'],
  ['2026-03-07', { repeat: 'weekly', weekdays: [6] }, 'run'],
  ['2026-03-07', { repeat: 'weekly', weekdays: [0] }, 'excluded'],
  ['2026-07-03', { excludeDates: [{ start: '2026-07-01', end: '2026-08-31' }] }, 'excluded'],
  [
    '2026-07-03',
    {
      excludeDates: [{ start: '2026-07-01', end: '2026-08-31' }],
      includeDates: [{ start: '2026-07-03', end: '2026-07-03' }],
    },
    'run',
  ],
  [
    '2026-07-03',
    { validFrom: '2026-07-04', includeDates: [{ start: '2026-07-03', end: '2026-07-03' }] },
    'outside',
  ],
  ['2026-07-03', { repeat: 'once', date: '2026-07-04' }, 'outside'],
])('on %s %j says %s', (date, rule, decision) => {
  expect(scheduleDayDecision(testRule(rule), date)).toBe(decision)
})

test('a time that the clocks leave out starts nothing, and one that comes twice starts once', () => {
  const rule = testRule({ time: '02:30:00' })
  expect(occurrence(rule, '2026-03-29')).toBeNull()
  expect(occurrence(rule, '2026-10-25')?.at).toBe(at('2026-10-25T02:30:00+02:00'))
  expect(day(nextSchedule(rule, at('2026-03-28T12:00')))).toBe('2026-03-30')
  // Days are counted, not hours: nine o'clock stays nine o'clock.
  expect(nextSchedule(testRule(), at('2026-03-28T09:00'))).toBe(at('2026-03-29T09:00'))
})

test('due is what lies in the window and is at most two seconds old, the more important first', () => {
  const rules = [
    testRule({ id: 'midnight', time: '00:00:00' }),
    testRule({ id: 'low', priority: 1 }),
    testRule({ id: 'high', priority: 9 }),
    testRule({ id: 'off', enabled: false }),
    testRule({ id: 'aimless', trackId: '' }),
  ]
  const due = (from: string, until: string, handled: string[] = []) => {
    const found = dueSchedule({ enabled: true, rules }, at(from), at(until), (key) => handled.includes(key))
    return [found.due, found.missed].map((starts) => starts.map(({ rule }) => rule.id))
  }
  expect(due('2026-01-01T08:59:59.900', '2026-01-01T09:00:00.150')).toEqual([['high', 'low'], []])
  expect(due('2026-01-01T09:00:00', '2026-01-01T09:00:00.250')).toEqual([[], []])
  expect(due('2026-01-01T08:59:59.900', '2026-01-01T09:00:02.100')).toEqual([[], ['high', 'low']])
  expect(due('2026-01-01T08:59:58', '2026-01-01T09:00:03.001')).toEqual([[], []])
  expect(due('2026-01-01T09:00:01', '2026-01-01T08:59:59')).toEqual([[], []])
  expect(due('2025-12-31T23:59:59', '2026-01-01T00:00:00.200')).toEqual([['midnight'], []])
  const handled = ['high|2026-01-01|09:00:00']
  expect(due('2026-01-01T08:59:59.900', '2026-01-01T09:00:00.150', handled)).toEqual([['low'], []])
  const off = dueSchedule({ enabled: false, rules }, at('2026-01-01T08:59:59'), at('2026-01-01T09:00:01'))
  expect(off.due).toEqual([])
})

const YEARS = [{ start: '2026-01-01', end: '2030-12-31' }]

test.each<[name: string, rule: Partial<ScheduleRule>, next: string | null]>([
  ['the day after a closure of years', { excludeDates: YEARS }, '2031-01-01'],
  [
    'an open day inside the closure',
    { excludeDates: YEARS, includeDates: [{ start: '2029-05-01', end: '2029-05-02' }] },
    '2029-05-01',
  ],
  [
    'the day behind several closures that overlap',
    { excludeDates: [...YEARS, { start: '2030-06-01', end: '2031-02-01' }] },
    '2031-02-02',
  ],
  ['nothing before its first day', { validFrom: '2029-02-03' }, '2029-02-03'],
  ['nothing behind its last day', { excludeDates: YEARS, validUntil: '2030-12-31' }, null],
  ['a single day to come', { repeat: 'once', date: '2040-02-03' }, '2040-02-03'],
  ['no single day that is over', { repeat: 'once', date: '2026-01-04' }, null],
  ['the first known holiday', { repeat: 'holiday', validFrom: '2026-10-08' }, '2027-01-01'],
  [
    'open days where the national calendar ends',
    {
      repeat: 'workday',
      validFrom: '2028-01-01',
      includeDates: [{ start: '2035-01-02', end: '2035-01-03' }],
    },
    '2035-01-02',
  ],
  [
    'open days alone, without any weekday',
    { repeat: 'weekly', weekdays: [], includeDates: [{ start: '2040-01-02', end: '2040-01-03' }] },
    '2040-01-02',
  ],
  ['never, without any weekday', { repeat: 'weekly', weekdays: [] }, null],
])('next comes %s', (_, rule, next) => {
  const from = at('2026-01-05T12:00')
  expect(day(nextSchedule(testRule(rule), from))).toBe(next)
})

test('the nearest start is the same as found day by day, forward and back', () => {
  let seed = 7
  const random = (limit: number) => {
    seed = (seed * 16807) % 2147483647
    return seed % limit
  }
  const range = () => {
    const start = addDays('2025-12-01', random(500))
    return { start, end: addDays(start, random(90)) }
  }
  const repeats = ['daily', 'weekly', 'workday', 'restday', 'holiday'] as const
  for (let round = 0; round < 60; round += 1) {
    const rule = testRule({
      repeat: repeats[random(5)]!,
      weekdays: [random(7)],
      excludeDates: Array.from({ length: random(4) }, range),
      includeDates: Array.from({ length: random(3) }, range),
      ...(random(3) === 0 && { validFrom: range().start }),
      ...(random(3) === 0 && { validUntil: range().end }),
    })
    const anchor = at(`${addDays('2026-01-01', random(400))}T12:00`)
    for (const direction of [1, -1] as const) {
      const days = Array.from({ length: 900 }, (_, step) => addDays(localDate(anchor), step * direction))
      const expected = days
        .map((date) => occurrence(rule, date))
        .find((start) => start && (start.at - anchor) * direction >= 0)
      expect(adjacentOccurrence(rule, anchor, direction)?.key).toBe(expected?.key)
    }
  }
})
