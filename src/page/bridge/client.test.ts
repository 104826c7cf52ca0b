import { describe, expect, test, vi } from 'vitest'
import { startArguments } from '#shared/bridge/start-arguments'
import { BRIDGE } from '#shared/bridge/table'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import type { SyncFrameEnvelope } from '#shared/sync/frames'
import { createJoinedBridge } from './joined'

const settled = () => new Promise((resolve) => setImmediate(resolve))

test('the objects of a system are frozen and complete', () => {
  const linux = createJoinedBridge().bridge
  const windows = createJoinedBridge({}, { platform: 'win32' }).bridge
  expect(linux.ombrixLanFirewall ?? linux.ombrixRecording.beforePlayback).toBeUndefined()
  expect(Object.keys(windows)).toEqual(Object.keys(BRIDGE))
  for (const [name, table] of Object.entries(BRIDGE)) {
    const object = windows[name as keyof typeof windows]
    expect(Object.keys(object ?? {})).toEqual(Object.keys(table))
    expect(Object.isFrozen(object)).toBe(true)
  }
})

test('answers that look like nothing cross unchanged, and a refusal brings its message', async () => {
  const { bridge } = createJoinedBridge({
    'ombrixDesktop.getWindowVisibility': () => false,
    'ombrixDesktop.readCueClipboard': () => '',
    'ombrixDesktop.getAudioSampleRate': () => null,
    'ombrixDesktop.copyText': () => {
      throw new Error('复制内容无效')
    },
  })
  expect(await bridge.ombrixDesktop.getWindowVisibility()).toBe(false)
  expect(await bridge.ombrixDesktop.readCueClipboard()).toBe('')
  expect(await bridge.ombrixDesktop.getAudioSampleRate('x')).toBeNull()
  await expect(bridge.ombrixDesktop.copyText('')).rejects.toThrow(/: 复制内容无效$/)
})

test('an asset request gives the asset alone, or the failure with its code', async () => {
  const failure = { ok: false, error: { code: 'invalid_audio', message: '坏' } } as const
  const joined = createJoinedBridge({ 'ombrixDesktop.inspectAudioAsset': () => failure })
  expect(await joined.bridge.ombrixDesktop.inspectAudioAsset('x')).toEqual(failure)
  joined.answer({ 'ombrixDesktop.inspectAudioAsset': () => ({ ok: true, asset: { duration: 2 } as never }) })
  expect(await joined.bridge.ombrixDesktop.inspectAudioAsset('x')).toEqual({ duration: 2 })
})

test('what the page passes is shaped before it is sent', () => {
  const { bridge, asked } = createJoinedBridge({}, { platform: 'darwin', wallClock: () => 7 })
  const ignored = (promise: Promise<unknown>) => promise.catch(() => {})
  ignored(bridge.ombrixDesktop.setAudioPlaybackActive(true))
  ignored(bridge.ombrixDesktop.setAudioPlaybackActive('yes' as never))
  ignored(bridge.ombrixDesktop.setPreventSleep(1 as never))
  ignored(bridge.ombrixDesktop.importAudioPaths('/etc' as never, { progressive: 1 as never }))
  bridge.ombrixProMtc?.transport('s', { position: 1, secret: 2 } as never)
  expect(asked).toEqual([
    ['audio:playback-active', true, true],
    ['audio:playback-active', false, false],
    ['power:prevent-sleep', true],
    ['audio:import-paths', [], {}],
    ['pro-mtc:transport', 's', { position: 1 }, expect.any(Number)],
  ])
})

describe('events', () => {
  test('arrive only in their form, until the subscription ends', () => {
    const { bridge, emit } = createJoinedBridge()
    const seen: unknown[] = []
    const stop = bridge.ombrixDesktop.onWindowVisibility((visible) => seen.push(visible))
    bridge.ombrixProRemote.onInteraction((activity) => seen.push(activity))
    bridge.ombrixDesktop.onAudioImportProgress((progress) => seen.push(progress))
    emit('ombrixDesktop.onWindowVisibility', 'true' as never)
    emit('ombrixDesktop.onWindowVisibility', false)
    stop()
    emit('ombrixDesktop.onWindowVisibility', true)
    emit('ombrixProRemote.onInteraction', { active: 'yes' } as never)
    emit('ombrixDesktop.onAudioImportProgress', { phase: 'hashing' } as never)
    emit('ombrixDesktop.onAudioImportProgress', {
      phase: 'copying',
      done: 5,
      total: 3,
      fileName: 'x'.repeat(300),
      importRequestId: 'short',
      bytes: 0,
    })
    expect(seen).toEqual([
      false,
      { active: false },
      { phase: 'copying', fileName: 'x'.repeat(200), bytes: 0 },
    ])
    expect(() => bridge.ombrixDesktop.onWindowVisibility(null as never)).toThrow(TypeError)
  })

  test('a sync frame reaches the page only while it is current and wanted', async () => {
    let claim = Promise.resolve(false)
    const { bridge, emit, asked } = createJoinedBridge({ 'relays.claimFrame': () => claim })
    const handler = vi.fn()
    const stop = bridge.ombrixProSync.onFrame(handler)
    const frame = { generation: 1, receivedAt: 2, globalStopRevision: 3 } as SyncFrameEnvelope
    emit('ombrixProSync.onFrame', frame)
    await settled()
    claim = Promise.resolve(true)
    emit('ombrixProSync.onFrame', frame)
    await settled()
    emit('ombrixProSync.onFrame', frame)
    stop()
    await settled()
    expect(handler.mock.calls).toEqual([[frame]])
    expect(asked[0]).toEqual(['pro-sync:claim-frame', 1, 2, 3])
  })
})

test.each([
  ['runs', true, 10, () => 'done', { ok: true }],
  [
    'fails with its reason',
    true,
    10,
    () => Promise.reject(new Error('没有卡片')),
    { ok: false, message: '没有卡片' },
  ],
  [
    'fails without one',
    true,
    10,
    () => Promise.reject(new Error('')),
    { ok: false, message: '指令执行失败' },
  ],
  ['has run out', true, 5, () => 'done', { ok: false, message: '遥控指令已过期，请确认状态后重新操作' }],
  ['is not ours', false, 10, () => 'done', { ok: false, message: '遥控指令已过期，请确认状态后重新操作' }],
])('the phone learns of an action that %s', async (_, claimed, expiresAt, handler, result) => {
  const acknowledged = vi.fn(() => true)
  const { bridge, emit } = createJoinedBridge(
    { 'relays.claimAction': () => claimed, 'relays.acknowledgeAction': acknowledged },
    { wallClock: () => 5 },
  )
  const run = vi.fn(handler)
  bridge.ombrixProRemote.onAction(run)
  const action = { id: 'pressed-1', type: 'play' } as const
  emit('relays.action', { dispatchId: 'a', tappedAt: 1, expiresAt, action })
  emit('relays.action', { dispatchId: 'b', tappedAt: 1, expiresAt: '9' as never, action })
  await settled()
  expect(run).toHaveBeenCalledTimes(claimed && expiresAt > 5 ? 1 : 0)
  expect(acknowledged.mock.calls).toEqual([['a', result]])
})

test('the page saves before the window closes, by its newest handler', async () => {
  const flushed = vi.fn()
  const { bridge, emit } = createJoinedBridge({ 'relays.closeFlushed': flushed })
  const flush = async (id: unknown) => {
    emit('relays.closeFlush', id as string)
    await settled()
  }
  await flush('nothing to save')
  const forget = bridge.ombrixDesktop.onBeforeClose(() => Promise.reject(new Error('never')))
  bridge.ombrixDesktop.onBeforeClose(() => Promise.reject('磁盘'))
  forget()
  await flush('fails')
  await flush(7)
  expect(flushed.mock.calls).toEqual([
    ['nothing to save', { ok: true }],
    ['fails', { ok: false, message: '最新修改未能保存' }],
  ])
})

test('a drop is given out once, fresh and whole, and only when the operator made it', async () => {
  let now = 0
  let drop = (_files: string[], _isTrusted = true) => {}
  const { bridge, asked } = createJoinedBridge(
    { 'relays.registerDrop': (paths) => paths.map((path) => `handle of ${path}`) },
    {
      now: () => now,
      pathsOf: async (files) => files.map((file) => (file as { path: string }).path),
      drops: {
        addEventListener: (_type, listener) => {
          drop = (files, isTrusted = true) =>
            listener({ isTrusted, dataTransfer: { files: files.map((path) => ({ path })) } as never })
        },
      },
    },
  )
  const take = () => bridge.ombrixDesktop.takeDroppedFiles()
  drop(['/歌 1.mp3', '/b.mp3'])
  drop(['/forged'], false)
  expect(await take()).toEqual(['handle of /歌 1.mp3', 'handle of /b.mp3'])
  expect(await take()).toEqual([])
  drop(['/a'])
  drop(['/a', ''])
  expect(await take()).toEqual([])
  drop(['/a'])
  now = 60_001
  expect(await take()).toEqual([])
  expect(asked).toHaveLength(1)
})

test('on Windows a recording of the computer gives way before sound starts', async () => {
  let started: (take: null) => void = () => {}
  const { bridge, emit } = createJoinedBridge(
    {
      'ombrixRecording.start': () => new Promise<null>((resolve) => (started = resolve)),
      'relays.beforePlayback': () => 'free',
    },
    { platform: 'win32' },
  )
  const { beforePlayback, start } = bridge.ombrixRecording
  expect(beforePlayback?.()).toBeNull()
  const starting = start('uid')
  expect(await beforePlayback?.()).toBe('free')
  started(null)
  await starting
  expect(beforePlayback?.()).toBeNull()
  emit('relays.recordingGuard', true)
  expect(await beforePlayback?.()).toBe('free')
})

describe('start values', () => {
  const startedWith = (...args: string[]) =>
    createJoinedBridge({}, { startArguments: args }).bridge.ombrixDesktop

  test('carry the layout of the operator into the first frame', () => {
    const preferences = normalizeUiPreferences({
      locale: 'en',
      theme: 'dark',
      sidebarWidth: 300,
      postFadeOut: true,
    })
    const monitors = { version: 1 as const, monitors: { 1: { scale: 120 } }, unavailable: false }
    const desktop = startedWith(...startArguments(preferences, monitors))
    const { locale, theme, sidebarWidth, postFadeOut, doubleClickPlay } = preferences
    expect(desktop.initialUiPreferences).toMatchObject({
      locale,
      theme,
      sidebarWidth,
      postFadeOut,
      doubleClickPlay,
    })
    expect(desktop.initialUiPreferences).not.toHaveProperty('duckingEnabled')
    expect(desktop.initialMonitorPreferences).toEqual(monitors)
  })

  test.each(['%', 'null', '7', encodeURIComponent('{"a":')])(
    'live with the unreadable snapshot %s',
    (snapshot) => {
      const desktop = startedWith(
        `--ombrix-ui-preferences=${snapshot}`,
        '--ombrix-theme=graphite',
        '--ombrix-theme=dark',
        '--ombrix-locale=EN',
      )
      expect(desktop.initialUiPreferences).toEqual({
        locale: 'zh',
        theme: 'dark',
        doubleClickPlay: false,
        postFadeOut: false,
      })
      expect(desktop.initialMonitorPreferences).toBeUndefined()
    },
  )

  test('take raw fields as they are, and flags only when they are true', () => {
    const snapshot = {
      sidebarHidden: 'true',
      sidebarWidth: 9999,
      monitorDisplay: { version: 2, monitors: {} },
      a: '=',
    }
    const desktop = startedWith(`--ombrix-ui-preferences=${JSON.stringify(snapshot)}`)
    expect(desktop.initialUiPreferences).toMatchObject({
      sidebarHidden: false,
      sidebarWidth: 9999,
      flexibleLayout: true,
    })
    expect(desktop.initialMonitorPreferences).toBeUndefined()
  })
})
