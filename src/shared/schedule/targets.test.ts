import { expect, test } from 'vitest'
import { category, note, show, song } from '../testing/cards'
import { testRule } from '../testing/schedule'
import {
  advanceScheduleSnapshot,
  createScheduleSnapshot,
  estimateSchedule,
  reconcileScheduleTargets,
  scheduleTrackSeconds,
} from './targets'

const ROOM = { categoryId: 'category' }
const SHOWS = [
  show([
    song('song', { ...ROOM, slot: 2, cueIn: 10, cueOut: 40, playbackRate: 2 }),
    song('broken', { ...ROOM, slot: 0, status: 'error' }),
    song('opener', { ...ROOM, slot: 1 }),
    note('words', ROOM),
    song('elsewhere', { categoryId: 'other' }),
  ]),
]

test('a run takes the playable music of its category in order, and goes through it once or for ever', () => {
  const sequence = createScheduleSnapshot(testRule({ mode: 'sequence' }), SHOWS)!
  expect(sequence.trackIds).toEqual(['opener', 'song'])
  const all = () => true
  expect(advanceScheduleSnapshot(sequence, 'opener', all)).toBe('song')
  expect(advanceScheduleSnapshot(sequence, 'song', all)).toBeNull()
  const loop = { ...sequence, mode: 'loop' } as const
  expect(advanceScheduleSnapshot(loop, 'song', all)).toBe('opener')
  expect(advanceScheduleSnapshot(loop, 'song', (id) => id === 'song')).toBe('song')
  expect(advanceScheduleSnapshot(loop, 'song', () => false)).toBeNull()
  expect(advanceScheduleSnapshot(loop, 'elsewhere', all)).toBeNull()
  expect(createScheduleSnapshot(testRule({ trackId: 'broken' }), SHOWS)).toBeNull()
})

test('an estimate counts what is heard: between IN and OUT, at the card’s speed', () => {
  const [{ tracks }] = SHOWS as [(typeof SHOWS)[0]]
  expect(tracks.map(scheduleTrackSeconds)).toEqual([15, null, 60, null, 60])
  expect(estimateSchedule(testRule({ mode: 'sequence' }), SHOWS)).toEqual({
    ...{ seconds: 75, cycleSeconds: 75, playableCount: 2, excludedCount: 1, continuous: false },
  })
  expect(estimateSchedule(testRule({ mode: 'loop' }), SHOWS)).toMatchObject({
    seconds: null,
    continuous: true,
  })
  expect(estimateSchedule(testRule({ trackId: 'elsewhere' }), SHOWS)).toMatchObject({ cycleSeconds: null })
})

test('targets that are gone are cleared, and none is chosen in their place', () => {
  const reconcile = (fields: Parameters<typeof testRule>[0]) => {
    const settings = { enabled: true, rules: [testRule(fields)] }
    const next = reconcileScheduleTargets(settings, SHOWS)
    expect(reconcileScheduleTargets(next, SHOWS)).toBe(next)
    const [{ projectId, categoryId, trackId }] = next.rules as [(typeof next.rules)[0]]
    return next === settings ? 'the same' : [projectId, categoryId, trackId]
  }
  expect(reconcile({})).toBe('the same')
  expect(reconcile({ categoryId: '' })).toEqual(['show', 'category', 'song'])
  expect(reconcile({ trackId: 'elsewhere' })).toEqual(['show', 'category', ''])
  expect(reconcile({ mode: 'loop', categoryId: 'gone' })).toEqual(['show', '', ''])
  expect(reconcile({ projectId: 'gone' })).toEqual(['', '', ''])
  const renamed = [{ ...SHOWS[0]!, categories: [category('category'), category('other')] }]
  expect(reconcileScheduleTargets({ enabled: true, rules: [testRule()] }, renamed).rules[0]).toMatchObject(
    ROOM,
  )
})
