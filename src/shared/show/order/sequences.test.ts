import { expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../../testing/cards'
import type { Project } from '../records'
import {
  playbackSequenceCategory,
  removeCategoryKeepingMusic,
  sequenceContains,
  sequenceSelection,
  sequentialAudioQueue,
  setCategorySequence,
} from './sequences'

const tracks = [
  song('a', { categoryId: 'x', slot: 2 }),
  song('b', { categoryId: 'x', slot: 0 }),
  song('c', { categoryId: 'y', slot: 0 }),
  note('n', { categoryId: 'x', slot: 1 }),
]
const project = (fields: Partial<Project> = {}) => frozen(show(tracks, fields))
const sequence = ({ sequential, sequentialCategoryId, sequentialTrackIds, sequentialScopes }: Project) => ({
  sequential,
  sequentialCategoryId,
  sequentialTrackIds,
  sequentialScopes,
})

it('keeps the view before it playing on when another one is switched on', () => {
  const first = setCategorySequence(project(), 'x', true, ['a'])
  expect(sequence(first)).toEqual({ sequential: true, sequentialCategoryId: 'x', sequentialTrackIds: ['a'] })
  const both = setCategorySequence(frozen(first), null, true)
  expect(sequence(both)).toEqual({
    sequential: true,
    sequentialCategoryId: null,
    sequentialScopes: [{ categoryId: 'x', trackIds: ['a'] }],
  })
  const one = setCategorySequence(frozen(both), 'x', false)
  expect(sequence(one)).toEqual({
    sequential: false,
    sequentialCategoryId: 'x',
    sequentialScopes: [{ categoryId: null }],
  })
  expect([sequenceContains(one, 'a', 'x'), sequenceContains(one, 'c', null)]).toEqual([false, true])
})

it('plays a subset in the order of the view', () => {
  const ordered = project({ sequential: true, sequentialCategoryId: 'x', sequentialTrackIds: ['a', 'b'] })
  expect(sequentialAudioQueue(ordered).map(({ id }) => id)).toEqual(['b', 'a'])
  expect(sequenceContains(ordered, 'c')).toBe(false)
  expect(sequenceSelection(ordered, 'x', ['a', 'n', 'b'])).toEqual(['b', 'a'])
  expect(sequenceSelection(ordered, 'x', ['a', 'n', 'c'])).toBeUndefined()
})

it('counts a start in the all-music view to the card’s own category when only that plays in sequence', () => {
  const own = project({ sequential: true, sequentialCategoryId: 'x' })
  expect(playbackSequenceCategory(own, null, tracks[0]!)).toBe('x')
  expect(playbackSequenceCategory(own, null, tracks[2]!)).toBeNull()
  expect(playbackSequenceCategory(own, null, tracks[0]!, null)).toBeNull()
  expect(playbackSequenceCategory(setCategorySequence(own, null, true), null, tracks[0]!)).toBeNull()
})

it('deletes a category, keeps its music and hands the sequence on to all music', () => {
  const jumping = song('j', { categoryId: 'y', jumpToStandby: true, standbyCategoryId: 'x' })
  const given = frozen(
    show([...tracks, jumping], {
      sequential: false,
      sequentialCategoryId: 'x',
      sequentialScopes: [{ categoryId: 'y' }, { categoryId: null, trackIds: ['a', 'c'] }],
      categories: [category('x', { isStandby: true }), category('y')],
    }),
  )
  const left = removeCategoryKeepingMusic(given, 'x')
  expect(sequence(left)).toEqual({
    sequential: true,
    sequentialCategoryId: null,
    sequentialTrackIds: ['a', 'c'],
    sequentialScopes: [{ categoryId: 'y' }],
  })
  expect(left.categories.map(({ id }) => id)).toEqual(['y'])
  expect(left.tracks[0]).toMatchObject({ id: 'a', categoryId: '' })
  expect(left.tracks[0]).not.toHaveProperty('slot')
  expect(left.tracks[2]).toBe(given.tracks[2])
  expect(left.tracks[4]).toStrictEqual(song('j', { categoryId: 'y', jumpToStandby: false }))
})
