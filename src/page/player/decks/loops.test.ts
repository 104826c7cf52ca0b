import { expect, it, vi } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { TestMedia } from '../../testing/media'
import { go, type TestCard, testLibrary, testShow } from '../../testing/player'

const SONG = 'a'.repeat(64)
const OTHER = 'b'.repeat(64)

/** A desktop half whose server repeats every file, as soon as the test lets it. */
async function looping(card: Omit<TestCard, 'name'>, ready: Promise<unknown> = Promise.resolve()) {
  let asked = 0
  const cards = [
    { name: 'song', mediaId: SONG, cueIn: 10, cueOut: 14, ...card },
    { name: 'other', mediaId: OTHER, solo: false, cueOut: 1 },
  ]
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.prepareLoop': async (_, original) => {
      asked += 1
      if (card.originalMediaId) expect(original).toBe(card.originalMediaId)
      await ready
      return { sampleRate: 48_000, frames: 180 * 48_000, seekLag: 0 }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  player.select('song')
  await player.advance(0.5)
  const deck = () => player.engine.decks.get('song')!
  return {
    player,
    deck,
    /** How often the desktop half was asked to make the loop ready. */
    asked: () => asked,
    /** How loud the card is, every few milliseconds. */
    async levels(seconds: number) {
      const levels: number[] = []
      for (let at = 0; at < seconds; at += 0.004) {
        await player.advance(0.004)
        levels.push(player.heard()[`/media/${SONG}`] ?? 0)
      }
      return levels
    },
  }
}

it('a loop turns without the page, and its markers start their cards in every pass', async () => {
  const links = { waveformMarkers: [11], waveformMarkerLinks: [{ time: 11, targetId: 'other' }] }
  const { player, deck, levels } = await looping({ loop: true, ...links })
  let started = 0
  player.moments.on('sounding', ({ id }) => {
    started += Number(id === 'other')
  })
  await player.open('song')
  const { audio } = deck()
  expect(new Set(await levels(10))).toEqual(new Set([1]))
  expect(audio.currentTime).toBeCloseTo(10, 0)
  expect(deck().position).toBeCloseTo(12, 0)
  expect(started).toBe(3)
})

it('a copy is repeated as the music that it was made from, also where a host has sent both', async () => {
  const { player, deck } = await looping({ loop: true, originalMediaId: OTHER })
  await player.open('song')
  expect(deck().audio.src).toContain('?loop=')
})

it.each([true, false])('fades belong to each pass, also when loop is %s at first', async (loop) => {
  const { player, levels } = await looping({ loop, fadeIn: 1, fadeOut: 1 })
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  const heard = await levels(8.4)
  const at = (seconds: number) => heard[Math.round((seconds - 0.05) / 0.004)]
  expect([at(0.5), at(2), at(3.5), at(4.5), at(6), at(7.5)]).toEqual([
    expect.closeTo(0.5, 1),
    1,
    expect.closeTo(0.25, 1),
    expect.closeTo(0.5, 1),
    1,
    expect.closeTo(0.25, 1),
  ])
})

it.each([
  ['at its out point', 2, 4],
  ['one pass later when that is too close', 3.94, 8],
])('a loop that is switched off ends %s', async (_, when, end) => {
  const { player, levels } = await looping({ loop: true })
  await player.open('song')
  await player.advance(when)
  player.ops.patchTrack('song', { loop: false })
  const heard = await levels(10)
  expect(0.05 + when + heard.filter((level) => level > 0.5).length * 0.004).toBeCloseTo(end, 1)
  expect(player.store.get().playingIds).toEqual([])
})

it('a loop that is switched on while the card sounds takes over at the turn, without a hole', async () => {
  const { player, deck, levels } = await looping({})
  await player.open('song')
  await player.advance(1)
  player.ops.patchTrack('song', { loop: true })
  expect(new Set(await levels(5))).toEqual(new Set([1]))
  expect(deck().audio.src).toBe(`/media/${SONG}?loop=480000-672000`)
  expect(deck().position).toBeCloseTo(12, 0)
  expect(player.store.get().playingIds).toEqual(['song'])
})

it('a loop takes over at the very frame, though the clock of a media element lags behind now and then', async () => {
  const { player, deck } = await looping({})
  await player.open('song')
  await player.advance(1)
  const context = player.engine.audioContext!
  const from = deck().position - context.currentTime
  const exact = Object.getOwnPropertyDescriptor(TestMedia.prototype, 'currentTime')!
  const last = { look: 0, lag: 0 }
  const clock = vi.spyOn(TestMedia.prototype, 'currentTime', 'get').mockImplementation(function (
    this: TestMedia,
  ) {
    const look = context.currentTime
    if (look !== last.look) last.lag = look > last.look + 0.005 ? 0.002 : 0
    last.look = look
    return exact.get!.call(this) - last.lag
  })
  player.ops.patchTrack('song', { loop: true })
  await player.advance(6)
  clock.mockRestore()
  const played = from + context.currentTime - 10
  expect(deck().position).toBeCloseTo(10 + (played % 4), 4)
})

it('a moved out point ends the running pass, and the next one has the new range', async () => {
  const { player, deck, levels } = await looping({ loop: true })
  await player.open('song')
  await player.advance(1)
  player.ops.updateStageCueRange('song', 'out', 13)
  expect(new Set(await levels(2.5))).toEqual(new Set([1]))
  expect(deck().audio.src).toMatch('480000-624000')
  expect(deck().position).toBeCloseTo(10.5, 0)
  // Dragged over the playhead, it turns the card back at once.
  await player.advance(2)
  player.ops.updateStageCueRange('song', 'out', 11)
  await player.advance(0.3)
  expect(deck().position).toBeLessThan(11)
  expect(player.heard()).toEqual({ [`/media/${SONG}`]: 1 })
})

it('a loop that is started anew while it sounds begins and turns at its new points', async () => {
  const { player, deck } = await looping({ loop: true })
  await player.open('song')
  await player.advance(1)
  player.ops.patchTrack('song', { cueIn: 5, cueOut: 17 })
  await player.advance(1)
  await player.open('song')
  await player.advance(11)
  expect(deck().position).toBeCloseTo(16, 0)
})

it('a card whose loop was just switched on is started anew without waiting for another file', async () => {
  const { player, deck } = await looping({})
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(0.1)
  const { audio } = deck()
  await player.open('song')
  expect(deck().audio).toBe(audio)
})

it('the fades of a loop go along with its out point', async () => {
  const { player, deck } = await looping({ loop: true, fadeIn: 1 })
  await player.open('song')
  await player.advance(5)
  player.ops.patchTrack('song', { cueOut: 18 })
  await player.advance(4)
  const low = new Set<number>()
  for (let at = 0; at < 16; at += 0.1) {
    await player.advance(0.1)
    if (!(player.heard()[`/media/${SONG}`]! > 0.8)) low.add(Math.floor(deck().position))
  }
  expect([...low]).toEqual([10])
})

it.each([
  ['sounds in every pass', true],
  ['that is edited just before its first turn sounds on', false],
])('a loop with a fade-out %s', async (_, loop) => {
  const { player, levels } = await looping({ loop, fadeOut: 0.5 })
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(3.85)
  if (!loop) player.ops.patchTrack('song', { volumeRatio: 90 })
  await player.advance(0.3)
  expect(Math.min(...(await levels(3)))).toBeGreaterThan(0.8)
})

it('a loop that fades in for as long as it lasts is heard up to its turn', async () => {
  const { player, levels } = await looping({ fadeIn: 5, playbackRate: 0.8 })
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(9.2)
  expect(Math.min(...(await levels(0.5)))).toBeGreaterThan(0.8)
})

/** Every media clock tells a place that was heard so many seconds of the file ago. Answers how to read the true one. */
function lateClocks(late: () => number) {
  const exact = Object.getOwnPropertyDescriptor(TestMedia.prototype, 'currentTime')!
  const truth = (audio: unknown): number => exact.get!.call(audio)
  vi.spyOn(TestMedia.prototype, 'currentTime', 'get').mockImplementation(function (this: TestMedia) {
    return Math.max(0, truth(this) - late())
  })
  return truth
}

it.each([
  ['after a time in which the media clock was late', 1, (at: number) => (at < 4 ? 0.1 : 0)],
  ['while the media clock is late now and then', 1, (at: number) => (at > 4 && at % 4 > 2.9 ? 0.08 : 0)],
  ['at a slower speed, which the media clock follows late', 0.8, () => 0.025],
])('a loop with a fade-out is heard from the beginning of each pass %s', async (_, playbackRate, late) => {
  const { player, deck, levels } = await looping({ loop: true, fadeOut: 0.5, playbackRate })
  await player.open('song')
  let at = 0
  const truth = lateClocks(() => late(at))
  while (at < 8.01) {
    await player.advance(0.002)
    at = truth(deck().audio)
  }
  expect(Math.min(...(await levels(0.1)))).toBeGreaterThan(0.8)
  vi.restoreAllMocks()
})

it.each<[string, (player: Awaited<ReturnType<typeof looping>>['player']) => void]>([
  ['its volume is moved', (player) => player.ops.patchTrack('song', { volumeRatio: 90 })],
  ['levelling is switched', (player) => player.env.preferences.set({ loudnessEnabled: false })],
])(
  'a loop with a fade-out keeps the beginning of its next pass when %s while the media clock is late',
  async (_, edit) => {
    const { player, deck, levels } = await looping({ loop: true, fadeOut: 0.5 })
    await player.open('song')
    await player.advance(3.6)
    let late = 0.02
    const truth = lateClocks(() => late)
    edit(player)
    late = 0
    while (truth(deck().audio) < 4.01) await player.advance(0.002)
    expect(Math.min(...(await levels(0.1)))).toBeGreaterThan(0.8)
    vi.restoreAllMocks()
  },
)

it('an out point that is moved on just before the turn silences nothing', async () => {
  const { player, levels } = await looping({ fadeOut: 0.5 })
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(3.85)
  player.ops.patchTrack('song', { cueOut: 16 })
  await player.advance(0.3)
  expect(Math.min(...(await levels(3)))).toBeGreaterThan(0.8)
})

it('an out point that is dragged back just before the turn to another decoder leaves no silence', async () => {
  const { player, levels } = await looping({ fadeOut: 0.3 })
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(3.55)
  player.ops.updateStageCueRange('song', 'out', 12)
  const silent = (await levels(1)).filter((level) => level < 0.01)
  expect(silent.length * 0.004).toBeLessThan(0.05)
})

it('an in point that is moved silences nothing of the pass that still has the old one', async () => {
  const { player, levels } = await looping({ loop: true, fadeOut: 0.5 })
  await player.open('song')
  await player.advance(3.8)
  player.ops.updateStageCueRange('song', 'in', 12)
  await player.advance(0.3)
  expect(Math.min(...(await levels(3)))).toBeGreaterThan(0.8)
})

it.each([
  [0.5, 13.9],
  [2, 10.95],
])(
  'a loop whose speed is set to %s just before it takes over turns at its end',
  async (playbackRate, place) => {
    const { player, deck, levels } = await looping({})
    await player.open('song')
    player.ops.patchTrack('song', { loop: true })
    await player.advance(3.5)
    player.ops.patchTrack('song', { playbackRate })
    expect(new Set(await levels(0.7))).toEqual(new Set([1]))
    expect(Math.abs(deck().position - place)).toBeLessThan(0.05)
  },
)

it('a loop that is switched off with its out point behind the playhead ends there and then', async () => {
  const { player } = await looping({ loop: true })
  await player.open('song')
  await player.advance(7)
  player.ops.patchTrack('song', { loop: false, cueOut: 11 })
  await player.advance(0.1)
  expect(player.store.get().playingIds).toEqual([])
})

it('a card that is edited while a later pass fades in goes on rising evenly', async () => {
  const { player, levels } = await looping({ loop: true, fadeIn: 2 })
  await player.open('song')
  player.ops.seekTo(0.07)
  await player.advance(2.4)
  player.ops.patchTrack('song', { loop: false })
  const rise = await levels(0.5)
  expect(Math.max(...rise)).toBeLessThan(0.8)
})

it('a fade to a stop lasts its whole length, across the turn', async () => {
  const { player, levels } = await looping({ loop: true })
  await player.open('song')
  await player.advance(3)
  player.ops.stopSelectedDecks(['song'], 'rewind', 3)
  const heard = await levels(4)
  expect(heard.filter((level) => level > 0).length * 0.004).toBeCloseTo(3, 0)
  expect(player.store.get().playingIds).toEqual([])
})

it('a card that can’t be repeated loops by itself, until it can', async () => {
  let ready = () => {}
  const { player, deck } = await looping(
    { loop: true },
    new Promise<void>((resolve) => {
      ready = resolve
    }),
  )
  await player.open('song')
  await player.advance(6)
  expect([deck().audio.src, player.heard()]).toEqual([`/media/${SONG}`, { [`/media/${SONG}`]: 1 }])
  ready()
  await player.advance(4)
  expect([deck().audio.src, player.heard()]).toEqual([
    `/media/${SONG}?loop=480000-672000`,
    { [`/media/${SONG}`]: 1 },
  ])
})

it('a repeated file that breaks off is replaced by the card’s own', async () => {
  const { player, deck } = await looping({ loop: true, fadeIn: 0.9 })
  await player.open('song')
  await player.advance(1)
  player.media('song').fail(2)
  await player.advance(0.5)
  expect([deck().audio.src, player.heard()]).toEqual([`/media/${SONG}`, { [`/media/${SONG}`]: 1 }])
  await player.advance(12)
  expect(player.heard()).toEqual({ [`/media/${SONG}`]: 1 })
  expect(player.store.get().errorNotice).toBeNull()
})

it('a repeated file that breaks off just before it takes over leaves no silence', async () => {
  const { player } = await looping({})
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(3.85)
  player.media('song').fail(2)
  await player.advance(1)
  expect(player.heard()).toEqual({ [`/media/${SONG}`]: 1 })
})

it('a loop that takes over while it waits for data is known to wait', async () => {
  const { player } = await looping({})
  await player.open('song')
  player.ops.patchTrack('song', { loop: true })
  await player.advance(3.85)
  player.media('song').stall(true)
  await player.advance(0.5)
  expect(player.ops.readDecks()[0]?.phase).toBe('stalled')
  player.media('song').stall(false)
  await player.advance(0.5)
  expect([player.ops.readDecks()[0]?.phase, player.heard()]).toEqual(['sounding', { [`/media/${SONG}`]: 1 }])
})

it('a seek reaches what the repeated range doesn’t hold', async () => {
  const { player, deck } = await looping({ loop: true })
  await player.open('song')
  player.ops.patchTrack('song', { loop: false })
  player.ops.updateStageCueRange('song', 'in', 2)
  player.ops.seekTo(5 / 180)
  await player.advance(0.5)
  expect(deck().position).toBeCloseTo(5.5, 0)
  expect(player.heard()).toEqual({ [`/media/${SONG}`]: 1 })
})

it('a seek to the very end of a loop leaves no silence behind', async () => {
  const { player } = await looping({ loop: true })
  await player.open('song')
  player.ops.seekTo(13.997 / 180)
  await player.advance(1)
  expect(player.heard()).toEqual({ [`/media/${SONG}`]: 1 })
})

it('with a full disk the card loops by itself, and the disk is left in peace', async () => {
  const full = Promise.reject(new Error('no space left'))
  full.catch(() => {})
  const { player, deck, asked } = await looping({ loop: true }, full)
  await player.open('song')
  await player.advance(10)
  expect([deck().audio.src, player.heard(), asked()]).toEqual([
    `/media/${SONG}`,
    { [`/media/${SONG}`]: 1 },
    1,
  ])
})
