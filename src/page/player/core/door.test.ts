import { expect, it, vi } from 'vitest'
import { observable } from '#shared/observable'
import { go } from '../../testing/player'
import { joinOperations } from './door'

const cards = [{ name: 'a' }, { name: 'b' }]

it('refuses commands while somebody forbids them, and still stops everything', async () => {
  const player = await go({ cards })
  const following = observable(false)
  player.guards.add({ commands: following.get }, [following])
  await player.open('a')
  following.set(true)

  player.select('b')
  player.ops.seekTo(0.5)
  player.ops.changeVolume(10)
  await expect(player.ops.navigateTrack(1)).resolves.toEqual({})
  await player.press('Space')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1 })
  expect(player.store.get().selection.primaryId).toBe('a')
  player.ops.stopAll()
  expect(player.heard()).toEqual({})

  following.set(false)
  player.select('b')
  expect(player.store.get().selection.primaryId).toBe('b')
})

it('refuses edits while somebody forbids them, and lets checks and imports write', async () => {
  const player = await go({ cards })
  const view = vi.fn()
  player.store.subscribe(view)
  const locked = observable(false)
  const release = player.guards.add({ edits: locked.get }, [locked])
  await player.advance(0.1)
  view.mockClear()
  locked.set(true)
  await player.advance(0.1)
  expect(view).toHaveBeenCalledTimes(1)

  player.ops.updateTracksById(['a'], { note: 'edited' })
  expect(player.card('a').note).toBeUndefined()
  player.ops.patchTrack('a', { note: 'checked' })
  expect(player.card('a').note).toBe('checked')
  expect(player.guards.sound()).toBe(true)

  release()
  player.ops.updateTracksById(['a'], { note: 'edited' })
  expect(player.card('a').note).toBe('edited')
})

it('refuses two operations of one name', () => {
  expect(() => joinOperations({ seek() {} }, { stop() {} }, { seek() {} })).toThrow('"seek"')
})
