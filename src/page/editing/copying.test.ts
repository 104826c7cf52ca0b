/*
 * Copies, pastes, duplicates and drags cards in a complete test player with two shows, through
 * keys as well as direct calls. The tests then read the shows back from the store and compare
 * slots, links, names and notices. Each test opens a player of its own, so clipboard and selection
 * start afresh.
 */
import { expect, it } from 'vitest'
import type { Category, Project } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const room: Category = { id: 'room', name: 'Room', color: '#11a99a', isStandby: true }

/** A: links to B and C and goes on to the room. */
const SHOW = testShow(
  [
    {
      name: 'a',
      waveformMarkers: [1, 2],
      waveformMarkerLinks: [
        { time: 1, targetId: 'b' },
        { time: 2, targetId: 'c' },
      ],
      jumpToStandby: true,
      standbyCategoryId: 'room',
      quickPlayKey: 'KeyQ',
      hasPlayed: true,
      fadeOut: 3,
    },
    { name: 'b' },
    { name: 'c', slot: 5 },
  ],
  { categories: [...testShow([]).categories, room] },
)
/**
 * Stored as z, y, so that sorting by name changes what is seen. It has no room category for a
 * copied card to go on to.
 */
const OTHER = { ...testShow([{ name: 'z' }, { name: 'y' }]), id: 'other', name: 'Other' }

const open = () => go({ library: testLibrary([SHOW, OTHER]) })
const shows = (player: TestPlayer) => player.store.get().projects
/**
 * The cards of the fixtures have their names as ids, so this prefix tells the copies apart.
 */
const added = (project: Project | undefined) =>
  project!.tracks.filter((track) => track.id.startsWith('track-'))
const notice = (player: TestPlayer) => player.store.get().infoNotice

/**
 * The change of show is started without awaiting it; the half second gives it time to finish.
 */
async function openShow(player: TestPlayer, id: string) {
  void player.ops.chooseProject(id)
  await player.advance(0.5)
}

it('pastes complete cards, again and again, into the show they came from and into others', async () => {
  const player = await open()
  player.select('a', 'b')
  await player.press('Mod+KeyC')
  // Gone cards can still be pasted.
  player.ops.setTracks((tracks) => tracks.filter((track) => track.id !== 'b'))
  player.ops.chooseCategory('category')
  await player.press('Mod+KeyV')
  const [copyOfA, copyOfB] = added(shows(player)[0])
  expect(copyOfA).toMatchObject({ title: 'a', fadeOut: 3, src: player.card('a').src, slot: 6 })
  // The copies land after "c" in slot 5, not in the gap before it. Import times one apart keep
  // their order.
  expect(copyOfB).toMatchObject({ title: 'b', slot: 7, importedAt: copyOfA!.importedAt! + 1 })
  expect(copyOfA).toMatchObject({ jumpToStandby: true, standbyCategoryId: 'room' })
  expect(copyOfA).not.toHaveProperty('quickPlayKey')
  expect(copyOfA).not.toHaveProperty('hasPlayed')
  // "b" was copied along, so the link now leads to its copy. "c" wasn't, so that link still leads
  // to the original.
  expect(copyOfA!.waveformMarkerLinks?.map((link) => link.targetId)).toEqual([copyOfB!.id, 'c'])

  await openShow(player, 'other')
  await player.press('Mod+KeyV')
  const [far, farB] = added(shows(player)[1])
  // The other show has no "c", so the link to it is dropped instead of pointing nowhere.
  expect(far!.waveformMarkerLinks?.map((link) => link.targetId)).toEqual([farB!.id])
  expect(far).toMatchObject({ jumpToStandby: false })
  expect(notice(player)).toBe('已复制 2 首音乐，音频素材不会重复占用空间')
})

it('puts copies beside what they were made from, and fixes a sorted show as it looks', async () => {
  const player = await open()
  player.ops.chooseCategory('category')
  player.ops.selectManyTracks(['a', 'c'])
  await player.press('Mod+KeyD')
  const names = () => player.derived.visible().map((track) => `${track.slot} ${track.title}`)
  // The copy of "a" takes slot 1 and pushes "b" to 2. The gap before "c" absorbs the shift, so "c"
  // stays at 5.
  expect(names()).toEqual(['0 a', '1 a', '2 b', '5 c', '6 c'])
  expect(player.store.get().selection.ids).toEqual(['a', 'c'])

  await openShow(player, 'other')
  player.ops.setTrackSortMode('name-asc')
  player.select('y')
  player.ops.copySelectedTracks()
  player.ops.pasteCopiedTracks()
  // The stored order is z, y. The copy can only stand beside "y" if the sorted view becomes the
  // manual order.
  expect(player.derived.visible().map((track) => track.title)).toEqual(['y', 'y', 'z'])
  expect(notice(player)).toBe('已按当前位置添加，排列已切换为手动')
})

it('copies a whole category with its layout, under a name of its own', async () => {
  const player = await open()
  // No card is selected after this, so the copy key takes the whole category.
  player.ops.chooseCategory('category')
  await player.press('Mod+KeyC')
  await player.press('Mod+KeyV')
  await player.press('Mod+KeyV')
  const { projects, activeCategoryId } = player.store.get()
  const names = projects[0]!.categories.map((category) => category.name)
  // The first paste opens "Show (2)", but the second still comes from the clipboard and counts on
  // from "Show".
  expect(names).toEqual(['Show', 'Room', 'Show (2)', 'Show (3)'])
  expect(activeCategoryId).toBe(projects[0]!.categories[3]!.id)
  expect(player.derived.visible().map((track) => track.slot)).toEqual([0, 1, 5])
})

// The free cells are counted from the start of the category. Dropped on cell 4, "a" takes it, and
// "c" goes back to cell 2, the first free one after 0 and 1.
it.each([
  ['onto a card: the free cells of its category', 'b', undefined, ['0 a', '1 b', '2 a', '3 c', '5 c']],
  ['onto a cell: that one, then the free ones', undefined, 4, ['0 a', '1 b', '2 c', '4 a', '5 c']],
])('drags copies %s', async (_, target, cell, expected) => {
  const player = await open()
  player.ops.chooseCategory('category')
  if (target) player.ops.reorderOrCopyTracks(['a', 'c'], target, 'after', true)
  else player.ops.moveTrackToEmptySlot(['a', 'c'], cell!, true)
  expect(player.derived.visible().map((track) => `${track.slot} ${track.title}`)).toEqual(expected)
})

it('drags copies to neighbouring cells of the all-music view', async () => {
  const player = await open()
  player.ops.moveTrackToEmptySlot(['a', 'b', 'c'], 7, true)
  // This view places cards by `allSlot`, apart from their `slot` within a category.
  expect(player.derived.visible().map((track) => `${track.allSlot} ${track.title}`)).toEqual([
    ...['0 a', '1 b', '2 c'],
    ...['7 a', '8 b', '9 c'],
  ])
})

it('copies nothing under the show lock or during an import, but pastes while one runs', async () => {
  const player = await open()
  player.select('a')
  player.store.set({ importBusy: true })
  player.ops.copySelectedTracks()
  expect(notice(player)).toBe('请等待导入完成后再复制')
  player.store.set({ importBusy: false })
  player.ops.copySelectedTracks()
  // The clipboard was filled while the flag was down, so this tests the paste alone.
  player.store.set({ importBusy: true })
  player.ops.pasteCopiedTracks()
  expect(added(shows(player)[0])).toHaveLength(1)
  await player.ops.toggleShowLock()
  const before = shows(player)
  player.ops.pasteCopiedTracks()
  player.ops.duplicateSelectedTracks()
  player.ops.moveTrackToEmptySlot(['a'], 9, true)
  player.ops.dropTracksToSidebar('show', ['a'], 'other', null, true)
  // The same array, not just an equal one: none of the four calls wrote to the shows. The
  // clipboard still holds "a", so the paste doesn't fail for want of content.
  expect(shows(player)).toBe(before)
})
