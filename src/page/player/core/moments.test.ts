import { expect, it, vi } from 'vitest'
import { go } from '../../testing/player'

const cards = [{ name: 'a' }, { name: 'b' }]

async function listening() {
  const player = await go({ cards })
  const heard: string[] = []
  player.moments.on('command', ({ kind, by, cards }) => {
    heard.push([kind, by, ...cards.map(({ id, bus }) => `${id}:${bus}`)].join(' '))
  })
  player.moments.on('starting', ({ id, afresh }) => heard.push(`${afresh ? 'starting' : 'going on'} ${id}`))
  for (const moment of ['sounding', 'ended', 'stopped'] as const) {
    player.moments.on(moment, ({ id }) => heard.push(`${moment} ${id}`))
  }
  return { player, heard: () => heard.splice(0) }
}

it('tells who takes over, and what becomes of each start', async () => {
  const { player, heard } = await listening()
  await player.open('a')
  expect(heard()).toEqual(['start operator a:main', 'starting a', 'sounding a'])
  await player.press('PageDown')
  await player.advance(0.5)
  expect(heard()).toEqual([
    'navigate operator b:main',
    'start operator b:main',
    'starting b',
    'sounding b',
    'stopped a',
  ])
  await player.press('Space')
  expect(heard()).toEqual(['toggle operator b:main', 'stop operator b:main'])
  await player.press('Space')
  await player.advance(0.5)
  expect(heard()).toEqual(['toggle operator b:main', 'start operator b:main', 'going on b', 'sounding b'])
  await player.advance(180)
  expect(heard()).toEqual(['ended b'])
})

it('whoever stops everything is named with each card', async () => {
  const { player, heard } = await listening()
  await player.open('a')
  heard()
  player.ops.fadeStopAll(0.2, 'phone')
  expect(heard()).toEqual(['stop all phone a:main', 'stop phone a:main'])
})

it('a listener that hears of a stop can take away what would refuse it', async () => {
  const player = await go({ cards })
  await player.open('a')
  let following = true
  player.guards.add({ commands: () => following })
  player.moments.on('command', ({ kind }) => {
    if (kind === 'stop all') following = false
  })
  player.ops.fadeStopAll(0.2)
  await player.advance(0.5)
  expect(player.heard()).toEqual({})
})

it('a listener that fails keeps nothing from sounding', async () => {
  const player = await go({ cards })
  const fail = () => {
    throw new Error('a fault')
  }
  player.moments.on('command', fail)
  player.moments.on('sounding', fail)
  const after = vi.fn()
  player.moments.on('command', after)
  await player.open('a')
  expect(player.heard()).toEqual({ a: 1 })
  expect(after).toHaveBeenCalledTimes(1)
})
