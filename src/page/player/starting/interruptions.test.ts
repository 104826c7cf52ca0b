import { expect, it } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'

const LIBRARY = testLibrary([testShow([{ name: 'a' }, { name: 'b' }])])

it('says that the system holds the sound back, and plays again with the next start', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }] })
  await player.open('a')
  const context = player.audio.contexts[0]!
  context.become('interrupted')
  await player.advance(0.1)
  expect(player.heard()).toEqual({ a: 1 })
  expect(player.store.get().errorNotice).toBeNull()

  context.refuseResume = new Error('taken by a phone call')
  context.become('interrupted')
  await player.advance(0.1)
  expect(player.heard()).toEqual({})
  expect(player.store.get().errorNotice).toBe('音频输出被系统暂停，请检查声卡连接或系统声音设置')
  await player.open('b')
  expect(player.store.get().playingIds).not.toContain('b')
  expect(player.store.get().errorNotice).toMatch('播放失败')

  context.refuseResume = null
  await player.open('b')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})

it('on Windows lets a recording of the computer’s sound end before a card sounds', async () => {
  let released = () => {}
  const answers = {
    'relays.beforePlayback': () =>
      new Promise((resolve) => {
        released = () => resolve(null)
      }),
  }
  const desktop = createTestDesktop(LIBRARY, answers, 'win32')
  const player = await go({ desktop: desktop.bridge })
  desktop.emit('relays.recordingGuard', true)
  await player.open('a')
  await player.advance(3)
  expect(player.heard()).toEqual({})
  released()
  await player.advance(0.1)
  expect(player.heard()).toEqual({ a: 1 })

  await player.open('b')
  await player.press('Escape')
  released()
  await player.advance(1)
  expect(player.heard()).toEqual({})
})

it('starts no card while the project data is about to move, and lets the sounding one play on', async () => {
  const desktop = createTestDesktop(LIBRARY, {}, 'win32')
  const player = await go({ desktop: desktop.bridge })
  await player.open('a')
  desktop.emit('ombrixDesktop.onProjectStoragePrepareRestart', undefined)
  await player.open('b')
  await player.advance(1)
  expect(player.heard()).toEqual({ a: 1 })
  expect(await desktop.close()).toEqual({ ok: false, message: '正在准备迁移，请稍候' })

  desktop.emit('ombrixDesktop.onProjectStorageRestartFailed', { stage: 'prepare', message: '' })
  await player.open('b')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
})
