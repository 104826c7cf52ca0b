import { expect, it } from 'vitest'
import type { Category } from '#shared/show/records'
import { go, type TestPlayer, testLibrary, testShow } from '../../testing/player'

const room: Category = { id: 'room', name: 'Room', color: '#11a99a', isStandby: true }
const sequential = { sequential: true, sequentialCategoryId: 'category' }

it('plays a marked card on to its end, without its loop, and starts nothing after it', async () => {
  const cards = [
    { name: 'a', duration: 10, loop: true },
    { name: 'b', duration: 10 },
  ]
  const player = await go({ library: testLibrary([testShow(cards, sequential)]) })
  player.ops.chooseCategory('category')
  await player.open('a')
  await player.advance(13)
  player.ops.changeStopAfterPlaying(['a'], true)
  await player.advance(5)
  expect(player.heard()).toEqual({ a: 1 })
  await player.advance(5)
  expect(player.heard()).toEqual({})
  expect(player.store.get().stopAfterPlayingIds).toEqual([])
})

it('lets a sounding card be heard as it is edited', async () => {
  const player = await go({ cards: [{ name: 'a', duration: 60 }] })
  await player.open('a')
  player.ops.updateTracksById(['a'], { volumeRatio: 50, playbackRate: 2 })
  await player.advance(1)
  expect(player.heard()).toEqual({ a: 0.5 })
  expect(player.media('a').currentTime).toBeCloseTo(2, 0)
  player.ops.updateTracksById(['a'], { cueOut: 20 })
  await player.advance(10)
  expect(player.heard()).toEqual({})
})

it('fades in up to where its fade-out begins, at whatever moment it starts', async () => {
  const player = await go({ cards: [{ name: 'a', cueOut: 5, fadeIn: 2, fadeOut: 4 }] })
  for (let start = 0; start < 25; start++) {
    await player.advance(0.1371 * start)
    await player.open('a')
    await player.advance(0.45)
    expect(player.heard().a).toBeCloseTo(0.5, 1)
    player.ops.stopAll()
  }
})

it('plays at the speed that it got in the moment of its start, from its first moment on', async () => {
  const player = await go({ cards: [{ name: 'a', duration: 60, fadeIn: 1 }] })
  player.ops.handlePlayTrack(player.card('a'))
  player.ops.updateTracksById(['a'], { playbackRate: 2 })
  const speeds = new Set<number>()
  while (player.heard().a !== 1) {
    await player.advance(0.005)
    const { paused, playbackRate } = player.media('a')
    if (!paused) speeds.add(playbackRate)
  }
  expect([...speeds]).toEqual([2])
})

it('is heard where it is put, though its fade-out is longer than the card', async () => {
  const player = await go({ cards: [{ name: 'a', duration: 180, cueOut: 4, fadeOut: 10 }] })
  await player.open('a')
  player.ops.seekTo(1 / 180)
  await player.advance(0.15)
  expect(player.heard().a).toBeCloseTo((3 / 4) ** 2, 1)
})

it('takes the playhead along when the in point passes it, and leaves it alone otherwise', async () => {
  const player = await go({ cards: [{ name: 'a', duration: 300 }] })
  await player.open('a')
  await player.advance(10)
  const position = () => Math.round(player.media('a').currentTime)
  player.ops.updateStageCueRange('a', 'in', 5)
  expect(position()).toBe(10)
  // Dragged while it sounds: the decoder moves in silence, once for all moves of the hand before that.
  for (const point of [38, 39, 40]) player.ops.updateStageCueRange('a', 'in', point)
  expect(position()).toBe(10)
  await player.advance(0.1)
  expect(position()).toBe(40)
  await player.press('Space')
  player.ops.seekTo(0.5)
  player.ops.updateStageCueRange('a', 'in', 60)
  await player.press('Space')
  await player.advance(1)
  expect(position()).toBe(61)
})

it('a card that fades out goes on to its silence, wherever its in point is put', async () => {
  const player = await go({ cards: [{ name: 'a', duration: 300 }] })
  await player.open('a')
  await player.advance(10)
  player.ops.fadeStopAll(4)
  await player.advance(1)
  player.ops.updateStageCueRange('a', 'in', 60)
  await player.advance(1)
  expect(player.heard().a).toBeCloseTo(0.25, 1)
  await player.advance(2.5)
  expect(player.heard()).toEqual({})
  expect(player.store.get().playingIds).toEqual([])
})

it('goes to no standby room when the out point is put onto the playhead', async () => {
  const show = testShow([
    { name: 'a', duration: 60, jumpToStandby: true, standbyCategoryId: 'room' },
    { name: 'wait', categoryId: 'room' },
  ])
  const play = async (out: number) => {
    const player = await go({ library: testLibrary([{ ...show, categories: [...show.categories, room] }]) })
    await player.open('a')
    await player.advance(30)
    player.ops.updateStageCueRange('a', 'out', out)
    await player.advance(5)
    return player.heard()
  }
  expect(await play(20)).toEqual({})
  expect(await play(33)).toEqual({ wait: 1 })
})

it('changes no card under the show lock', async () => {
  const player = await go({ cards: [{ name: 'a', waveformMarkers: [1] }, { name: 'b' }] })
  await player.ops.toggleShowLock()
  const before = player.store.get()
  player.ops.updateTracksById(['a'], { cardColor: '#112233' })
  player.ops.updateStageCueRange('a', 'in', 5)
  player.ops.changeStopAfterPlaying(['a'], true)
  player.ops.addStageMarker('a', 5)
  player.ops.clearStageMarkers('a')
  player.ops.linkStageMarker('a', 1, 'b')
  expect(player.store.get()).toBe(before)
})

const three = ['a', 'b', 'c'].map((name) => ({ name, duration: 5 }))
const order = async (player: TestPlayer, seconds: number) => {
  const heard: string[] = []
  for (let at = 0; at < seconds; at += 5) {
    await player.advance(5)
    heard.push(Object.keys(player.heard()).join('+') || '-')
  }
  return heard.join(' ')
}

it('plays the selected cards in turn, or the whole list, from the moment it is switched on', async () => {
  const player = await go({ cards: three })
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.selectManyTracks(['a', 'c'])
  player.ops.setSequentialPlay(true)
  expect(player.store.get().infoNotice).toBe('部分顺序播放已开启：仅播放选中的 2 首音乐')
  expect(await order(player, 10)).toBe('c a')
  player.ops.selectManyTracks(['a'])
  player.ops.setSequentialPlay(true)
  expect(await order(player, 10)).toBe('b c')
  player.ops.setSequentialPlay(false)
  expect(await order(player, 5)).toBe('-')
})

it('leaves a running sequence alone when another view is switched', async () => {
  const second: Category = { id: 'second', name: 'Second', color: '#11a99a' }
  const show = testShow([...three, { name: 'x', categoryId: 'second' }, { name: 'y', categoryId: 'second' }])
  const player = await go({
    library: testLibrary([{ ...show, ...sequential, categories: [...show.categories, second] }]),
  })
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.chooseCategory('second')
  player.ops.setSequentialPlay(true)
  expect(await order(player, 15)).toBe('b c a')
})

it('draws a link from a marker, and takes it away with the marker', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }] })
  const { addStageMarker, linkStageMarker, removeStageMarker, unlinkStageMarker } = player.ops
  addStageMarker('a', 12.34567)
  linkStageMarker('a', 12.346, 'b')
  expect(player.card('a').waveformMarkerLinks).toEqual([{ time: 12.346, targetId: 'b' }])
  expect(player.card('b').solo).toBe(false)
  addStageMarker('b', 1)
  linkStageMarker('b', 1, 'a')
  expect(player.store.get().errorNotice).toBe('此连接会形成循环，请选择其他音乐')
  unlinkStageMarker('a', 12.346)
  expect(player.card('a')).not.toHaveProperty('waveformMarkerLinks')
  linkStageMarker('a', 12.346, 'b')
  removeStageMarker('a', 12.346)
  expect(player.card('a')).not.toHaveProperty('waveformMarkerLinks')
  expect(player.card('a')).not.toHaveProperty('waveformMarkers')
})
