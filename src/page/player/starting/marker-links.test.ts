import { expect, it } from 'vitest'
import { go } from '../../testing/player'

const cards = [
  {
    name: 'source',
    waveformMarkers: [3],
    waveformMarkerLinks: [{ time: 3, targetId: 'target' }],
    duration: 10,
  },
  { name: 'target', solo: false, duration: 4 },
]

it('a marker starts its card on top, and changes nothing else', async () => {
  const player = await go({ cards })
  await player.open('source')
  await player.advance(2.5)
  expect(player.heard()).toEqual({ source: 1 })
  await player.advance(1)
  expect(player.heard()).toEqual({ source: 1, target: 1 })
  expect(player.store.get().playingId).toBe('source')
  // Its end starts nothing, and "next" counts from the source.
  await player.advance(4)
  expect(player.heard()).toEqual({ source: 1 })
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ target: 1 })
})

it.each(['by hand', 'in a sequence', 'by a plan'])(
  'the next song that a marker has begun plays on when its source ends, and the show goes on from it (%s)',
  async (how) => {
    const [source, target] = cards
    const player = await go({
      cards: [{ ...source!, cueOut: 5 }, { ...target!, duration: 20 }, { name: 'last' }],
    })
    player.ops.setSequentialPlay(how === 'in a sequence')
    await player.open('source')
    if (how === 'by a plan') {
      const trackIds = ['source', 'target', 'last']
      const snapshot = { projectId: 'show', categoryId: 'category', mode: 'sequence', trackIds } as const
      const run = { snapshot, currentId: 'source', priority: 5, title: '' }
      void player.ops.startScheduledRun(run, () => true)
    }
    await player.advance(7)
    expect(player.media('target').currentTime).toBeCloseTo(4, 0)
    await player.press('Escape')
    await player.press('PageDown')
    await player.advance(0.5)
    expect(player.heard()).toEqual({ last: 1 })
  },
)

it('when the source is started again, its marker is heard again, also while its card still fades away', async () => {
  const [source, target] = cards
  const player = await go({ cards: [source!, { ...target!, duration: 30, fadeOut: 6 }] })
  await player.open('source')
  await player.advance(4)
  await player.open('source')
  await player.advance(2)
  expect(player.heard().target).toBeLessThan(1)
  await player.advance(2)
  expect(player.heard()).toEqual({ source: 1, target: 1 })
})

it('a marker that a seek jumps over starts nothing, nor one whose link was just removed', async () => {
  const player = await go({ cards })
  await player.open('source')
  await player.advance(1)
  player.ops.seekTo(0.5)
  await player.advance(1)
  expect(player.heard()).toEqual({ source: 1 })
  player.ops.seekTo(0.1)
  await player.advance(0.5)
  player.ops.patchTrack('source', { waveformMarkerLinks: undefined })
  await player.advance(3)
  expect(player.heard()).toEqual({ source: 1 })
})

it('a marker just behind a pause is heard after it, and one that the pause has faded over is not', async () => {
  const player = await go({ cards, preferences: { postFadeOut: true } })
  player.ops.patchTrack('source', { fadeOut: 1 })
  await player.open('source')
  await player.advance(1)
  await player.press('Space')
  await player.advance(1.5)
  const at = player.media('source').currentTime
  const linksAt = (...times: number[]) =>
    player.ops.patchTrack('source', {
      waveformMarkers: times,
      waveformMarkerLinks: times.map((time) => ({ time, targetId: 'target' })),
    })
  linksAt(at - 0.5)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ source: 1 })

  await player.press('Space')
  await player.advance(1.5)
  linksAt(player.media('source').currentTime + 0.001)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ source: 1, target: 1 })
})
