import { expect, it } from 'vitest'
import { go, type TestPlayer } from '../../testing/player'

it('gives a card its key, which then plays it, and names who lost the key', async () => {
  const player = await go({ cards: [{ name: 'a', quickPlayKey: 'KeyQ' }, { name: 'b' }] })
  await player.press('KeyQ')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1 })

  const target = { kind: 'track', trackId: 'b' } as const
  expect(player.ops.assignShortcut(target, 'KeyQ')).toEqual({
    ok: true,
    message: '“Show / a”播放快捷键已被替换',
  })
  await player.press('KeyQ')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
  expect(player.ops.assignShortcut(target, 'KeyQ')).toEqual({ ok: true, message: '快捷键未改变' })
})

it.each<[string, (player: TestPlayer) => unknown]>([
  ['under the show lock', ({ ops }) => ops.toggleShowLock()],
  [
    'while another computer decides about the shows',
    ({ following }) => following.become({ ...following.hand.get(), hostShows: true }),
  ],
])('changes no card %s, but any key that no card has', async (_, lock) => {
  const player = await go({ cards: [{ name: 'a', quickPlayKey: 'KeyQ' }] })
  await lock(player)
  const next = { kind: 'action', action: 'next' } as const
  expect(player.ops.assignShortcut(next, 'KeyQ').ok).toBe(false)
  expect(player.card('a').quickPlayKey).toBe('KeyQ')
  expect(player.ops.assignShortcut(next, 'KeyN').ok).toBe(true)
  expect(player.store.get().shortcuts.next).toBe('KeyN')
})
