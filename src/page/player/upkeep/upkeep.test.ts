import { expect, it } from 'vitest'
import type { AudioAsset } from '#shared/media/records'
import type { Answers } from '../../bridge/joined'
import { createTestDesktop } from '../../testing/desktop'
import { go, type TestCard, testLibrary, testShow } from '../../testing/player'

const media = (letter: string) => letter.repeat(64)
const levels = new Array(512).fill(0.5)
const asset = (more: Partial<AudioAsset> = {}) => ({
  ok: true as const,
  asset: {
    duration: 180,
    formatLabel: 'MP3',
    waveform: levels,
    cacheHit: false,
    needsPreparation: false,
    needsSeekIndex: false,
    ...more,
  },
})

async function open(cards: readonly TestCard[], answers: Answers = {}) {
  const stored = cards.map((card) => ({ mediaId: media(card.name), src: undefined, ...card }))
  const other = { ...testShow([]), id: 'other' }
  const desktop = createTestDesktop(testLibrary([testShow(stored), other]), answers)
  const player = await go({ desktop: desktop.bridge })
  const asked = (channel: string) => desktop.asked.filter(([name]) => name === channel)
  return { player, desktop, asked }
}

it('a show gets its waveforms back: from the cache at any time, by decoding only when it is quiet', async () => {
  const decoded: string[] = []
  const { player } = await open([{ name: 'a' }, { name: 'b' }, { name: 'c' }], {
    'ombrixDesktop.getCachedAudioWaveform': (id) => (id === media('b') ? { waveform: levels } : null),
    'ombrixDesktop.getAudioWaveform': (id) => {
      decoded.push(id[0]!)
      return levels
    },
  })
  await player.open('a')
  for (const show of ['other', 'show']) {
    void player.ops.chooseProject(show)
    await player.advance(0.5)
  }
  expect(player.card('c').waveform).toBeUndefined()
  player.ops.setResourceVisibleTrackIds(['a', 'b', 'c'])
  await player.advance(2)
  expect(player.card('b').waveform).toEqual(levels)
  expect(decoded).toEqual([])
  await player.press('Escape')
  await player.advance(2)
  expect(player.card('c').waveform).toEqual(levels)
  expect(decoded).toEqual(['c'])
})

it('what plays of another show than the open one keeps its drawing, for boards and phones', async () => {
  const { player } = await open([{ name: 'a' }, { name: 'b' }], {
    'ombrixDesktop.getCachedAudioWaveform': () => ({ waveform: levels }),
  })
  await player.open('a')
  void player.ops.chooseProject('other')
  await player.advance(1)
  expect(player.card('b').waveform).toBeUndefined()
  await player.press('PageDown')
  await player.advance(1)
  expect(player.card('b').waveform).toEqual(levels)
})

it('a file that seeks badly is replaced by its copy in quiet times, but not under a paused card or other computers', async () => {
  const copy = { id: media('f'), url: `/media/${media('f')}`, extension: '.wav' }
  const { player } = await open([{ name: 'a' }], {
    'ombrixDesktop.inspectAudioAsset': (id) => asset({ needsSeekIndex: id === media('a') }),
    'ombrixDesktop.prepareAudioPlayback': () => ({ ok: true, asset: copy }) as never,
  })
  await player.open('a')
  await player.advance(30)
  await player.press('Space')
  await player.advance(10)
  await player.press('Space')
  await player.advance(1)
  expect(player.media('a').currentTime).toBeCloseTo(31, 0)
  const release = player.guards.add({ files: () => true })
  await player.press('Escape')
  await player.advance(10)
  expect(player.card('a').mediaId).toBe(media('a'))
  release()
  await player.advance(10)
  expect(player.card('a')).toMatchObject({ mediaId: media('f'), originalMediaId: media('a') })
})

it('stored music goes when nothing plays it, and no card, copied card or original names it', async () => {
  const cards = ['a', 'b', 'c', 'd'].map((name) => ({ name }))
  const { player, asked } = await open([{ ...cards[0]!, originalMediaId: media('e') }, ...cards.slice(1)])
  const kept = () => (asked('audio:garbage-collect').at(-1)![1] as string[]).map((id) => id[0]).sort()
  await player.advance(5)
  expect(kept()).toEqual(['a', 'b', 'c', 'd', 'e'])

  player.select('b')
  player.ops.copySelectedTracks()
  await player.open('c')
  const before = asked('audio:garbage-collect').length
  player.ops.setTracks((tracks) => tracks.filter((track) => track.id === 'a'))
  await player.advance(90)
  expect(asked('audio:garbage-collect')).toHaveLength(before)
  await player.press('Escape')
  await player.advance(120)
  expect(kept()).toEqual(['a', 'b', 'e'])
})
