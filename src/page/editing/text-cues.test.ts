import { expect, it } from 'vitest'
import { isProgramTrack, type ProgramTrack } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const open = (fields = {}) =>
  go({
    library: testLibrary([
      testShow(
        [
          { name: 'b', duration: 20 },
          { name: 'a', duration: 10 },
          { name: 'loose', categoryId: '' },
        ],
        fields,
      ),
      { ...testShow([{ name: 'far' }]), id: 'other' },
    ]),
    preferences: { inspectorHidden: true },
  })
const names = (player: TestPlayer) =>
  player.derived.visible().map((card) => (card.kind ? card.kind : card.title))
const selected = (player: TestPlayer) => player.derived.readSelection().selected!

it('a new note stands behind its card, selected and open to be written', async () => {
  const player = await open()
  player.ops.chooseCategory('category')
  player.ops.addNote('b')
  expect(names(player)).toEqual(['b', 'note', 'a'])
  expect(selected(player)).toMatchObject({
    kind: 'note',
    title: '提示卡',
    noteText: '',
    cardColor: '#FFF0D2',
  })
  expect(player.editing.openedText.get()).toBe(selected(player).id)
  expect(player.env.preferences.get().inspectorHidden).toBe(false)
  // What was opened and left has no claim on the focus any more.
  player.select('a')
  expect(player.editing.openedText.get()).toBeNull()
})

it('beside a card without a category it has none, and all music is shown', async () => {
  const player = await open()
  player.ops.chooseCategory('category')
  player.ops.addNote('loose')
  expect(selected(player).categoryId).toBe('')
  expect(player.store.get().activeCategoryId).toBeNull()
  expect(player.library.activeProject()!.categories).toHaveLength(1)
})

it('a cell in a sorted show fixes the order as it looks', async () => {
  const player = await open({ sortMode: 'duration-asc' })
  player.ops.chooseCategory('category')
  player.ops.addProgram(undefined, { scope: 'category', slot: 1 })
  expect(names(player)).toEqual(['a', 'program', 'b'])
  expect(isProgramTrack(selected(player)) && selected(player).title).toBe('未命名节目单')
  expect(player.store.get().infoNotice).toBe('已按当前位置添加，排列已切换为手动')
})

it('says when there is no room, and adds nothing under the show lock', async () => {
  const player = await open()
  const before = player.store.get().projects
  player.ops.addNote(undefined, { scope: 'all', slot: 20001 })
  expect(player.store.get().infoNotice).toBe('卡片位置过远，请先整理空位后再添加')
  await player.ops.toggleShowLock()
  player.ops.addNote()
  expect(player.store.get().projects).toBe(before)
})

it('a text card is opened by whatever plays music', async () => {
  const player = await open()
  player.ops.addNote('b')
  const note = selected(player)
  const opened = () => {
    const id = player.editing.openedText.get()
    player.editing.openedText.set(null)
    return id === note.id
  }
  expect(opened()).toBe(true)
  await player.press('Enter')
  expect(opened()).toBe(true)
  player.ops.handlePlayTrack(note)
  expect(opened()).toBe(true)
  player.ops.restartSelection()
  expect(opened()).toBe(true)
  expect(player.heard()).toEqual({})
})

it('a running order takes the window of the one before, and closes when its card is gone', async () => {
  const player = await open()
  const { programme } = player.editing
  player.ops.addProgram('b')
  programme.set({ id: selected(player).id, detached: true })
  player.ops.addProgram('a')
  expect(programme.get()).toEqual({ id: selected(player).id, detached: true })
  const running = selected(player) as ProgramTrack
  player.ops.openTextCard(running)
  expect(programme.get()).toBeNull()
  player.ops.openTextCard(running)
  const show = player.library.activeProject()!
  player.ops.replaceProject(show, { ...show, tracks: show.tracks.filter((card) => !isProgramTrack(card)) })
  expect(programme.get()).toBeNull()
})

it('a programme that is selected when the lock comes on stays in sight, for that show', async () => {
  const player = await open()
  player.ops.addProgram('b')
  const program = selected(player).id
  const { pinnedProgram } = player.editing
  await player.ops.toggleShowLock()
  player.select('a')
  expect(pinnedProgram.get()).toBe(program)
  await player.ops.toggleShowLock()
  expect(pinnedProgram.get()).toBeNull()
  // Selected under the lock, it isn't held.
  await player.ops.toggleShowLock()
  player.ops.selectTrack(player.library.track(program)!)
  expect(pinnedProgram.get()).toBeNull()
  await player.ops.toggleShowLock()
  await player.ops.toggleShowLock()
  expect(pinnedProgram.get()).toBe(program)
  player.ops.setActiveProjectId('other')
  player.ops.setActiveProjectId('show')
  expect(pinnedProgram.get()).toBeNull()
})
