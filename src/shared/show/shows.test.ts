/*
 * Checks the repair of a show's sequential play and standby rooms, and the categories a new show
 * begins with. The sequence cases compare only the fields left after the show's basic ones are
 * removed.
 */
import { expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../testing/cards'
import type { Project } from './records'
import { makeCategory, makeInitialProject, normalizeCueProject, normalizeProjectSequence } from './shows'

const cards = [song('a', { categoryId: 'x' }), song('b', { categoryId: 'y' }), note('n', { categoryId: 'x' })]
const sequence = (fields: object) => {
  const project = { ...show(cards), ...fields } as Project
  const { id, name, categories, tracks, ...repaired } = normalizeProjectSequence(frozen(project))
  return repaired
}

// In the subset with repeats, "b" belongs to another view, "n" is a text card and the second "a"
// is a repeat, which leaves "a". A further view whose subset comes out empty doesn't use up its
// place, so the second entry for "y" counts. With two categories at most three entries are
// allowed, so four are dropped whole.
it.each([
  ['an empty view', { sequentialCategoryId: '' }, { sequentialCategoryId: null }],
  [
    'a removed view',
    { sequential: true, sequentialCategoryId: 'z' },
    { sequential: true, sequentialCategoryId: null },
  ],
  [
    'a subset of a removed view',
    { sequential: true, sequentialCategoryId: 'z', sequentialTrackIds: ['a'] },
    { sequential: false, sequentialCategoryId: null },
  ],
  [
    'a subset with repeats, text cards and cards of another view',
    { sequential: true, sequentialCategoryId: 'x', sequentialTrackIds: ['b', 'a', 'n', 'a'] },
    { sequential: true, sequentialCategoryId: 'x', sequentialTrackIds: ['a'] },
  ],
  [
    'further views: the primary one, a second entry, and subsets that leave nothing',
    {
      sequentialCategoryId: 'x',
      sequentialScopes: [
        { categoryId: 'y', trackIds: ['a'] },
        { categoryId: 'y', trackIds: ['b', 'b'] },
        { categoryId: 'x' },
      ],
    },
    { sequentialCategoryId: 'x', sequentialScopes: [{ categoryId: 'y', trackIds: ['b'] }] },
  ],
  [
    'too long a list of further views',
    { sequentialScopes: Array(4).fill({ categoryId: 'y' }) },
    { sequentialScopes: [] },
  ],
])('repairs %s', (_, fields, result) => {
  // The strict comparison tells an absent field from an undefined one.
  expect(sequence(fields)).toStrictEqual(result)
})

it('repairs a show and leaves sound music cards the very records', () => {
  const rooms = [category('r', { isStandby: true })]
  const project = frozen(
    show([song('a'), song('b', { jumpToStandby: true }), note('n')], { categories: rooms }),
  )
  const { tracks } = normalizeCueProject(project)
  expect(tracks[0]).toBe(project.tracks[0])
  // Only "b" jumps to standby, and it receives the one room there is.
  expect(tracks.map(({ standbyCategoryId }) => standbyCategoryId)).toEqual([undefined, 'r', undefined])
})

it('begins with four coloured categories', () => {
  const { categories, tracks } = makeInitialProject()
  expect(categories.map(({ color }) => color)).toEqual(['#11a99a', '#ef8b48', '#42aebe', '#f26f55'])
  expect(tracks).toEqual([])
  // An index past the end of the palette wraps round, here to the second colour.
  expect(makeCategory('x', 7).color).toBe('#ef8b48')
})
