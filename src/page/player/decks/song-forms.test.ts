import { expect, it } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, type TestCard, testLibrary, testShow } from '../../testing/player'

const SONG = 'a'.repeat(64)

async function selected(card: Omit<TestCard, 'name'>, formatLabel = 'MP3') {
  const asset = { duration: 180, formatLabel, waveform: new Array(512).fill(0.5), cacheHit: true }
  const checked = { ok: true, asset: { ...asset, needsPreparation: false, needsSeekIndex: false } }
  const show = testShow([{ name: 'song', mediaId: SONG, ...card }])
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixDesktop.inspectAudioAsset': () => checked as never,
  })
  const player = await go({ desktop: desktop.bridge })
  player.select('song')
  await player.advance(0.5)
  return { player, form: () => player.engine.decks.get('song')!.audio.src.split('?')[1] }
}

it.each([
  ['an MP3 that begins at its start is played as it is', undefined, { cueIn: 0 }],
  ['one that begins at its in point, from a place before that', 'entries=early', { cueIn: 7.5 }],
  [
    'one whose in point lies just behind such a place, from one further ahead',
    'entries=late',
    { cueIn: 8.1 },
  ],
  ['a copy for exact seeking, always from a place', 'entries=early', { originalMediaId: 'b'.repeat(64) }],
])('%s', async (_, wanted, card) => {
  const { form } = await selected(card)
  expect(form()).toBe(wanted)
})

it('other files are played as they are', async () => {
  const { form } = await selected({ cueIn: 7.5 }, 'WAV')
  expect(form()).toBeUndefined()
})

it('a song goes over to another form where that gives all sound, and sounds on', async () => {
  const { player, form } = await selected({})
  await player.press('Enter')
  await player.advance(1)
  for (const [seconds, wanted] of [
    [50, 'entries=early'],
    [60.1, 'entries=late'],
    [91, 'entries=late'],
  ] as const) {
    player.ops.seekTo(seconds / 180)
    await player.advance(0.5)
    expect(form()).toBe(wanted)
    expect(Object.values(player.heard())).toEqual([1])
    expect(player.engine.decks.get('song')!.position).toBeCloseTo(seconds + 0.4, 0)
  }
  await player.press('Enter')
  await player.advance(0.5)
  expect([form(), Object.values(player.heard())]).toEqual([undefined, [1]])
  expect(player.engine.decks.get('song')!.position).toBeCloseTo(0.5, 1)
})
