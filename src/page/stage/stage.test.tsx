// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { note } from '#shared/testing/cards'
import { go, testLibrary, testShow } from '../testing/player'

const cue = (id: string, slot: number) =>
  note(id, {
    categoryId: 'category',
    slot,
    noteText: `Cue ${id}`,
    noteRuns: [{ text: `Cue ${id}` }],
    stageAssistantAutoSend: true,
  } as object)

async function open() {
  const show = testShow([
    { name: 'a', slot: 0, duration: 20, solo: false },
    { name: 'b', slot: 3, duration: 20, solo: false },
  ])
  const tracks = [...show.tracks, cue('lights', 1), cue('last', 4)]
  const player = await go({ library: testLibrary([{ ...show, tracks }]) })
  player.ops.chooseCategory('category')
  const sent = () => player.stage.assistant.state.get().cue?.cues.map(({ id }) => id)
  const deliveries: unknown[] = []
  player.stage.assistant.state.subscribe(() => deliveries.push(player.stage.assistant.state.get().cue))
  return { player, sent, deliveries }
}

it('sends the notes behind a song once for each start, and not when it only goes on', async () => {
  const { player, sent, deliveries } = await open()
  await player.open('a')
  await player.advance(0.5)
  expect(sent()).toEqual(['lights'])
  await player.press(' ')
  await player.advance(0.5)
  await player.press(' ')
  await player.advance(0.5)
  player.ops.seekTo(0.5)
  await player.advance(0.5)
  expect(deliveries).toHaveLength(1)
  await player.press('Escape')
  await player.advance(0.5)
  await player.open('a')
  await player.advance(0.5)
  expect(deliveries).toHaveLength(2)
})

it('sends once for cards that start together', async () => {
  const { player, sent, deliveries } = await open()
  player.select('a', 'b')
  await player.press('Enter')
  await player.advance(1)
  expect(sent()).toEqual(['lights', 'last'])
  expect(deliveries).toHaveLength(1)
})

it('takes a confirmation of each phone once, and none for a cue that was replaced', async () => {
  const { player } = await open()
  const { assistant, sendStageAssistant } = player.stage
  sendStageAssistant(['lights'])
  const { deliveryId } = assistant.state.get().cue!
  const phone = { deliveryId, clientId: 'phone-1', name: 'Mei' }
  expect([assistant.acknowledge(phone), assistant.acknowledge(phone)]).toEqual([true, false])
  sendStageAssistant(['last'])
  expect(() => assistant.acknowledge(phone)).toThrow('提示已更新，请查看最新内容后确认')
  expect(assistant.state.get().acknowledgements).toEqual([])
})

it('says what comes next: the sequence, the card by hand, or the end', async () => {
  const { player } = await open()
  expect(player.stage.snapshot.get()).toMatchObject({ track: null, nextTitle: '', isPlaying: false })
  await player.open('a')
  await player.advance(0.5)
  expect(player.stage.snapshot.get()).toMatchObject({ nextTitle: 'b', isPlaying: true, activeCount: 1 })
  expect(player.stage.snapshot.get()).toBe(player.stage.snapshot.get())
  player.ops.changeStopAfterPlaying(['a'], true)
  expect(player.stage.snapshot.get().nextTitle).toBe('本次播放结束后停止')
})
