import { expect, it, vi } from 'vitest'
import { playbackClock } from '../../audio/clock'
import { createTestDesktop } from '../../testing/desktop'
import { TestMedia } from '../../testing/media'
import { go, testLibrary, testShow } from '../../testing/player'

it('plays a card from its in point to its out point, with its fades', async () => {
  const song = { name: 'song', duration: 60, fadeIn: 2, fadeOut: 4, cueIn: 10, cueOut: 30 }
  const player = await go({ cards: [song] })
  await player.open('song')
  await player.advance(1)
  expect(player.heard().song).toBeCloseTo(0.5, 1)
  await player.advance(2)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.media('song').currentTime).toBeCloseTo(13, 0)
  // Half-way through the fall, which is steep at first.
  await player.advance(15)
  expect(player.heard().song).toBeCloseTo(0.25, 1)
  await player.advance(2.5)
  expect(player.heard()).toEqual({})
  expect(player.media('song').currentTime).toBe(10)
  expect(player.store.get().playingIds).toEqual([])
  expect(player.card('song').hasPlayed).toBe(true)
})

it('pauses with Space and goes on at the same place', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  await player.advance(5)
  await player.press('Space')
  const at = player.media('song').currentTime
  expect(player.heard()).toEqual({})
  await player.advance(3)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.media('song').currentTime).toBeCloseTo(at + 1, 1)
})

it('starts a sounding card anew from its first sample, after what sounded has died away', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  await player.advance(5)
  const { audio, envelope } = player.engine.decks.get('song')!
  player.ops.handlePlayTrack(player.card('song'))
  await player.advance(0.002)
  expect(envelope.gain.value).toBeCloseTo(0.5, 1)
  expect(player.store.get().playingIds).toEqual(['song'])
  while (audio.currentTime === 0) await player.advance(0.001)
  expect(envelope.gain.value).toBe(1)
})

it('a solo card fades the others out, but only once it sounds', async () => {
  const player = await go({
    cards: [
      { name: 'old', fadeOut: 2, solo: false },
      { name: 'layer', fadeOut: 2, solo: false },
      { name: 'new' },
    ],
  })
  await player.open('old')
  await player.open('layer')
  expect(player.heard()).toEqual({ old: 1, layer: 1 })
  await player.open('new')
  await player.advance(1)
  const during = player.heard()
  expect(during.new).toBe(1)
  expect(during.old).toBeLessThan(0.5)
  expect(during.old).toBeGreaterThan(0)
  await player.advance(1.1)
  expect(player.heard()).toEqual({ new: 1 })
  expect(player.store.get().playingId).toBe('new')
})

it('a card that is layered before the solo card sounds stays, and if it fails the solo card has the transport', async () => {
  const player = await go({ cards: [{ name: 'old' }, { name: 'solo' }, { name: 'layer', solo: false }] })
  const both = async () => {
    await player.open('old')
    player.ops.handlePlayTrack(player.card('solo'))
    player.ops.handlePlayTrack(player.card('layer'))
    await player.advance(0.5)
    return { heard: Object.keys(player.heard()), primary: player.store.get().playingId }
  }
  expect(await both()).toEqual({ heard: ['solo', 'layer'], primary: 'layer' })
  await player.press('Escape')
  player.media('layer').fail(4)
  player.audio.files.set(player.card('layer').src!, { errorCode: 4 })
  expect(await both()).toEqual({ heard: ['solo'], primary: 'solo' })
})

it('a layered card that a solo card stops in the middle of its restart no longer counts as playing', async () => {
  const layered = ['once more', 'another'].map((name) => ({ name, solo: false }))
  const player = await go({ cards: [...layered, { name: 'looked at' }, { name: 'solo' }] })
  await player.open('once more')
  player.select('looked at')
  await player.advance(1)
  for (const name of ['once more', 'another', 'solo']) {
    player.ops.handlePlayTrack(player.card(name))
    await player.advance(0.001)
  }
  await player.advance(1)
  expect(player.heard()).toEqual({ solo: 1 })
  expect(player.store.get().playingIds).toEqual(['solo'])
})

it('refuses a sixth card and says so', async () => {
  const names = ['1', '2', '3', '4', '5', '6']
  const player = await go({ cards: names.map((name) => ({ name, solo: false })) })
  for (const name of names) await player.open(name)
  expect(Object.keys(player.heard())).toEqual(names.slice(0, 5))
  expect(player.store.get().infoNotice).toMatch('最多同时播放5首音乐')
})

it('loops between its points, with the fade-in on every pass', async () => {
  const player = await go({ cards: [{ name: 'song', cueIn: 10, cueOut: 14, loop: true, fadeIn: 1 }] })
  await player.open('song')
  await player.advance(9)
  expect(player.heard()).toEqual({ song: 1 })
  const position = player.media('song').currentTime
  expect(position).toBeGreaterThan(10)
  expect(position).toBeLessThan(12)
})

it.each([60, 30])('ends a card that leaves nothing to hear at %i s, though it loops', async (at) => {
  const player = await go({ cards: [{ name: 'song', duration: 60, cueIn: at, cueOut: at, loop: true }] })
  await player.open('song')
  await player.advance(3)
  expect(player.heard()).toEqual({})
  expect([player.store.get().playingIds, player.ops.isMainOutputInUse()]).toEqual([[], false])
})

it('starts where the waveform of the silent card was clicked', async () => {
  const player = await go({ cards: [{ name: 'song', duration: 100 }] })
  player.select('song')
  player.ops.seekTo(0.5)
  await player.press('Enter')
  await player.advance(1)
  expect(player.media('song').currentTime).toBeCloseTo(51, 0)
  // The choice was for one start.
  await player.press('Enter')
  await player.advance(1)
  expect(player.media('song').currentTime).toBeCloseTo(1, 0)
})

it('seeks a sounding card without a jump in its level', async () => {
  const player = await go({ cards: [{ name: 'song', duration: 100 }] })
  await player.open('song')
  await player.advance(1)
  player.ops.seekTo(0.8)
  await player.advance(0.012)
  expect(player.heard().song ?? 0).toBeLessThan(0.6)
  expect(player.media('song').currentTime).toBeLessThan(2)
  await player.advance(0.5)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.media('song').currentTime).toBeCloseTo(80.5, 0)
})

it('tells of a decoder that gives up, and lets the next start heal the card', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  player.media('song').fail(3)
  await player.advance(0.1)
  expect(player.store.get().errorNotice).toBe('"song"播放中断，请检查音频输出或重新点击播放')
  expect(player.store.get().playbackFailures.has('song')).toBe(true)
  await player.open('song')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.store.get().playbackFailures.size).toBe(0)
})

it('a pause that nobody asked for keeps the place', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  await player.advance(5)
  player.media('song').pause()
  await player.advance(0.1)
  expect(player.store.get().errorNotice).toMatch('播放意外暂停')
  await player.press('Space')
  await player.advance(1)
  expect(player.media('song').currentTime).toBeCloseTo(6, 0)
})

it('needs neither a frame nor an answer of the desktop side to sound', async () => {
  const show = testShow([{ name: 'song', mediaId: 'a'.repeat(64) }])
  const desktop = createTestDesktop(testLibrary([show]))
  const player = await go({ desktop: desktop.bridge })
  desktop.fallSilent()
  player.env.frame = () => () => {}
  player.select('song')
  await player.press('Enter')
  await player.advance(0.1)
  expect(Object.values(player.audio.heard())).toEqual([1])
})

it('a card that begins inside its song is not played before the song is open', async () => {
  const player = await go({ cards: [{ name: 'song', cueIn: 10 }] })
  const { play } = TestMedia.prototype
  const states: number[] = []
  vi.spyOn(TestMedia.prototype, 'play').mockImplementation(function (this: TestMedia) {
    states.push(this.readyState)
    return play.call(this)
  })
  void player.ops.playCue(player.card('song'))
  await player.advance(0.1)
  vi.restoreAllMocks()
  expect([states, player.heard()]).toEqual([[4], { song: 1 }])
})

it('changes nothing in the window while it plays on', async () => {
  const player = await go({ cards: [{ name: 'song', fadeIn: 1 }] })
  await player.open('song')
  await player.advance(0.5)
  const redrawn = vi.fn()
  player.store.subscribe(redrawn)
  await player.advance(10)
  expect(redrawn).not.toHaveBeenCalled()
  expect(playbackClock.getPrimary()).toBeCloseTo(10.5, 0)
})

it('a card that can’t play is refused before it takes the place of the one that starts', async () => {
  const player = await go({ cards: [{ name: 'good' }, { name: 'broken' }] })
  player.ops.patchTrack('broken', { status: 'error', error: 'the file is gone' })
  for (const name of ['good', 'broken']) {
    player.select(name)
    player.commands.onEnter()
  }
  await player.advance(0.5)
  expect(player.heard()).toEqual({ good: 1 })
  expect(player.store.get().errorNotice).toBe('the file is gone')
})

it('a disk that doesn’t answer is told after a while, and what sounds plays on', async () => {
  const player = await go({ cards: [{ name: 'old' }, { name: 'hangs' }] })
  player.select('hangs')
  await player.advance(0.2)
  await player.open('old')
  player.media('hangs').stall(true)
  await player.open('hangs')
  await player.advance(7.5)
  expect(player.store.get().errorNotice).toBeNull()
  await player.advance(0.5)
  expect(player.store.get().errorNotice).toBe('"hangs"播放失败：素材 8 秒内没有响应')
  expect(player.heard()).toEqual({ old: 1 })
})

it('the card that was selected last stands ready for the first cue of the evening', async () => {
  const show = testShow([{ name: 'song', mediaId: 'a'.repeat(64) }])
  const desktop = createTestDesktop(testLibrary([show], { selectedId: 'song' }))
  const player = await go({ desktop: desktop.bridge })
  expect(player.engine.decks.get('song')?.audio.readyState).toBe(4)
})
