import { expect, test } from 'vitest'
import { normalizeSchedule } from './document'

const rule = {
  ...{
    id: 'a',
    title: 'Doors',
    enabled: true,
    time: '19:30:00',
    repeat: 'weekly',
    weekdays: [5, 6],
    date: '',
  },
  ...{ projectId: 'show', trackId: 'song', mode: 'single', priority: 5, categoryId: 'one', conflict: 'skip' },
}
const normalised = (patch: object) =>
  normalizeSchedule({ enabled: true, rules: [{ ...rule, ...patch }] }).rules[0]

test('a rule out of nothing runs at nine, and only when it is switched on', () => {
  expect(normalizeSchedule({ rules: [{ id: 'x' }] })).toEqual({
    enabled: false,
    rules: [
      {
        ...{ id: 'x', title: '定时播放', enabled: false, time: '09:00:00', repeat: 'daily', date: '' },
        ...{ weekdays: [1, 2, 3, 4, 5], projectId: '', trackId: '', mode: 'single', priority: 5 },
        ...{ categoryId: '', conflict: 'skip' },
      },
    ],
  })
  expect(normalizeSchedule(null)).toEqual({ enabled: false, rules: [] })
})

test.each<[given: object, kept: object]>([
  [{}, {}],
  [{ time: '24:00:00' }, { time: '09:00:00', enabled: false }],
  [{ mode: 'loop' }, { mode: 'loop', trackId: '' }],
  [{ priority: 7.5 }, { priority: 8 }],
  [{ weekdays: [6, 0, 6, 7, '1'] }, { weekdays: [6, 0] }],
  [{ date: '2026-02-30' }, {}],
  [{ date: '0050-02-28' }, { date: '0050-02-28' }],
  [{ validFrom: '2026-01-01', validUntil: '' }, { validFrom: '2026-01-01' }],
  // What says when not to run must be certain.
  [{ validUntil: '2026-13-01' }, { enabled: false }],
  [{ excludeDates: null }, { enabled: false }],
  [{ excludeDates: [{ start: '2026-01-02', end: '2026-01-01' }] }, { enabled: false }],
  [{ includeDates: [{ start: '2026-01-02', end: '2026-01-01' }] }, {}],
  [
    { excludeDates: Array(2).fill({ start: '2026-01-01', end: '2026-01-02', note: 1 }) },
    { excludeDates: [{ start: '2026-01-01', end: '2026-01-02' }] },
  ],
])('%j becomes %j', (given, kept) => {
  const once = normalised(given)
  expect(once).toEqual({ ...rule, ...kept })
  expect(normalised(once!)).toEqual(once)
})

test('of rules with one identifier the first stays, and only the first 128 are looked at', () => {
  const rules = ['a b', 'x', 'x', ...Array.from({ length: 130 }, (_, at) => `${at}`)].map((id) => ({ id }))
  expect(normalizeSchedule({ rules }).rules.map(({ id }) => id)).toHaveLength(126)
})
