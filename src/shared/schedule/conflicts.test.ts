/*
 * Checks which scheduled plays are reported as overlapping, and which of the two goes on.
 * `preview` builds rules and their estimates from short tuples, and `pairs` turns each conflict
 * into one line of text. The last test compares the result with a plain enumeration of a week.
 */
import { expect, test } from 'vitest'
import { testRule } from '../testing/schedule'
import { previewScheduleConflicts } from './conflicts'
import { addDays } from './dates'
import { occurrence } from './days'
import type { ScheduleRule } from './records'
import type { ScheduleEstimate } from './targets'

/**
 * Without a zone this is local time, as the rules' times are.
 */
const NOW = new Date('2026-01-05T08:00').getTime()

const lasting = (seconds: number): ScheduleEstimate => ({
  ...{ seconds, cycleSeconds: seconds, playableCount: 1, excludedCount: 0, continuous: false },
})
/**
 * The cycle of 60 seconds still marks the rule as playable, while `continuous` makes its play
 * endless.
 */
const ENDLESS: ScheduleEstimate = { ...lasting(60), seconds: null, continuous: true }

type Planned = readonly [id: string, fields: Partial<ScheduleRule>, estimate: ScheduleEstimate]

function preview(...planned: readonly Planned[]) {
  const rules = planned.map(([id, fields]) => testRule({ id, ...fields }))
  const estimates = new Map(planned.map(([id, , estimate]) => [id, estimate]))
  // The master switch is off throughout: the preview must not depend on it.
  return previewScheduleConflicts({ enabled: false, rules }, estimates, NOW)
}
/**
 * Each line reads first rule, second rule, winner, local time.
 */
const pairs = (...planned: readonly Planned[]) =>
  preview(...planned).conflicts.map(({ firstRuleId, secondRuleId, at, winnerRuleId }) =>
    [firstRuleId, secondRuleId, winnerRuleId, new Date(at).toTimeString().slice(0, 8)].join(' '),
  )

test('plays that touch don’t meet, and the more important or the earlier one wins', () => {
  // This play ends at 10:01:00. A start at that moment only touches it, while one at 10:00:59
  // overlaps by a second. "bell" is named first because pairs follow the identifiers, not the
  // times.
  const doors: Planned = ['doors', { time: '10:00:00' }, lasting(60)]
  expect(pairs(doors, ['bell', { time: '10:01:00' }, lasting(60)])).toEqual([])
  expect(pairs(doors, ['bell', { time: '10:00:59' }, lasting(60)])).toEqual(['bell doors doors 10:00:59'])
  expect(pairs(doors, ['bell', { time: '10:00:59', priority: 6 }, lasting(60)])).toEqual([
    'bell doors bell 10:00:59',
  ])
  expect(pairs(doors, ['off', { time: '10:00:00', enabled: false }, lasting(60)])).toEqual([])
})

test('a loop meets its own next start and everything that starts meanwhile, also a single day years ahead', () => {
  const loop: Planned = ['loop', {}, ENDLESS]
  const gala: Planned = ['gala', { repeat: 'once', date: '2029-05-01', time: '12:00:00' }, lasting(60)]
  expect(pairs(loop, gala)).toEqual(['loop loop loop 09:00:00', 'gala loop loop 12:00:00'])
  // It plays until 12:00:30, past the gala's start. That day lies far outside the seven days, so
  // the daily rule's starts right around it have to be looked up.
  const morning: Planned = ['morning', { time: '11:59:30' }, lasting(60)]
  expect(pairs(morning, gala)).toEqual(['gala morning morning 12:00:00'])
  expect(preview(gala)).toMatchObject({ onceDates: ['2029-05-01'], conflicts: [] })
})

test('rules without music or without days are named, not compared', () => {
  const found = preview(
    ['silent', {}, { ...lasting(0), cycleSeconds: null }],
    ['aimless', { trackId: '' }, lasting(60)],
    ['never', { repeat: 'weekly', weekdays: [] }, lasting(60)],
    ['dateless', { repeat: 'once' }, lasting(60)],
  )
  expect(found).toMatchObject({
    unavailableRuleIds: ['silent', 'aimless'],
    unscheduledRuleIds: ['never', 'dateless'],
    conflicts: [],
  })
})

test('the pairs are those whose plays overlap when all of a week is written down', () => {
  // A fixed seed gives the same rules on each run, so a failure can be repeated.
  let seed = 3
  const random = (limit: number) => {
    seed = (seed * 16807) % 2147483647
    return seed % limit
  }
  const planned = Array.from({ length: 40 }, (_, at): Planned => {
    const time = new Date(0, 0, 1, 0, random(1440)).toTimeString().slice(0, 8)
    const fields = { time, repeat: 'weekly', weekdays: [random(7), random(7)] } as const
    return [`rule-${at + 10}`, fields, lasting(60 * (1 + random(90)))]
  })
  const plays = planned.flatMap(([id, fields, { cycleSeconds }]) =>
    Array.from({ length: 16 }, (_, day) => {
      // The 16 days run from 28 December to 12 January, so they cover the previewed week with a
      // margin before it.
      const start = occurrence(testRule({ id, ...fields }), addDays('2025-12-28', day))
      return start ? { id, from: start.at, to: start.at + cycleSeconds! * 1000 } : []
    }).flat(),
  )
  // A play that began before the preview but still sounds belongs to it.
  const week = plays.filter(({ from, to }) => to > NOW && from < new Date('2026-01-12T08:00').getTime())
  // Comparing identifiers with `<` takes each pair once and leaves out a rule with itself.
  const expected = week.flatMap((a) =>
    week.filter((b) => a.id < b.id && a.from < b.to && b.from < a.to).map((b) => `${a.id} ${b.id}`),
  )
  const found = preview(...planned).conflicts
  // Guards against a comparison of two nearly empty lists.
  expect(found.length).toBeGreaterThan(10)
  // A pair may overlap on two days of the week, but the preview names it once, hence the Set.
  expect(found.map(({ firstRuleId, secondRuleId }) => `${firstRuleId} ${secondRuleId}`).sort()).toEqual(
    [...new Set(expected)].sort(),
  )
})
