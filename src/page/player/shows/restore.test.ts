import { expect, it } from 'vitest'
import { mediaAddress } from '#shared/media/address'
import type { ImportedMedia } from '#shared/media/records'
import { createProgram } from '../../program'
import { createTestAudio } from '../../testing/audio-host'
import { createTestDesktop } from '../../testing/desktop'
import { createTestEnv } from '../../testing/env'
import { createTestMidi } from '../../testing/midi'
import { go, testLibrary, testShow } from '../../testing/player'

const media = (letter: string) => letter.repeat(64)
const asset = (duration: number) => ({
  ok: true as const,
  asset: {
    duration,
    formatLabel: 'WAV',
    waveform: new Array(512).fill(0.5),
    cacheHit: false,
    needsPreparation: false,
    needsSeekIndex: false,
  },
})

it('repairs what it brings back, and opens what was open', async () => {
  const show = testShow([
    { name: 'gone', src: 'blob:https://show.test/1' },
    { name: 'shorter', cueIn: 200, cueOut: 0 },
  ])
  const other = { ...testShow([]), id: 'other' }
  const library = testLibrary([other, show], {
    activeProjectId: 'show',
    activeCategoryId: 'category',
    selectedId: 'shorter',
    volume: 150,
    uiScale: 105,
    outputDeviceId: '',
  })
  const player = await go({ library })
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'show',
    activeCategoryId: 'category',
    selection: { primaryId: 'shorter' },
    volume: 100,
    uiScale: 100,
    outputDeviceId: 'default',
  })
  expect(player.card('gone')).toMatchObject({ status: 'error', error: '素材文件未连接，请重新导入' })
  expect(player.card('shorter')).toMatchObject({ status: 'ready', cueIn: 180, cueOut: 180 })
})

it('tells that an older version was opened until that is read, whatever goes wrong meanwhile', async () => {
  const library = testLibrary([testShow([{ name: 'song' }])])
  const updatedAt = new Date(2026, 0, 31, 20, 5).toISOString()
  const desktop = createTestDesktop(null, {
    'ombrixDesktop.loadState': () => ({ version: 1, data: library, updatedAt, insteadOf: 'unusable' }),
  })
  const player = await go({ desktop: desktop.bridge })
  const notice = () => player.store.get().errorNotice
  player.ops.notify('no output', 'error')
  expect(notice()).toBe('no output')
  await player.advance(60)
  expect(notice()).toMatch('已打开备份（保存时间：2026-01-31 20:05）')
  player.ops.closeNotice('error')
  expect(notice()).toBeNull()
})

it('checks the open show in the background, and at once what should play', async () => {
  const cards = ['a', 'b', 'c', 'd'].map((name) => ({ name, mediaId: media(name), src: undefined }))
  const elsewhere = { ...testShow([{ name: 'e', mediaId: media('e'), src: undefined }]), id: 'other' }
  const asked: string[] = []
  const waiting = new Map<string, () => void>()
  const desktop = createTestDesktop(testLibrary([testShow(cards), elsewhere]), {
    'ombrixDesktop.inspectAudioAsset': (id, options) => {
      asked.push(`${id[0]}${options?.background ? '' : '!'}`)
      return new Promise((resolve) => waiting.set(id[0]!, () => resolve(asset(180))))
    },
  })
  const player = await go({ desktop: desktop.bridge })
  expect(asked).toEqual(['a', 'b'])
  await player.open('d')
  waiting.get('a')!()
  await player.advance(0.1)
  expect(asked).toEqual(['a', 'b', 'd!'])
  waiting.get('d')!()
  await player.advance(0.5)
  expect(player.store.get().playingId).toBe('d')
  expect(player.card('c').status).toBe('checking')
})

it('a card that was copied before its check is checked itself, and plays', async () => {
  const cards = ['a', 'b', 'c'].map((name) => ({ name, mediaId: media(name), src: undefined }))
  const waiting: (() => void)[] = []
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.inspectAudioAsset': () =>
      new Promise((resolve) => waiting.push(() => resolve(asset(180)))),
  })
  const player = await go({ desktop: desktop.bridge })
  player.select('c')
  await player.press('Mod+KeyD')
  for (let left = 4; left > 0; left--) {
    for (const end of waiting.splice(0)) end()
    await player.advance(0.1)
  }
  const { tracks } = player.store.get().projects[0]!
  expect(tracks.map(({ status }) => status)).toEqual(['ready', 'ready', 'ready', 'ready'])
  await player.open(tracks.find(({ id }) => !['a', 'b', 'c'].includes(id))!.id)
  await player.advance(0.5)
  expect(player.store.get().playingIds).toHaveLength(1)
})

it('a card that was copied to another show before its check can play there, which plans and phones ask', async () => {
  const card = { name: 'a', mediaId: media('a'), src: undefined }
  const shows = [testShow([card]), testShow([], { id: 'other' })]
  const desktop = createTestDesktop(testLibrary(shows), {
    'ombrixDesktop.inspectAudioAsset': () => new Promise(() => {}),
  })
  const player = await go({ desktop: desktop.bridge })
  player.ops.dropTracksToSidebar('show', ['a'], 'other', 'category', true)
  const [copy] = player.store.get().projects[1]!.tracks
  expect(player.ops.canPlay(copy!)).toBe(true)
})

it('checks first what is on screen, which the library reports while the show is still being drawn', async () => {
  const names = ['a', 'b', 'c', 'd', 'e', 'f']
  const env = createTestEnv()
  const asked: string[] = []
  const cards = names.map((name) => ({ name, mediaId: media(name), src: undefined }))
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.inspectAudioAsset': (id) => {
      asked.push(id[0]!)
      return new Promise((resolve) => void env.timer(200, () => resolve(asset(180))))
    },
  })
  const player = createProgram({
    audio: createTestAudio(env.clock),
    midi: createTestMidi().host,
    env,
    desktop: desktop.bridge,
  })
  const stop = player.store.subscribe(() => {
    if (player.store.get().projects[0]!.tracks.length === 0) return
    stop()
    player.ops.setResourceVisibleTrackIds(['d', 'e', 'f'])
  })
  await env.advance(2)
  expect(asked).toEqual(['d', 'e', 'f', 'a', 'b', 'c'])
})

it.each([
  ['plays as it is', { duration: 180 }, { mediaId: media('a'), seekIndexPending: false }],
  ['needs a copy, which waits for the music to end', { needsPreparation: true }, { mediaId: media('f') }],
  ['is damaged, which is told after the music', null, { status: 'error' }],
])('a card sounds at once, though its check takes long; its file %s', async (_name, found, checked) => {
  const finish: (() => void)[] = []
  const bad = { ok: false as const, error: { code: 'invalid_audio' as const, message: 'damaged' } }
  const answer = found ? { ok: true as const, asset: { ...asset(180).asset, ...found } } : bad
  const copy = { id: media('f'), url: mediaAddress(media('f')), extension: '.wav' } as ImportedMedia
  const show = testShow([{ name: 'a', mediaId: media('a'), src: undefined, fadeOut: 0 }])
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': (id) =>
      id === media('f') ? asset(180) : new Promise((resolve) => finish.push(() => resolve(answer))),
    'ombrixDesktop.prepareAudioPlayback': () => ({ ok: true, asset: copy }),
  })
  const player = await go({ desktop: desktop.bridge })
  // The click of a double click has asked for the card already.
  player.select('a')
  await player.open('a')
  await player.advance(0.2)
  expect(player.store.get().playingIds).toEqual(['a'])

  for (const end of finish) end()
  await player.advance(1)
  expect(player.card('a')).toMatchObject({ status: 'ready', mediaId: media('a') })
  await player.press('Space')
  await player.advance(1)
  // Whoever plays it next must not wait for an answer that waits for him.
  expect(player.ops.isRestoredResourcePending('a')).toBe(false)
  await player.press('Space')
  await player.advance(1)
  expect(player.store.get().playingIds).toEqual(['a'])
  await player.press('Escape')
  await player.advance(1)
  expect(player.card('a')).toMatchObject(checked)
})

it('a place that was chosen on a silent card outlasts a late check that finds another file for it', async () => {
  let finish = () => {}
  const copy = { id: media('f'), url: mediaAddress(media('f')), extension: '.wav' } as ImportedMedia
  const show = testShow([{ name: 'a', mediaId: media('a'), src: undefined, fadeOut: 0 }])
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': (id) =>
      id === media('f')
        ? asset(180)
        : new Promise((resolve) => {
            finish = () => resolve({ ok: true, asset: { ...asset(180).asset, needsPreparation: true } })
          }),
    'ombrixDesktop.prepareAudioPlayback': () => ({ ok: true, asset: copy }),
  })
  const player = await go({ desktop: desktop.bridge })
  await player.open('a')
  await player.advance(0.5)
  await player.press('Escape')
  player.select('a')
  player.ops.seekTo(0.5)
  finish()
  await player.advance(3)
  await player.press('Enter')
  await player.advance(1)
  expect(player.media('a').currentTime).toBeCloseTo(91, 0)
})

it('a start that was stopped during its check stays silent', async () => {
  let finish = () => {}
  const show = testShow([{ name: 'a', mediaId: media('a'), src: undefined }])
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': () =>
      new Promise((resolve) => {
        finish = () => resolve(asset(180))
      }),
  })
  const player = await go({ desktop: desktop.bridge })
  await player.open('a')
  await player.press('Space')
  finish()
  await player.advance(1)
  expect(player.heard()).toEqual({})
  expect(player.store.get()).toMatchObject({ infoNotice: null, errorNotice: null })
  await player.press('Space')
  await player.advance(1)
  expect(player.store.get().playingId).toBe('a')
})

it('a card that was asked for is not lost when a sequence goes on during its check', async () => {
  let finish = () => {}
  const cards = ['a', 'b', 'c'].map((name) => ({ name, mediaId: media(name), src: undefined, cueOut: 3 }))
  const show = testShow(cards, { sequential: true, sequentialCategoryId: 'category' })
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': (id) =>
      id === media('c')
        ? new Promise((resolve) => {
            finish = () => resolve(asset(180))
          })
        : asset(180),
  })
  const player = await go({ desktop: desktop.bridge })
  player.audio.files.set(mediaAddress(media('c')), { errorCode: 4 })
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(2)
  await player.open('c')
  await player.advance(2)
  expect(player.store.get()).toMatchObject({ playingIds: [], startingIds: ['c'] })
  player.audio.files.delete(mediaAddress(media('c')))
  finish()
  await player.advance(0.5)
  expect(player.store.get()).toMatchObject({ playingIds: ['c'], startingIds: [] })
})

async function withCheckPutOff() {
  const answers = [{ ok: false as const, error: { code: 'preparation_deferred' as const, message: '' } }]
  const show = testShow([{ name: 'a', mediaId: media('a'), src: undefined }])
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': () => answers.pop() ?? asset(180),
  })
  const player = await go({ desktop: desktop.bridge })
  expect(player.card('a').status).toBe('checking')
  return player
}

it('goes on with checks that the desktop side put off once the show is unlocked', async () => {
  const player = await withCheckPutOff()
  await player.ops.toggleShowLock()
  await player.ops.toggleShowLock()
  await player.advance(0.5)
  expect(player.card('a').status).toBe('ready')
})

it('a card on screen is ready although its check was put off, which follows later', async () => {
  const player = await withCheckPutOff()
  player.ops.setResourceVisibleTrackIds(['a'])
  await player.advance(0.2)
  expect(player.card('a')).toMatchObject({ status: 'ready', seekIndexPending: true })
  await player.ops.toggleShowLock()
  await player.ops.toggleShowLock()
  await player.advance(0.5)
  expect(player.card('a')).toMatchObject({ status: 'ready', seekIndexPending: false })
})

it('a card jumps to a song of the standby room whose check was put off, too', async () => {
  const card = (name: string, fields: object) => ({ name, mediaId: media(name), src: undefined, ...fields })
  const jumping = card('a', { jumpToStandby: true, standbyCategoryId: 'room' })
  const show = testShow([jumping, card('b', { categoryId: 'room' })])
  const room = { id: 'room', name: 'Room', color: '#11a99a', isStandby: true }
  const library = testLibrary([{ ...show, categories: [...show.categories, room] }])
  const desktop = createTestDesktop(library, {
    'ombrixDesktop.inspectAudioAsset': (_id, options) =>
      options?.background ? { ok: false, error: { code: 'preparation_deferred', message: '' } } : asset(5),
  })
  const files = new Map(['a', 'b'].map((name) => [mediaAddress(media(name)), 5]))
  const player = await go({ desktop: desktop.bridge, files })
  await player.open('a')
  await player.advance(6)
  expect(player.store.get().playingIds).toEqual(['b'])
})

it('checks ahead what follows, also when that was moved behind the playing card just now', async () => {
  const cards = ['a', 'b', 'c', 'd'].map((name) => ({ name, mediaId: media(name), src: undefined }))
  const show = testShow(cards, { sequential: true, sequentialCategoryId: 'category' })
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': (_id, options) =>
      options?.background ? { ok: false, error: { code: 'preparation_deferred', message: '' } } : asset(180),
  })
  const player = await go({ desktop: desktop.bridge })
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(0.5)
  expect(player.card('d').status).toBe('checking')
  player.ops.reorderOrCopyTracks(['d'], 'a', 'after', false)
  await player.advance(0.5)
  expect(player.card('d').status).toBe('ready')
})

it('tries a check again that the desktop side put off while music played', async () => {
  const player = await withCheckPutOff()
  expect(player.derived.nextCard()).toMatchObject({ title: 'a', state: 'ready' })
  await player.open('a')
  await player.advance(0.5)
  expect(player.store.get().playingId).toBe('a')
})

it.each(['native_worker_unavailable', 'preparation_deferred'] as const)(
  'a card plays that the browser can play, though the tool that checks it can’t run, after %s',
  async (first) => {
    const codes = [first]
    const desktop = createTestDesktop(
      testLibrary([testShow([{ name: 'a', mediaId: media('a'), src: undefined }])]),
      {
        'ombrixDesktop.inspectAudioAsset': () => ({
          ok: false,
          error: { code: codes.pop() ?? 'native_worker_unavailable', message: 'no tool' },
        }),
      },
    )
    const player = await go({ desktop: desktop.bridge })
    await player.open('a')
    await player.advance(0.2)
    expect(player.store.get()).toMatchObject({ playingIds: ['a'], errorNotice: null })
  },
)

it('“next” goes on to a card that the browser can play, though the tool that checks it can’t run', async () => {
  const cards = ['a', 'b'].map((name) => ({ name, mediaId: media(name), src: undefined }))
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.inspectAudioAsset': () => ({
      ok: false,
      error: { code: 'native_worker_unavailable', message: 'no tool' },
    }),
  })
  const player = await go({ desktop: desktop.bridge })
  await player.open('a')
  await player.advance(1)
  void player.ops.navigateTrack(1)
  await player.advance(1)
  expect(player.store.get().playingIds).toEqual(['b'])
})
