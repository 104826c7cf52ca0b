import { expect, it } from 'vitest'
import { go, testLibrary, testShow } from '../../testing/player'

const cards = [{ name: 'a' }, { name: 'b' }, { name: 'c' }]

it('goes through the show, and stops at its ends', async () => {
  const player = await go({ cards })
  await player.open('a')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
  await player.press('PageUp')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1 })
  await player.press('PageUp')
  expect(player.store.get().infoNotice).toBe('已到第一首音乐')
  expect(player.heard()).toEqual({ a: 1 })
})

it('counts a second press from the card that is starting', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.commands.onNext()
  player.commands.onNext()
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
})

it('a phone moves only the show that it lists, and gets the words of a refusal itself', async () => {
  const player = await go({ library: testLibrary([testShow(cards), { ...testShow([]), id: 'other' }]) })
  await player.open('a')
  await expect(player.ops.navigateTrack(-1, 'phone')).resolves.toEqual({ message: '已到第一首音乐' })
  void player.ops.chooseProject('other')
  await player.advance(0.5)
  const { message } = (await player.ops.navigateTrack(1, 'phone')) ?? {}
  expect(message).toMatch('当前手机列表不是演出推进所在演出')
  expect(player.store.get().infoNotice).toBeNull()
  expect(player.heard()).toEqual({ a: 1 })
})

it('the card that the operator has just selected is next', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.select('c')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
  // The stopped card was the show's progress: it doesn't play again.
  await player.press('PageUp')
  await player.advance(0.5)
  await player.press('Escape')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
})

it('goes on from the same place while another category is looked at', async () => {
  const player = await go({ cards: [...cards, { name: 'other', categoryId: '' }] })
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.chooseCategory(null)
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})

it('“next” brings another song, whatever sounds beside the one before it', async () => {
  const layers = ['a', 'b', 'c'].map((name) => ({ name, solo: false }))
  const marked = {
    name: 'a',
    cueOut: 3,
    waveformMarkers: [1],
    waveformMarkerLinks: [{ time: 1, targetId: 'b' }],
  }
  const together = await go({ cards: [...layers, { name: 'd' }] })
  together.select('a', 'b', 'c')
  await together.press('Enter')
  const overlay = await go({ cards: [marked, { name: 'b' }, { name: 'd' }] })
  await overlay.open('a')
  for (const player of [together, overlay]) {
    await player.advance(4)
    expect(player.heard().b).toBe(1)
    await player.press('PageDown')
    await player.advance(0.5)
    expect(player.heard()).toEqual({ d: 1 })
  }
})

it.each([1, 4])(
  'a jingle that a key lays over a song at %s s leaves “next” where it was',
  async (seconds) => {
    const jingle = { name: 'jingle', duration: 2, solo: false, quickPlayKey: 'Digit1' }
    const player = await go({ cards: [{ name: 'a', duration: 5 }, { name: 'b' }, jingle, { name: 'c' }] })
    await player.open('a')
    await player.advance(seconds)
    await player.press('Digit1')
    await player.advance(6)
    expect(player.heard()).toEqual({})
    await player.press('PageDown')
    await player.advance(0.5)
    expect(player.heard()).toEqual({ b: 1 })
  },
)

it('tries a card that could not start again, and never skips it', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.ops.patchTrack('b', { status: 'error', error: 'the file is gone' })
  await player.press('PageDown')
  expect(player.store.get().infoNotice).toBe('the file is gone')
  player.ops.patchTrack('b', { status: 'ready', error: undefined })
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})
