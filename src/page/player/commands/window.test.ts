import { expect, it } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'

const OTHER = { ...testShow([{ name: 'far' }]), id: 'other', name: 'Other' }
const LIBRARY = testLibrary([testShow([{ name: 'near' }]), OTHER])

it('locks the show only when the computer stays awake', async () => {
  let mayStayAwake = false
  const desktop = createTestDesktop(LIBRARY, {
    'ombrixDesktop.setPreventSleep': (wanted) => ({ active: wanted && mayStayAwake }),
  })
  const player = await go({ desktop: desktop.bridge })
  await player.ops.toggleShowLock()
  expect(player.store.get()).toMatchObject({
    showLocked: false,
    errorNotice: '无法切换演出锁，请重启软件后再试',
  })
  mayStayAwake = true
  await player.ops.toggleShowLock()
  expect(player.store.get().showLocked).toBe(true)
  player.ops.changeOutput('desk')
  expect(player.store.get().infoNotice).toBe('演出锁已开启，解锁后才能切换音频输出')
})

it('has window buttons on Windows alone, and says when the window can’t fill the screen', async () => {
  let supported = true
  const answers = {
    'ombrixDesktop.toggleFullScreen': () => ({ supported, fullScreen: supported }),
  }
  expect((await go({ cards: [] })).ops).not.toHaveProperty('closeWindow')
  const desktop = createTestDesktop(LIBRARY, answers, 'win32')
  const { ops, store } = await go({ desktop: desktop.bridge })
  await ops.toggleFullScreen?.()
  expect(store.get().windowFullScreen).toBe(true)
  supported = false
  await ops.toggleFullScreen?.()
  expect(store.get()).toMatchObject({ windowFullScreen: true, errorNotice: '当前窗口不支持全屏模式' })
})

it('brings the playing card and the first broken one before the operator’s eyes', async () => {
  const player = await go({ library: LIBRARY })
  await player.open('near')
  void player.ops.chooseProject('other')
  await player.advance(0.5)
  player.ops.setSearch('far')
  player.ops.locateTransportTrack()
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'show',
    activeCategoryId: 'category',
    search: '',
    selection: { primaryId: 'near', ids: ['near'] },
    revealTrack: { id: 'near', request: 1 },
  })
  player.ops.patchTrack('far', { status: 'error' })
  await player.ops.toggleShowLock()
  player.ops.locateFirstError()
  expect(player.store.get().errorNotice).toBe('异常音乐位于演出“Other”，请关闭演出锁后查看')
  await player.ops.toggleShowLock()
  player.ops.locateFirstError()
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'other',
    revealTrack: { id: 'far', request: 2 },
  })

  player.guards.add({ commands: () => true })
  player.ops.locateFirstError()
  expect(player.store.get().revealTrack).toEqual({ id: 'far', request: 3 })
  player.ops.locateTransportTrack()
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'other',
    infoNotice: '多机跟随中，请从主机操作，或先退出跟随。',
  })
})
