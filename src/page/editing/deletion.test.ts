/*
 * These tests delete cards and categories through a complete test player on a test desktop, and
 * check what stays in the library, what still sounds and which files are kept. `open` builds a new
 * player for each test. A test then raises the question by key or by operation, confirms it with
 * `submitDialog`, and reads the store and the calls the desktop received. Two of them hold back
 * the answer to the save, so that the time between the confirmation and the finished write can be
 * looked at.
 */
import { expect, it } from 'vitest'
import type { Category } from '#shared/show/records'
import { createTestDesktop } from '../testing/desktop'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const room: Category = { id: 'room', name: 'Room', color: '#11a99a' }
/**
 * An id is one letter written 64 times, so its first character is enough to tell which file is
 * meant.
 */
const media = (name: string) => name.repeat(64)
/**
 * `more` is spread last and so wins over the defaults: card `d` gets the media of `a` in this way.
 */
const stored = (name: string, more = {}) => ({
  name,
  mediaId: media(name),
  src: undefined,
  solo: false,
  ...more,
})

/**
 * Each card is tied to something a deletion has to mind: `a` has a marker link to `b`, `c` is the
 * only member of a sequential scope, and `d` uses the same file as `a`.
 */
const show = testShow(
  [
    stored('a', { waveformMarkers: [5], waveformMarkerLinks: [{ time: 5, targetId: 'b' }] }),
    stored('b'),
    stored('c', { categoryId: 'room' }),
    stored('d', { categoryId: 'room', mediaId: media('a') }),
  ],
  {
    categories: [...testShow([]).categories, room],
    sequentialScopes: [{ categoryId: 'room', trackIds: ['c'] }],
  },
)

async function open() {
  const desktop = createTestDesktop(testLibrary([show]))
  const player = await go({ desktop: desktop.bridge })
  // Reads the latest garbage collection request as sorted first letters, so files `c` and `a` give
  // `ac`. It is undefined as long as no collection has been asked for.
  const kept = () =>
    (desktop.asked.findLast(([name]) => name === 'audio:garbage-collect')?.[1] as string[])
      ?.map((id) => id[0])
      .sort()
      .join('')
  return { desktop, player, kept }
}

const ids = (player: TestPlayer) => player.library.activeProject()!.tracks.map(({ id }) => id)
/** The letters of the files that sound. */
const sounding = (player: TestPlayer) =>
  Object.keys(player.heard())
    .map((src) => src.at(-1))
    .join('')
const dialog = (player: TestPlayer) => player.editing.dialog.get()

it('cards go from every place that names them, and the others play on', async () => {
  const { desktop, player, kept } = await open()
  await player.open('a')
  await player.open('b')
  player.select('b', 'c')
  // The key only raises the question. The cards are still there until `submitDialog`.
  await player.press('Delete')
  expect(dialog(player)?.request).toMatchObject({ targetIds: ['b', 'c'], targetName: 'b' })
  await player.ops.submitDialog()
  await player.advance(0.1)
  expect(dialog(player)).toBeNull()
  expect(sounding(player)).toBe('a')
  expect(ids(player)).toEqual(['a', 'd'])
  expect(player.store.get()).toMatchObject({
    playingId: 'a',
    selection: { primaryId: null, ids: [] },
    infoNotice: '已删除所选 2 首音乐',
  })
  const [left] = player.store.get().projects
  // The scope named `c` alone, so it goes as a whole and does not stay behind with an empty list.
  expect(left).toMatchObject({ sequentialScopes: [] })
  expect(player.card('a')).not.toHaveProperty('waveformMarkerLinks')
  expect(desktop.saved?.projects[0]?.tracks.map(({ id }) => id)).toEqual(['a', 'd'])
  // `a` and `d` share one file, so the four cards had three files, and a single one is left after
  // `b` and `c` have gone.
  expect(kept()).toBe('a')
})

it('nothing is let go before the library without the cards is on the disk, and nothing when it can’t be', async () => {
  const { desktop, player, kept } = await open()
  await player.open('b')
  let answer = (_ok: boolean) => {}
  desktop.answer({
    'ombrixDesktop.saveState': (library) =>
      new Promise((resolve, reject) => {
        // Each save puts its own function here, so `answer` settles the latest write. Only an
        // accepted library is added to `writes`; a refused one leaves no trace there.
        answer = (ok) => {
          if (!ok) return reject(new Error('disk full'))
          desktop.writes.push(library)
          resolve({ ok: true, updatedAt: '' })
        }
      }),
  })
  // Hands back the pending promise, so a test can look at the player before the write is answered.
  const remove = () => {
    player.ops.requestDeleteTracks(['b'])
    return player.ops.submitDialog()
  }

  const refused = remove()
  await player.advance(0.1)
  // The write is still open here: the card must sound on, and the dialog must be busy, because
  // nothing may be let go yet.
  expect([sounding(player), dialog(player)?.busy]).toEqual(['b', true])
  answer(false)
  await refused
  expect(sounding(player)).toBe('b')
  // Collecting comes after a successful save only, so a refused one must not have asked for it at
  // all.
  expect(kept()).toBeUndefined()
  expect(player.store.get().errorNotice).toMatch('已取消删除以保护音乐素材')
  // All four cards are still there, and the dialog is open but no longer busy, so the same
  // deletion can be tried again.
  expect([ids(player).length, dialog(player)?.busy]).toEqual([4, false])

  // What is edited meanwhile stays edited, and waits to be written until the cards have gone.
  const removed = remove()
  desktop.writes.length = 0
  // This edit falls between the start of the deleting write and its answer. It must neither be
  // lost when the shorter library is shown nor get into the write that is under way.
  player.ops.patchTrack('a', { title: 'renamed' })
  await player.advance(2)
  answer(true)
  await removed
  // Gives the waiting edit time to be written; the next answer then settles that second write.
  await player.advance(2)
  answer(true)
  expect(player.card('a').title).toBe('renamed')
  // The first write still has the old title and is already without `b`. The second adds the new
  // title and must not bring `b` back.
  expect(desktop.writes.map((library) => library.projects[0]!.tracks.map(({ title }) => title))).toEqual([
    ['a', 'c', 'd'],
    ['renamed', 'c', 'd'],
  ])
})

it('copied cards keep their music, whatever is deleted', async () => {
  const { player, kept } = await open()
  player.select('c')
  player.ops.copySelectedTracks()
  player.ops.requestDeleteTracks(['b', 'c'])
  await player.ops.submitDialog()
  await player.advance(0)
  // `a` is kept for the cards `a` and `d`, `c` for the copy on the clipboard although its card has
  // gone, and nothing holds `b` any more.
  expect(kept()).toBe('ac')
})

it('a category with its cards is deleted only in silence, and none of them starts meanwhile', async () => {
  const { desktop, player } = await open()
  // The category is open when it is deleted, so the test can see `activeCategoryId` fall back to
  // null at the end.
  player.ops.chooseCategory('room')
  const remove = () => {
    player.ops.openCategoryDialog('delete', room)
    // Without this choice the category would go alone and its cards would stay.
    player.ops.changeDialog({ deleteCategoryTracks: true })
    return player.ops.submitDialog()
  }
  await player.open('c')
  await remove()
  // Card `c` is in use, so the deletion is refused before anything is saved, and the dialog stays
  // open with the reason.
  expect(dialog(player)?.error).toMatch('分类内有音乐正在播放或准备播放')
  player.ops.closeDialog()
  await player.press('Escape')
  await player.advance(1)

  // The save is held open, which keeps the cards `c` and `d` in the set of leaving cards until
  // `saved` is called.
  let saved = () => {}
  desktop.answer({
    'ombrixDesktop.saveState': () =>
      new Promise((resolve) => {
        saved = () => resolve({ ok: true, updatedAt: '' })
      }),
  })
  const removed = remove()
  // Both ways of starting are tried: `c` alone, and `d` in a group with `b`. The leaving cards are
  // held back, while `b` is not in the category and has to sound.
  void player.ops.playCue(player.card('c'))
  void player.ops.playTrackGroup({ tracks: [player.card('d'), player.card('b')] })
  await player.advance(1)
  expect(sounding(player)).toBe('b')
  // Closing the window is refused for the same span, as the write has not been answered yet.
  expect(await desktop.close()).toMatchObject({ message: expect.stringMatching('正在删除分类') })
  saved()
  await removed
  expect(ids(player)).toEqual(['a', 'b'])
  expect(player.store.get()).toMatchObject({
    activeCategoryId: null,
    infoNotice: '已删除分类及其中的 2 张卡片',
  })
})

it('only cards whose file is still broken are cleared away', async () => {
  const { player } = await open()
  player.ops.patchTrack('b', { status: 'error' })
  player.ops.patchTrack('c', { status: 'error' })
  player.ops.requestDeleteAbnormalTracks()
  expect(dialog(player)?.request).toMatchObject({ targetIds: ['b', 'c'], targetName: 'Show' })
  // `c` recovers between the question and the confirmation. The cards are tested again on
  // submitting, so only `b` goes although both were named.
  player.ops.patchTrack('c', { status: 'ready' })
  await player.ops.submitDialog()
  expect(ids(player)).toEqual(['a', 'c', 'd'])
  player.ops.patchTrack('c', { status: 'error' })
  player.ops.requestDeleteAbnormalTracks()
  player.ops.patchTrack('c', { status: 'ready' })
  await player.ops.submitDialog()
  // With no broken card left the answer is null, not an error: the dialog closes, and a notice
  // says why nothing was deleted.
  expect([dialog(player), player.store.get().infoNotice]).toEqual([null, '异常素材已恢复或被移除，无需删除'])
})
