import { expect, test } from 'vitest'
import type { AudioImportResult } from '#shared/media/records'
import type { Project } from '#shared/show/records'
import type { SongTransferState } from '#shared/songs/records'
import type { Answers } from '../bridge/joined'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'

const IDLE: SongTransferState = { revision: 0, inbox: [], extracting: 0, receive: null, share: null }
const song = (id: string) => ({ id, name: `${id}.mp3`, size: 1, receivedAt: 0 })
const invitation = { urls: ['http://10.0.0.2:7/#receive=k'], expiresAt: 0, files: [] }

const copyOf = (id: string): AudioImportResult => ({
  canceled: false,
  files: [
    {
      id: id.padEnd(64, '0'),
      name: id,
      fileName: `${id}.mp3`,
      extension: '.mp3',
      mimeType: 'audio/mpeg',
      size: 1,
      lastModified: 0,
      url: `/media/${id}`,
    },
  ],
  errors: [],
})

/** The real page before an inbox with these songs. */
async function open(ids: readonly string[], answers: Answers = {}, show: Partial<Project> = {}) {
  const inbox = new Set(ids)
  const library = testLibrary([testShow([{ name: 'old' }], show)])
  const desktop = createTestDesktop(library, {
    'ombrixDesktop.beginAudioImport': (start) => start,
    'ombrixDesktop.cancelAudioImport': () => ({ safeToContinue: true }),
    'ombrixDesktop.finishAudioImport': () => ({ finished: true, canceled: false, pending: false }),
    'ombrixDesktop.recordAudioImportDiagnostic': () => {},
    'ombrixSongTransfer.status': () => ({ ...IDLE, revision: ids.length && 1, inbox: ids.map(song) }),
    'ombrixSongTransfer.importFile': copyOf,
    'ombrixSongTransfer.complete': (id) => void inbox.delete(id),
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  const cards = () => player.store.get().projects[0]!.tracks.map(({ id }) => id)
  const add = async (...chosen: string[]) => {
    const adding = player.songs.addInboxSongs(chosen, { projectId: 'show' }).then(
      () => '',
      (error: Error) => error.message,
    )
    await player.advance(3)
    return adding
  }
  return { ...player, desktop, inbox, cards, add }
}

test('songs of an earlier evening are there at the start, and late news changes nothing', async () => {
  expect((await open([])).songs.state.get()).toBeNull()
  const { songs, desktop } = await open(['a'])
  expect(songs.state.get()?.inbox).toEqual([song('a')])
  desktop.emit('ombrixSongTransfer.onChange', { ...IDLE, revision: 3 })
  desktop.emit('ombrixSongTransfer.onChange', { ...IDLE, revision: 2, inbox: [song('b')] })
  expect(songs.state.get()).toMatchObject({ revision: 3, inbox: [] })
})

test('a song that fails keeps none of the others back, and stays in the inbox', async () => {
  const { add, inbox, cards, store, desktop } = await open(['bad', 'good'], {
    'ombrixSongTransfer.importFile': (id) =>
      id === 'bad'
        ? { ok: false, error: { code: 'preparation_unavailable', message: '无法读取' } }
        : copyOf(id),
  })
  expect(await add('bad', 'good')).toBe('bad.mp3 · 无法读取')
  expect([...inbox]).toEqual(['bad'])
  expect(cards()).toEqual(['old', 'inbox-good'])
  expect(store.get()).toMatchObject({ importBusy: false, selection: { ids: [] } })
  expect(desktop.saved!.projects[0]!.tracks).toHaveLength(2)
})

test('a song leaves the inbox only when its card is saved, and never becomes a second one', async () => {
  const { add, inbox, cards, desktop } = await open(['a'])
  desktop.answer({ 'ombrixDesktop.saveState': () => Promise.reject(new Error('disk')) })
  expect(await add('a')).toContain('已导入的音乐尚未保存')
  expect([[...inbox], cards()]).toEqual([['a'], ['old', 'inbox-a']])
  desktop.answer({ 'ombrixDesktop.saveState': () => ({ ok: true, updatedAt: '' }) })
  expect(await add('a')).toBe('')
  expect([[...inbox], cards()]).toEqual([[], ['old', 'inbox-a']])
})

test('a show without categories gets one for all the songs', async () => {
  const { add, store } = await open(['a', 'b'], {}, { categories: [], tracks: [] })
  expect(await add('a', 'b')).toBe('')
  const { categories, tracks } = store.get().projects[0]!
  expect(categories).toMatchObject([{ name: '未分类' }])
  expect(tracks.map(({ categoryId }) => categoryId)).toEqual([categories[0]!.id, categories[0]!.id])
})

test('nothing is added to a locked show', async () => {
  const { add, ops, cards } = await open(['a'])
  await ops.toggleShowLock()
  expect(await add('a')).toBe('请先选择可编辑的演出')
  expect(cards()).toEqual(['old'])
})

test('only the newest opening says what went wrong, and an open invitation outlives a lost network', async () => {
  const lost = () => Promise.reject(new Error('请先连接 Wi-Fi、网线或个人热点，再打开传歌'))
  const { songs, desktop, env } = await open([], { 'ombrixSongTransfer.receive': lost })
  await songs.openSongPanel('share')
  expect(songs.panel.get()).toBeNull()
  await songs.openSongPanel('receive')
  expect(songs.opening.get().error).toContain('请先连接 Wi-Fi')

  env.preferences.set({ songShareMenuEnabled: true })
  let refuse = (_error: Error) => {}
  desktop.answer({
    'ombrixSongTransfer.share': () =>
      new Promise((_, reject) => {
        refuse = reject
      }),
    'ombrixSongTransfer.status': () => ({ ...IDLE, revision: 9, receive: invitation }),
  })
  const first = songs.openSongPanel('share', { tracks: [] })
  await songs.openSongPanel('receive')
  refuse(new Error('找不到选中音乐的原文件'))
  await first
  expect(songs.opening.get()).toEqual({ busy: false, error: '' })
  expect(songs.state.get()?.receive).toEqual(invitation)
})
