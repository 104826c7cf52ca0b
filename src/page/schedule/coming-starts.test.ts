import { expect, test } from 'vitest'
import { category, show, song } from '#shared/testing/cards'
import { testRule } from '#shared/testing/schedule'
import { countdownScheduleRules, nextPlannedStart, scheduleCountdownText } from './coming-starts'

const at = (text: string) => new Date(`2026-03-02T${text}`).getTime()

test('counts down to the last second, and in days before', () => {
  const left = (seconds: number) => scheduleCountdownText(seconds * 1000, 0)
  expect([0.2, 59.2, 86_399.1, 86_400, 90_061, -5].map(left)).toEqual([
    ...['00:00:01', '00:01:00', '1d 00:00:00', '1d 00:00:00', '1d 01:01:01', '00:00:00'],
  ])
})

test('tells the next start that nobody has claimed, also after a clock went back', () => {
  const nine = testRule({ id: 'nine' })
  const rules = [testRule({ id: 'ten', time: '10:00:00' }), nine, testRule({ id: 'more', priority: 9 })]
  const next = (moment: string, claimed = 0) => {
    const start = nextPlannedStart(rules, at(moment), claimed)
    return start && [start.rule.id, start.at]
  }
  const tomorrow = 24 * 3600_000
  expect(next('08:00:00')).toEqual(['more', at('09:00:00')])
  expect(next('08:59:59', at('09:00:00'))).toEqual(['ten', at('10:00:00')])
  expect(next('10:00:00')).toEqual(['more', at('09:00:00') + tomorrow])
  expect(next('08:30:00', at('10:00:00'))).toEqual(['more', at('09:00:00') + tomorrow])
  expect(next('08:30:00')).toEqual(['more', at('09:00:00')])
})

test('only plans count that will sound in the hall', () => {
  const shows = [
    show(
      [
        song('song', { categoryId: 'category' }),
        song('ears', { categoryId: 'category', monitorOutput: true }),
        song('broken', { categoryId: 'category', status: 'error' }),
      ],
      { categories: [category('category'), category('empty')] },
    ),
  ]
  const rules = [
    testRule({ id: 'song' }),
    testRule({ id: 'ears', trackId: 'ears' }),
    testRule({ id: 'broken', trackId: 'broken' }),
    testRule({ id: 'all', mode: 'loop' }),
    testRule({ id: 'none', mode: 'loop', categoryId: 'empty' }),
    testRule({ id: 'off', enabled: false }),
  ]
  const counted = (enabled: boolean, monitorIsOn: boolean) =>
    countdownScheduleRules({ enabled, rules }, shows, (card) => !(card.monitorOutput && monitorIsOn)).map(
      ({ id }) => id,
    )
  expect(counted(true, true)).toEqual(['song', 'all'])
  expect(counted(true, false)).toEqual(['song', 'ears', 'all'])
  expect(counted(false, false)).toEqual([])
})
