/*
 * Checks how dragging arranges cards, categories and shows, through the player's own operations
 * and the list of cards that the view then shows. Each test opens a fresh player on the same two
 * shows, so the steps inside one test build on each other but tests don't.
 */
import { expect, it } from 'vitest'
import type { Category } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const second: Category = { id: 'second', name: 'Second', color: '#11a99a' }
/**
 * The gaps are deliberate: 0, 4 and 9 in the first category, 0 and 2 in the second, so that a kept
 * cell can be told from a closed gap.
 */
const SHOW = testShow(
  [
    { name: 'a' },
    { name: 'b', slot: 4 },
    { name: 'c', slot: 9 },
    { name: 'x', categoryId: 'second', slot: 0 },
    { name: 'y', categoryId: 'second', slot: 2 },
  ],
  { categories: [...testShow([]).categories, second] },
)
/**
 * Without categories, so that a drop into this show has none to go to.
 */
const OTHER = { ...testShow([]), id: 'other', name: 'Other', categories: [] }

const open = async (view: string | null = 'category') => {
  const player = await go({ library: testLibrary([SHOW, OTHER]) })
  player.ops.chooseCategory(view)
  return player
}
/**
 * Cell and title in the order of the view, such as '4 b'.
 */
const cells = (player: TestPlayer) => player.derived.visible().map((track) => `${track.slot} ${track.title}`)

it('moves cards by dragging: the cells stay, or make room', async () => {
  const player = await open()
  player.ops.reorderOrCopyTracks(['c'], 'a', 'before', false)
  expect(cells(player)).toEqual(['0 c', '4 a', '9 b'])
  // Two cards move as a block behind b: the order becomes b, c, a, while the cells 0, 4 and 9 stay
  // where they were.
  player.ops.reorderOrCopyTracks(['c', 'a'], 'b', 'after', false)
  expect(cells(player)).toEqual(['0 b', '4 c', '9 a'])
  // Cell 2 is free, so only c changes its cell.
  player.ops.moveTrackToEmptySlot(['c'], 2, false)
  expect(cells(player)).toEqual(['0 b', '2 c', '9 a'])
  // A cell this far out is refused for the group, and both cards stay.
  player.ops.moveTrackToEmptySlot(['b', 'c'], 20000, false)
  expect(cells(player)).toEqual(['0 b', '2 c', '9 a'])
  player.ops.compactTrackSlots()
  expect(cells(player)).toEqual(['0 b', '1 c', '2 a'])
})

it('arranges the all-music view without touching the categories', async () => {
  const player = await open(null)
  // From a, b, c, x, y this makes y, a, b, c, x; b then goes to cell 10, behind all the others.
  player.ops.reorderOrCopyTracks(['y'], 'a', 'before', false)
  player.ops.moveTrackToEmptySlot(['b'], 10, false)
  const order = () => player.derived.visible().map((track) => track.title)
  expect(order()).toEqual(['y', 'a', 'c', 'x', 'b'])
  player.ops.compactTrackSlots()
  expect(order()).toEqual(['y', 'a', 'c', 'x', 'b'])
  // Back in the category the cells are still 0, 4 and 9, as nothing done in the all-music view
  // reaches them.
  player.ops.chooseCategory('category')
  expect(cells(player)).toEqual(['0 a', '4 b', '9 c'])
})

it('moves cards to another category of the sidebar, and copies them to another show', async () => {
  const player = await open()
  player.select('a')
  // y is in the second category already but is dragged along: only x keeps its cell, and c, y, a
  // fill 1, 2, 3 in the order given.
  player.ops.dropTracksToSidebar('show', ['c', 'y', 'a'], 'show', 'second', false)
  expect(player.store.get().selection.ids).toEqual([])
  expect(player.store.get().infoNotice).toBe('已移动 3 首音乐到“Second”')
  player.ops.chooseCategory('second')
  expect(cells(player)).toEqual(['0 x', '1 c', '2 y', '3 a'])

  player.ops.dropTracksToSidebar('show', ['x', 'c'], 'other', null, true)
  const { categories, tracks } = player.store.get().projects[1]!
  expect(categories.map((category) => category.name)).toEqual(['未分类'])
  expect(tracks.map((track) => `${track.slot} ${track.title}`)).toEqual(['0 x', '1 c'])
})

it.each<[string, (player: TestPlayer) => unknown]>([
  ['locked', (player) => player.ops.toggleShowLock()],
  ['searched', (player) => player.ops.setSearch('a')],
  ['sorted', (player) => player.ops.setTrackSortMode('name-desc')],
])('leaves the cells of a %s show alone', async (_, prepare) => {
  const player = await open()
  await prepare(player)
  const before = player.store.get().projects
  for (const copy of [true, false]) {
    player.ops.reorderOrCopyTracks(['a'], 'c', 'after', copy)
    player.ops.moveTrackToEmptySlot(['a'], 7, copy)
  }
  // Compares the list itself, not its content: even an equal copy would count as a change.
  expect(player.store.get().projects).toBe(before)
})

it('drags shows and categories to a new order, unless the show is locked', async () => {
  const player = await open()
  const order = () => {
    const { projects } = player.store.get()
    // The show is looked up by its id, because its index changes once the shows are reordered.
    return [projects, projects.find(({ id }) => id === 'show')!.categories].map((list) =>
      list.map(({ id }) => id).join(),
    )
  }
  player.ops.reorderProjects('other', 'show', 'before')
  player.ops.reorderCategories('category', 'second', 'after')
  expect(order()).toEqual(['other,show', 'second,category'])
  await player.ops.toggleShowLock()
  player.ops.reorderProjects('other', 'show', 'after')
  player.ops.reorderCategories('category', 'second', 'before')
  expect(order()).toEqual(['other,show', 'second,category'])
})
