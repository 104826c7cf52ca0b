import { expect, it } from 'vitest'
import { note } from '#shared/testing/cards'
import { createTestDesktop } from '../testing/desktop'
import { go, type TestCard, type TestPlayer, testLibrary, testShow } from '../testing/player'

const cue = (id: string, slot: number) =>
  note(id, {
    categoryId: 'category',
    slot,
    noteText: `Cue ${id}`,
    noteRuns: [{ text: `Cue ${id}` }],
    stageAssistantAutoSend: true,
  } as object)

async function open(fields: Partial<TestCard> = {}) {
  const show = testShow([
    { name: 'a', slot: 0, duration: 20, solo: false, mediaId: 'a'.repeat(64), ...fields },
    { name: 'b', slot: 3, duration: 20, solo: false, mediaId: 'b'.repeat(64) },
  ])
  const tracks = [...show.tracks, cue('lights', 1), cue('last', 4)]
  const desktop = createTestDesktop(testLibrary([{ ...show, tracks }]), {
    'ombrixProSettings.get': () => ({ enabled: true, deviceId: 'phones' }),
  })
  const player = await go({ desktop: desktop.bridge, devices: ['phones'] })
  player.ops.chooseCategory('category')
  const sent = () => player.stage.assistant.state.get().cue?.cues.map(({ id }) => id)
  const deliveries: unknown[] = []
  player.stage.assistant.state.subscribe(() => deliveries.push(player.stage.assistant.state.get().cue))
  return { player, sent, deliveries }
}

it.each<[string, (player: TestPlayer) => Promise<unknown>, number]>([
  ['a pause, a seek and a loop', goOn, 1],
  ['a stop', (player) => player.press('Escape').then(() => player.advance(0.5)), 2],
  ['its end', (player) => player.advance(25), 2],
  ['nothing: it is played once more while it sounds', async () => {}, 2],
])('sends the notes behind a song with each start; after %s', async (_, between, times) => {
  const { player, sent, deliveries } = await open()
  await player.open('a')
  await player.advance(0.5)
  expect(sent()).toEqual(['lights'])
  await between(player)
  if (times > 1) await player.open('a')
  await player.advance(0.5)
  expect(deliveries).toHaveLength(times)
})

async function goOn(player: TestPlayer): Promise<void> {
  player.ops.updateTracksById(['a'], { loop: true })
  for (const key of [' ', ' ']) {
    await player.press(key)
    await player.advance(0.5)
  }
  player.ops.seekTo(19)
  await player.advance(3)
  expect(player.card('a').loop && player.ops.readPlaybackSession('a')?.sounding).toBe(true)
}

it('sends nothing with what only the operator hears', async () => {
  const { player, deliveries } = await open({ monitorOutput: true })
  await player.open('a')
  await player.advance(0.5)
  expect(player.ops.readPlaybackSession('a')?.sounding).toBe(true)
  expect(deliveries).toHaveLength(0)
})

it('sends once for cards that start together, in their order, also when the first is heard last', async () => {
  const { player, sent, deliveries } = await open()
  await player.open('a')
  await player.press('Escape')
  await player.advance(1)
  deliveries.length = 0
  player.select('a', 'b')
  player.media('a').stall(true)
  await player.press('Enter')
  await player.advance(1)
  expect(['a', 'b'].map((id) => player.ops.readPlaybackSession(id)?.sounding)).toEqual([false, true])
  player.media('a').stall(false)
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
