import { expect, it } from 'vitest'
import { observable } from '#shared/observable'
import { go, testLibrary, testShow } from '../../testing/player'

const cards = [
  { name: 'before', solo: false },
  { name: 'planned', duration: 10, solo: false },
  { name: 'after' },
]

async function started() {
  const show = testShow(cards, { sequential: true, sequentialCategoryId: 'category' })
  const player = await go({ library: testLibrary([show, { ...testShow([]), id: 'other' }]) })
  player.ops.chooseCategory('category')
  player.select('planned')
  player.ops.seekTo(0.5)
  await player.open('before')
  const told: object[] = []
  player.moments.on('command', ({ kind, by }) => told.push({ kind, by }))
  player.moments.on('moved', (moment) => told.push(moment))
  void player.ops.playCue(player.card('planned'), { kind: 'automatic', by: 'schedule' })
  await player.advance(1)
  return { player, told }
}

it('a card that a plan starts has the main output to itself, begins at its beginning, and no sequence follows', async () => {
  const { player, told } = await started()
  expect(player.heard()).toEqual({ planned: 1 })
  expect(player.media('planned').currentTime).toBeCloseTo(1, 1)
  player.ops.seekTo(0.6)
  await player.advance(0.5)
  expect(told).toEqual([
    { kind: 'start', by: 'schedule' },
    { kind: 'seek', by: 'operator' },
    { id: 'planned', bus: 'main', position: 6, by: 'operator' },
  ])
  await player.advance(5)
  expect(player.heard()).toEqual({})
})

it('timecode goes on with its card where that stands', async () => {
  const player = await go({ cards })
  await player.open('planned')
  await player.advance(3)
  await player.press('Space')
  await player.open('before')
  void player.ops.playCue(player.card('planned'), { kind: 'automatic', by: 'timecode', restart: false })
  await player.advance(1)
  expect(player.heard()).toEqual({ planned: 1 })
  expect(player.media('planned').currentTime).toBeCloseTo(4, 0)
})

it('a card loops as long as somebody else says so, whatever it says itself', async () => {
  const { player, told } = await started()
  const looping = observable<boolean | undefined>(true)
  const loops = ({ id }: { id: string }) => (id === 'planned' ? looping.get() : undefined)
  player.guards.add({ loops }, [looping])
  await player.advance(25)
  expect(player.heard()).toEqual({ planned: 1 })
  looping.set(undefined)
  await player.advance(10)
  expect(player.heard()).toEqual({})
  // A turn is nobody's command.
  expect(told).toHaveLength(1)
})
