import { expect, test, vi } from 'vitest'
import type {
  PhoneMonitorSnapshot,
  PublishedState,
  RemoteAction,
  RemoteState,
  RemoteStatus,
} from '#shared/remote/records'
import { note } from '#shared/testing/cards'
import { lyrics } from '#shared/testing/lyrics'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'
import { phoneWaveform } from './display/phone-waveform'
import { createPublishing } from './publishing'

const OVERTAKEN = '其他人刚刚操作了播放，本指令未执行'
const OPEN = { running: true, lanUrls: ['http://10.0.0.2:20000/#token=t'] } as unknown as RemoteStatus

/** The real player, with a phone that the desktop half speaks for. */
async function open() {
  const text = note('words', {
    categoryId: 'category',
    slot: 9,
    noteText: 'Old',
    noteRuns: [{ text: 'Old' }],
  } as object)
  const show = testShow([
    { name: 'a', slot: 1, solo: false, mediaId: 'a'.repeat(64), lyrics: lyrics('a') },
    { name: 'b', slot: 0, solo: false, mediaId: 'b'.repeat(64), hasPlayed: true },
  ])
  const other = testShow([{ name: 'c', mediaId: 'c'.repeat(64) }], { id: 'other', name: 'Other' })
  const pushes: PublishedState[] = []
  let status = { ...OPEN, running: false }
  const publishState = vi.fn((state: PublishedState) => {
    pushes.push(state)
    return { ok: true as const }
  })
  const acknowledged: unknown[] = []
  const desktop = createTestDesktop(testLibrary([{ ...show, tracks: [...show.tracks, text] }, other]), {
    'ombrixProRemote.getStatus': () => status,
    'ombrixProRemote.start': () => {
      status = OPEN
      return status
    },
    'ombrixProRemote.publishState': publishState,
    'relays.claimAction': () => true,
    'relays.acknowledgeAction': (_id, result) => acknowledged.push(result) > 0,
  })
  const player = await go({ desktop: desktop.bridge, preferences: { playedTrackStyle: true } })
  /** What the phone hears in the end: nothing when it worked. */
  async function send(action: Record<string, unknown>, tappedAt = player.env.wallClock()) {
    const before = acknowledged.length
    const sent = { id: 'phone-01', ...action } as RemoteAction
    const dispatch = { dispatchId: 'd', tappedAt, expiresAt: tappedAt + 2500, action: sent }
    desktop.emit('relays.action', dispatch)
    for (let step = 0; step < 40 && acknowledged.length === before; step += 1) await player.advance(0.05)
    return (acknowledged.at(-1) as { message?: string }).message
  }
  /** What phones are shown now. */
  async function shown(): Promise<PublishedState> {
    await player.remote.start(false)
    return pushes.at(-1)!
  }
  return { player, desktop, pushes, publishState, send, shown }
}

test('phones see the show in its order, and afterwards only what changed', async () => {
  const { player, pushes, publishState } = await open()
  await player.remote.start(false)
  expect(player.remote.state.get()).toMatchObject({ busy: false, error: '', status: { running: true } })
  expect(pushes[0]).toMatchObject({
    projects: [
      { id: 'show', trackCount: 2 },
      { id: 'other', trackCount: 1 },
    ],
    tracks: [
      { id: 'a', categoryOrder: 1, hasPlayed: false },
      { id: 'b', categoryOrder: 0, hasPlayed: true },
    ],
    textCues: [{ id: 'words', text: 'Old' }],
    navigation: { next: { name: 'a', state: 'ready' } },
    lyrics: null,
  })
  const lists = ['tracks', 'categories', 'projects', 'textCues', 'stageAssistant', 'lyrics']
  const sent = () => lists.filter((name) => name in pushes.at(-1)!)
  await player.advance(0.5)
  expect(sent()).toEqual([])
  // Levels and checks replace records: phones see nothing of it.
  player.ops.patchTrack('a', { loudnessLufs: -14 })
  player.lyrics.followHost({ lyricsEnabled: true })
  await player.open('a')
  await player.advance(1)
  expect(pushes.find(({ playingTrackId, lyrics: shown }) => playingTrackId && shown)).toBeDefined()
  expect(sent()).toEqual([])
  player.ops.patchTrack('a', { note: 'New name' })
  await player.advance(0.5)
  expect(pushes.some((push) => 'tracks' in push && push.tracks?.[0]?.name === 'New name')).toBe(true)

  // Nobody knows what has arrived of a push that failed.
  publishState.mockImplementationOnce(() => {
    throw new Error('lost')
  })
  await player.advance(1)
  expect(pushes.some((push, at) => at > 2 && 'tracks' in push && 'textCues' in push)).toBe(true)
})

test('a large show goes out seldom while somebody types in it, and whole in the end', async () => {
  vi.useFakeTimers()
  const timer = (ms: number, run: () => void) => {
    const id = setTimeout(run, ms)
    return () => clearTimeout(id)
  }
  const pushes: PublishedState[] = []
  const tracks = Array.from({ length: 3000 }, (_, at) => ({ id: `${at}`, name: '' }))
  let state = { projectId: 'show', tracks } as unknown as RemoteState
  const env = { now: () => performance.now(), timer }
  const publishing = createPublishing(
    env,
    () => state,
    async (news) => pushes.push(news),
  )
  const withLists = () => pushes.filter((push) => push.tracks !== undefined)
  publishing.setRunning(true)
  await vi.advanceTimersByTimeAsync(4000)
  const letters = 'Opening of the second half'
  for (const name of letters) {
    state = { ...state, tracks: [{ ...state.tracks[0]!, name }, ...state.tracks.slice(1)] }
    await vi.advanceTimersByTimeAsync(200)
  }
  expect(withLists().length).toBeLessThan(letters.length / 2)
  // What a phone has done shows on it at once.
  await publishing.push()
  expect(withLists().at(-1)!.tracks).toBe(state.tracks)
  publishing.setRunning(false)
  vi.useRealTimers()
})

test('a phone steers the show as the operator does', async () => {
  const { player, send } = await open()
  expect(await send({ type: 'play', projectId: 'show', trackId: 'a' })).toBeUndefined()
  expect(player.store.get()).toMatchObject({ playingIds: ['a'], selection: { primaryId: 'a' } })
  await player.advance(1)
  const before = player.ops.readPlaybackSession('a')!
  const { generation } = before.deck!
  expect(await send({ type: 'play', trackId: 'a' })).toBeUndefined()
  expect(before.deck!.generation).toBe(generation)

  expect(await send({ type: 'seek', value: 90 })).toBeUndefined()
  expect(player.ops.readPlaybackSession('a')!.position).toBeGreaterThanOrEqual(90)
  expect(await send({ type: 'volume', value: 0.4 })).toBeUndefined()
  expect(player.store.get().volume).toBe(40)
  expect(await send({ type: 'pause' })).toBeUndefined()
  expect(player.heard()).toEqual({})
  expect(await send({ type: 'play' })).toBeUndefined()
  expect(player.ops.readPlaybackSession('a')!.position).toBeGreaterThan(90)
  expect(await send({ type: 'previous' })).toBe('已到第一首音乐')
  expect(await send({ type: 'next' })).toBeUndefined()
  expect(player.store.get()).toMatchObject({ playingId: 'b', pendingNavigationId: null })
  expect(await send({ type: 'clearPlayed', projectId: 'show' })).toBeUndefined()
  expect(player.card('b').hasPlayed).toBeFalsy()
  expect(await send({ type: 'stop' })).toBeUndefined()
  expect(player.heard()).toEqual({})
  expect(player.store.get().playingId).toBeNull()
})

test('a card that a phone plays goes on, though another start was about to take its place', async () => {
  const { player, send } = await open()
  await send({ type: 'play', trackId: 'a' })
  await player.advance(1)
  void player.ops.navigateTrack(1)
  expect(await send({ type: 'play', trackId: 'a' })).toBeUndefined()
  await player.advance(1)
  expect(player.store.get().playingIds).toContain('a')
})

test('what was tapped before somebody took the music in hand, here or on a phone, neither starts nor pauses anything after it', async () => {
  const { player, send } = await open()
  for (const [takeOver, playing] of [
    [() => player.press('Escape'), []],
    [() => send({ type: 'stop' }), []],
    [() => player.press('Space'), []],
    [() => player.press('PageDown'), ['b']],
  ] as const) {
    await player.press('Escape')
    await player.open('a')
    const before = player.env.wallClock()
    await player.advance(1)
    await takeOver()
    await player.advance(1)
    expect(await send({ type: 'play', trackId: 'a' }, before)).toBe(OVERTAKEN)
    // Who has gone on, too, has had his step.
    expect(await send({ type: 'next' }, before)).toBe(playing.length > 0 ? undefined : OVERTAKEN)
    expect(await send({ type: 'pause' }, before)).toBe(playing.length > 0 ? OVERTAKEN : undefined)
    expect(player.store.get().playingIds).toEqual(playing)
  }
})

test('a start that somebody else’s command has ended is told as that', async () => {
  const { player, send } = await open()
  player.moments.on('starting', () => void player.ops.requestStopAll())
  expect(await send({ type: 'play', trackId: 'a' })).toBe(OVERTAKEN)
})

test('a finger that was coming down already when the operator stopped everything starts nothing', async () => {
  const { player, send } = await open()
  await player.open('a')
  await player.advance(1)
  await player.press('Escape')
  await player.advance(0.1)
  expect([await send({ type: 'next' }), player.heard()]).toEqual([OVERTAKEN, {}])
  await player.advance(0.3)
  expect(await send({ type: 'next' })).toBeUndefined()
})

test('a phone seeks only in the card that it shows', async () => {
  const { player, send } = await open()
  await player.open('a')
  const seek = { type: 'seek', value: 90 }
  expect(await send({ ...seek, trackId: 'b' })).toBe('播放曲目已变化，未调整进度')
  expect(player.ops.readPlaybackSession('a')!.position).toBeLessThan(5)
  expect(await send({ ...seek, trackId: 'a' })).toBeUndefined()
  expect(player.ops.readPlaybackSession('a')!.position).toBeGreaterThanOrEqual(90)
  await player.press('Escape')
  expect(await send(seek)).toBe('请先播放一首曲目')
  // A marker has started it, and the card that led has ended.
  void player.ops.playCue(player.card('b'), { kind: 'marker' })
  await player.advance(1)
  expect(await send({ ...seek, trackId: 'b' })).toBeUndefined()
  expect(player.ops.readPlaybackSession('b')!.position).toBeGreaterThanOrEqual(90)
})

test('phones hear of a stopped card until its fade has ended', async () => {
  const { player, send, shown } = await open()
  player.env.preferences.set({ escapeFadeOut: true, escapeFadeOutSeconds: 5 })
  await player.open('a')
  await player.advance(3)
  expect(await send({ type: 'stopEsc' })).toBeUndefined()
  const { position, ...fading } = await shown()
  expect(fading).toMatchObject({ playingTrackId: 'a', isPlaying: true, isFading: true })
  expect(position).toBeGreaterThan(2)
  await player.advance(5)
  expect(await shown()).toMatchObject({ playingTrackId: '', isPlaying: false, isFading: false })
})

test('a phone edits a text, sends a notice and switches the show', async () => {
  const { player, send } = await open()
  const edit = { type: 'editTextCue', projectId: 'show', trackId: 'words', text: 'New', baseText: 'Old' }
  expect(await send(edit)).toBeUndefined()
  expect(player.library.track('words')?.noteText).toBe('New')
  expect(await send(edit)).toBe('内容已在其他端修改，请重新载入后再保存')
  expect(await send({ type: 'notice-send', text: 'Hurry', durationMs: null })).toBeUndefined()
  expect(player.stage.notice.get()).toMatchObject({ text: 'Hurry', senderName: '手机遥控' })
  expect(await send({ type: 'notice-clear' })).toBeUndefined()
  expect(player.stage.notice.get()).toBeNull()
  expect(await send({ type: 'project', projectId: 'other' })).toBeUndefined()
  await player.advance(1)
  expect(player.store.get().activeProjectId).toBe('other')
  expect(await send({ type: 'select', projectId: 'show', trackId: 'a' })).toBe('演出列表已切换，请刷新后重试')
})

test('what is forbidden is told to phones before they try, and refused in the same words', async () => {
  const { player, send, shown } = await open()
  await player.ops.toggleShowLock()
  expect(await shown()).toMatchObject({ canEditTextCues: false, canSendNotice: true })
  expect(
    await send({ type: 'editTextCue', projectId: 'show', trackId: 'words', text: '', baseText: 'Old' }),
  ).toBe('当前状态不允许编辑文字卡，请在电脑上解锁或退出跟随')
  expect(await send({ type: 'project', projectId: 'show' })).toBeUndefined()
  expect(await send({ type: 'project', projectId: 'other' })).toBe('演出锁已开启，解锁后才能切换演出项目')

  player.guards.add({ remote: (action) => (action.startsWith('stop') ? null : { message: 'not now' }) })
  expect(await shown()).toMatchObject({
    canSendNotice: false,
    navigation: { next: { state: 'blocked' } },
  })
  expect(await send({ type: 'next' })).toBe('not now')
  expect(await send({ type: 'stopEsc' })).toBeUndefined()
})

test('a command that worked stays so when the news of it is lost', async () => {
  const { publishState, send } = await open()
  publishState.mockImplementation(() => {
    throw new Error('lost')
  })
  expect(await send({ type: 'volume', value: 0.2 })).toBeUndefined()
})

test('a cue to the assistants lets phones in', async () => {
  const { player } = await open()
  player.stage.sendStageAssistant(['words'])
  await player.advance(0.1)
  expect(player.remote.state.get().status.running).toBe(true)
  expect(player.store.get().infoNotice).toBe('台助提示已准备，正在开启扫码连接')
})

test('the stage display gets pictures while a phone watches, each lyric once', async () => {
  const { player, desktop } = await open()
  const frames: PhoneMonitorSnapshot[] = []
  let ok = false
  desktop.answer({ 'ombrixProRemote.publishMonitor': (frame) => ({ ok: ok && frames.push(frame) > 0 }) })
  player.lyrics.followHost({ lyricsEnabled: true })
  await player.open('a')
  await player.advance(1)
  desktop.emit('ombrixProRemote.onMonitorInterest', { active: true })
  await player.advance(0.3)
  ok = true
  await player.advance(1)
  const [first, ...others] = frames
  expect(first).toMatchObject({
    ...{ trackId: 'a', title: 'a', isPlaying: true, nextTitle: 'b', format: 'WAV' },
    ...{ lyrics: { id: lyrics('a').id }, duration: 180, outPoint: 180 },
  })
  expect(first!.waveform).toHaveLength(384)
  expect(others.length).toBeGreaterThan(5)
  expect(others.some((frame) => 'lyrics' in frame)).toBe(false)
  expect(player.engine.analysis.stats()).toMatchObject({ active: 1, meterActive: 1 })
  desktop.emit('ombrixProRemote.onMonitorInterest', { active: false })
  const count = frames.length
  await player.advance(1)
  expect(frames).toHaveLength(count)
  expect(player.engine.analysis.stats()).toMatchObject({ subscribers: 0, meterSubscribers: 0 })
})

test.each([
  [
    [0.1, 0.20004, Number.NaN, 2],
    [0.1, 0.2, 0, 1],
  ],
  [Array.from({ length: 768 }, (_, at) => (at % 2) / 2), new Array(384).fill(0.5)],
])('a phone draws the loudest of each stretch', (waveform, values) => {
  expect(phoneWaveform({ waveform })).toEqual(values)
})
