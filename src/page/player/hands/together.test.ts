import { expect, it } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'
import type { StartOptions } from '../core/ops'

type Start = (options?: StartOptions) => unknown

/** Who has played "a" to everybody's ears, or nothing, when a phone and the operator act. */
async function stage(plays: boolean) {
  const cards = ['a', 'b', 'c', 'd'].map((name) => ({ name }))
  const player = await go({ cards, preferences: { postFadeOut: true } })
  if (plays) await player.open('a')
  else player.select('a')
  await player.advance(1)
  const { ops } = player
  const phone = {
    next: () => ops.navigateTrack(1, 'phone'),
    pause: () => ops.pauseAll('phone'),
    stop: () => ops.requestStopAll('phone'),
    play: () => ops.playCue(player.card('a'), { by: 'phone', restart: false }),
  }
  return { player, phone }
}

it.each([
  ['go to the next card', true, 'next', 'PageDown', ['b']],
  ['pause', true, 'pause', 'Space', []],
  ['end the music', true, 'stop', 'Space', []],
  ['begin', false, 'play', 'Space', ['a']],
  ['play the selected card', false, 'play', 'Enter', ['a']],
] as const)(
  'a phone and the operator who both %s at once have it done once',
  async (_, plays, command, key, heard) => {
    const { player, phone } = await stage(plays)
    void phone[command]()
    await player.advance(0.1)
    await player.press(key)
    await player.advance(1)
    expect(Object.keys(player.heard())).toEqual(heard)
  },
)

it('a phone that goes on right after the operator means the same card, and his own second press another one', async () => {
  const { player, phone } = await stage(true)
  await player.press('PageDown')
  await player.advance(0.1)
  const answer = phone.next()
  await player.advance(1)
  expect([await answer, player.heard()]).toEqual([null, { b: 1 }])
  await player.press('PageUp')
  await player.advance(1)
  await player.press('PageDown')
  void phone.next()
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
  await player.press('PageUp')
  await player.advance(1)
  void phone.next()
  await player.press('PageDown')
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ d: 1 })
})

it.each([
  ['the operator', true, (play: Start) => play(), 'phone'],
  ['the operator, over other music', false, (play: Start) => play(), 'phone'],
  ['a phone', true, (play: Start) => play({ by: 'phone' }), 'operator'],
  ['a marker', true, (play: Start) => play({ kind: 'marker' }), 'operator'],
  ['a marker, over other music', false, (play: Start) => play({ kind: 'marker' }), 'phone'],
] as const)(
  'the next card is not skipped by who steps to it just when %s starts it',
  async (_, solo, start, by) => {
    const cards = ['a', 'b', 'c', 'd'].map((name) => ({ name, solo }))
    const player = await go({ cards })
    await player.open('a')
    await player.advance(1)
    player.select('b')
    void start((options) => player.ops.playCue(player.card('b'), options))
    await player.advance(0.3)
    void player.ops.navigateTrack(1, by)
    await player.advance(1)
    expect(player.heard()).toEqual({ b: 1 })
    await player.press('Escape')
    await player.press('PageDown')
    await player.advance(1)
    expect(player.heard()).toEqual({ c: 1 })
  },
)

it('two who step to the next card mean the same one, though its marker plays another on top', async () => {
  const { player, phone } = await stage(true)
  void phone.next()
  await player.advance(0.1)
  void player.ops.playCue(player.card('d'), { kind: 'marker' })
  await player.advance(0.1)
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1, d: 1 })
})

it('a phone isn’t told that its card failed while the operator starts the same one', async () => {
  const [first, next] = ['a'.repeat(64), 'b'.repeat(64)]
  const cards = [
    { name: 'a', mediaId: first },
    { name: 'b', mediaId: next, src: undefined },
  ]
  const asset = { duration: 180, formatLabel: 'WAV', waveform: new Array(512).fill(0.5), cacheHit: true }
  let checked = () => {}
  const check = new Promise<void>((resolve) => {
    checked = resolve
  })
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.inspectAudioAsset': async (id) => {
      if (id === next) await check
      return { ok: true, asset: { ...asset, needsPreparation: false, needsSeekIndex: false } }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  await player.open('a')
  await player.advance(1)
  const answer = player.ops.navigateTrack(1, 'phone')
  await player.advance(0.6)
  await player.press('Enter')
  checked()
  await player.advance(1)
  expect([await answer, player.store.get().playingIds]).toEqual([null, ['b']])
})

it('a phone and the operator who both begin with a card that was never checked have it done once', async () => {
  const mediaId = 'a'.repeat(64)
  const cards = [{ name: 'a', mediaId, src: `/media/${mediaId}` }]
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixDesktop.inspectAudioAsset': () => new Promise(() => {}),
  })
  const player = await go({ desktop: desktop.bridge })
  player.select('a')
  void player.ops.playCue(player.card('a'), { by: 'phone', restart: false })
  await player.advance(0.05)
  await player.press('Space')
  await player.advance(1)
  expect(player.store.get().playingIds).toEqual(['a'])
})

it('a phone that goes on at once from the card that it has just played does so', async () => {
  const { player, phone } = await stage(false)
  void phone.play()
  await player.advance(0.2)
  void phone.next()
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
})

it('who selects another card before he steps means that one', async () => {
  const { player, phone } = await stage(true)
  void phone.next()
  await player.advance(0.1)
  player.select('d')
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ d: 1 })
})

it('who steps means the next card that he saw, whatever another one has selected since', async () => {
  const { player } = await stage(true)
  player.ops.selectTrack(player.card('d'), 'replace', 'phone')
  await player.advance(0.1)
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
  const at = player.env.now()
  await player.advance(1)
  player.select('d')
  await player.advance(1)
  void player.ops.navigateTrack(1, 'phone', { at, isOvertaken: false })
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
})

it('who steps goes on from the song that sounds, also when a phone has just selected that', async () => {
  const { player } = await stage(true)
  await player.press('PageDown')
  await player.advance(1)
  void player.ops.playCue(player.card('c'))
  await player.advance(1)
  player.ops.selectTrack(player.card('c'), 'replace', 'phone')
  await player.advance(0.1)
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ d: 1 })
})

it('a key that answers what a phone did does its own', async () => {
  const { player, phone } = await stage(true)
  phone.pause()
  await player.advance(0.6)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ a: 1 })
  phone.pause()
  await player.press('Space')
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ a: 1 })
})

it('a key plays the card that the operator has selected, though a phone has just chosen another one', async () => {
  const { player } = await stage(false)
  const choose = (name: string) => player.ops.selectTrack(player.card(name), 'replace', 'phone')
  for (const key of ['Enter', 'Space']) {
    player.select('a')
    choose('b')
    choose('c')
    await player.advance(0.1)
    await player.press(key)
    await player.advance(1)
    expect([player.heard(), player.store.get().selection.primaryId]).toEqual([{ a: 1 }, 'a'])
    await player.press('Escape')
  }
  choose('b')
  await player.advance(0.6)
  await player.press('Enter')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
})
