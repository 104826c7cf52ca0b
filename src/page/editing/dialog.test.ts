/*
 * These tests take shows and categories through the edit dialog: making, renaming and deleting
 * them, and being refused. Each opens a library of two shows, raises a request through the
 * operations, fills it with `changeDialog` and submits it. The outcome is read from the dialog,
 * which is gone after success and keeps its error after a refusal, and from the library and the
 * store.
 */
import { expect, it } from 'vitest'
import type { Category } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const room: Category = { id: 'room', name: 'Room', color: '#11a99a', isStandby: true }
/**
 * `a` lies in the standby room and `b` jumps to it, so deleting the room touches both cards in
 * different ways.
 */
const show = testShow(
  [
    { name: 'a', categoryId: 'room' },
    { name: 'b', jumpToStandby: true, standbyCategoryId: 'room' },
  ],
  { categories: [...testShow([]).categories, room] },
)
/**
 * It gets an id and a name of its own, so that both shows can stand in one library.
 */
const other = { ...testShow([{ name: 'z' }]), id: 'other', name: 'Other' }

/**
 * Starts with the room open, so a test can tell whether the open category was reset.
 */
const open = () => go({ library: testLibrary([show, other], { activeCategoryId: 'room' }) })
const dialog = (player: TestPlayer) => player.editing.dialog.get()

/** Names what the open dialog asks for, and answers what it says against it. */
async function name(player: TestPlayer, value: string): Promise<string | undefined> {
  player.ops.changeDialog({ value })
  await player.ops.submitDialog()
  // Undefined means that the dialog has closed, which is how success shows. A refusal leaves it
  // open with its text.
  return dialog(player)?.error
}

it('makes shows and categories, and opens them', async () => {
  const player = await open()
  player.ops.openProjectDialog('create')
  // `trim` takes the ideographic space and the line break for white space too, so this name counts
  // as empty.
  expect(await name(player, ' \u3000\n')).toBe('名称不能为空')
  expect(await name(player, 'Other')).toBe('已有同名演出项目')
  // The name is stored without the white space around it, as the next check on `New` shows.
  expect(await name(player, ' New\u3000')).toBeUndefined()
  const made = player.library.activeProject()!
  expect(made).toMatchObject({ name: 'New', categories: [], tracks: [], sortMode: 'manual' })
  expect(player.store.get()).toMatchObject({ activeCategoryId: null, selection: { ids: [] } })

  for (const category of ['1', '2']) {
    player.ops.openCategoryDialog('create')
    player.ops.changeDialog({ isStandby: category === '2' })
    await name(player, category)
  }
  player.ops.openCategoryDialog('create')
  expect(await name(player, '1')).toBe('此项目已有同名音乐分类')
  const [first, second] = player.library.activeProject()!.categories
  expect([first, second]).toMatchObject([{ name: '1' }, { name: '2', isStandby: true }])
  // The category made last is the open one, and the refused duplicate has not changed that.
  expect(player.store.get().activeCategoryId).toBe(second!.id)
})

it('renames what was meant, its own name included, and leaves the rest of it alone', async () => {
  const player = await open()
  player.ops.openCategoryDialog('rename', room)
  // A category's own name does not count as a duplicate, so confirming it unchanged simply closes
  // the dialog.
  expect(await name(player, 'Room')).toBeUndefined()
  player.ops.openCategoryDialog('rename', room)
  expect(await name(player, 'Foyer')).toBeUndefined()
  // Only the name may differ: id, colour and the standby mark have to come through the renaming.
  expect(player.library.activeProject()!.categories[1]).toEqual({ ...room, name: 'Foyer' })
  // This show is not the open one. It is found by the target id, so the active show plays no part.
  player.ops.openProjectDialog('rename', other)
  expect(await name(player, 'Another')).toBeUndefined()
  expect(player.library.project('other')?.name).toBe('Another')
})

it('a deleted show takes only its own music with it', async () => {
  const player = await open()
  player.select('a')
  await player.open('a')
  player.ops.openProjectDialog('delete', player.library.project('other'))
  await player.ops.submitDialog()
  // Another show was deleted, so the card playing from the open one must not be interrupted.
  expect(player.heard()).toEqual({ a: 1 })
  player.ops.openProjectDialog('delete', player.library.activeProject())
  await player.ops.submitDialog()
  // Only one show is left by now, and the last one can't be deleted.
  expect(dialog(player)?.error).toBe('请至少保留一个演出项目')
})

it('the open show can be deleted while it plays: it falls silent, and the next one opens', async () => {
  const player = await open()
  await player.open('a')
  player.ops.openProjectDialog('delete', player.library.activeProject())
  await player.ops.submitDialog()
  await player.advance(0.1)
  expect(player.heard()).toEqual({})
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'other',
    playingId: null,
    playingIds: [],
    selection: { primaryId: null, ids: [] },
  })
})

it('a category goes without its cards unless they are meant too', async () => {
  const player = await open()
  await player.open('a')
  player.ops.openCategoryDialog('delete', room)
  await player.ops.submitDialog()
  expect(player.heard()).toEqual({ a: 1 })
  // The card stays and plays on; it merely loses its category.
  expect(player.card('a')).toMatchObject({ categoryId: '' })
  // The room that `b` would jump to no longer exists, so the jump has to be switched off with it.
  expect(player.card('b').jumpToStandby).toBe(false)
  expect(player.store.get()).toMatchObject({ activeCategoryId: null, selection: { ids: [] } })
})

it('the show lock counts behind an open dialog too, and Escape leaves a busy one alone', async () => {
  const player = await open()
  player.ops.openProjectDialog('create')
  // The lock comes on after the dialog was opened, so only the second check, made on submitting,
  // can stop the change.
  await player.ops.toggleShowLock()
  expect(await name(player, 'New')).toBe('演出锁已开启，解锁后才能修改项目')
  player.ops.closeDialog()
  player.ops.openProjectDialog('create')
  // With the lock on from the start no dialog appears, and the reason is given as a notice
  // instead.
  expect(dialog(player)).toBeNull()
  expect(player.store.get()).toMatchObject({
    projects: { length: 2 },
    infoNotice: '演出锁已开启，解锁后才能修改项目',
  })
})
