import { expect, it } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'

const library = () => testLibrary([testShow([{ name: 'song' }])])

it('joins changes into one write, a moment after the last', async () => {
  const desktop = createTestDesktop(library())
  const player = await go({ desktop: desktop.bridge })
  desktop.writes.length = 0
  for (const volume of [10, 20, 30]) {
    player.ops.changeVolume(volume)
    await player.advance(0.1)
  }
  expect(player.store.get().saveState).toBe('saving')
  expect(desktop.writes).toEqual([])
  await player.advance(0.3)
  expect(desktop.writes.map((one) => one.volume)).toEqual([30])
  expect(player.store.get().saveState).toBe('saved')
})

it('saves changes also while a start hangs', async () => {
  const desktop = createTestDesktop(library())
  const player = await go({ desktop: desktop.bridge })
  player.select('song')
  await player.advance(0.2)
  player.media('song').stall(true)
  await player.open('song')
  player.ops.patchTrack('song', { title: 'renamed' })
  await player.advance(3)
  expect(desktop.saved?.projects[0]?.tracks[0]?.title).toBe('renamed')
})

it('writes nothing for a selection, a category or a waveform, but keeps them for the close', async () => {
  const mediaId = 'a'.repeat(64)
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'song', mediaId, src: undefined }])]))
  const player = await go({ desktop: desktop.bridge })
  desktop.writes.length = 0
  player.select('song')
  player.ops.patchTrack('song', { waveform: [0.1, 0.2] })
  await player.advance(1)
  expect(desktop.writes).toEqual([])
  expect(player.store.get().saveState).toBe('saved')

  await expect(desktop.close()).resolves.toEqual({ ok: true })
  expect(desktop.saved).toMatchObject({ selectedId: 'song' })
})

it('keeps an edit that is made while the window closes', async () => {
  const desktop = createTestDesktop(library())
  const player = await go({ desktop: desktop.bridge })
  desktop.answer({
    'ombrixDesktop.saveState': (state) => {
      desktop.saved = state
      if (state.volume !== 12) player.ops.changeVolume(12)
      return { ok: true, updatedAt: '' }
    },
  })
  await expect(desktop.close()).resolves.toEqual({ ok: true })
  expect(desktop.saved?.volume).toBe(12)
})

it('tells that a write failed, and says no more about it once a newer one succeeded', async () => {
  const desktop = createTestDesktop(library())
  const player = await go({ desktop: desktop.bridge })
  const pending: ((ok: boolean) => void)[] = []
  desktop.answer({
    'ombrixDesktop.saveState': () =>
      new Promise((resolve, reject) => {
        pending.push((ok) => (ok ? resolve({ ok: true, updatedAt: '' }) : reject(new Error('disk full'))))
      }),
  })
  player.ops.changeVolume(10)
  await player.advance(0.5)
  player.ops.changeVolume(20)
  await player.advance(0.5)
  pending[1]!(true)
  await player.advance(0)
  expect(player.store.get().saveState).toBe('saved')
  pending[0]!(false)
  await player.advance(0)
  expect(player.store.get()).toMatchObject({ saveState: 'saved', errorNotice: null })

  player.ops.changeVolume(30)
  await player.advance(0.5)
  pending[2]!(false)
  await player.advance(0)
  expect(player.store.get().saveState).toBe('error')
  await expect(
    Promise.all([desktop.close(), player.advance(0).then(() => pending[3]!(false))]),
  ).resolves.toEqual([{ ok: false, message: '关闭前保存失败，请检查磁盘空间和写入权限后重试' }, undefined])
})

it('goes on trying after a failed save, and says so once', async () => {
  const desktop = createTestDesktop(library())
  const player = await go({ desktop: desktop.bridge })
  let full = true
  desktop.answer({
    'ombrixDesktop.saveState': (state) => {
      if (full) throw new Error('disk full')
      desktop.saved = state
      return { ok: true, updatedAt: '' }
    },
  })
  player.ops.changeVolume(10)
  await player.advance(0.5)
  expect(player.store.get()).toMatchObject({
    saveState: 'error',
    errorNotice: expect.stringMatching('自动保存失败'),
  })
  await player.advance(10)
  expect(player.store.get()).toMatchObject({ saveState: 'error', errorNotice: null })
  full = false
  await player.advance(5)
  expect(player.store.get().saveState).toBe('saved')
  expect(desktop.saved?.volume).toBe(10)
})

it('leaves a library that it could not read as it is, with its music', async () => {
  const desktop = createTestDesktop(null, {
    'ombrixDesktop.loadState': () => {
      throw new Error('unreadable')
    },
  })
  const player = await go({ desktop: desktop.bridge })
  expect(player.store.get()).toMatchObject({ restore: 'failed', saveState: 'error' })
  player.ops.changeVolume(10)
  await player.advance(120)
  expect(player.store.get().errorNotice).toMatch('本地项目读取失败')
  await expect(desktop.close()).resolves.toEqual({ ok: true })
  expect(desktop.asked.map(([channel]) => channel)).not.toContain('state:save')
  expect(desktop.asked.map(([channel]) => channel)).not.toContain('audio:garbage-collect')
})

it('without a desktop side, the page keeps the library itself', async () => {
  const first = await go({ cards: [{ name: 'song' }] })
  first.ops.changeVolume(33)
  await first.advance(1)
  const second = await go({ stored: first.env.stored })
  expect(second.store.get().volume).toBe(33)
  expect(second.card('song').status).toBe('ready')
})
