import { expect, it } from 'vitest'
import type { MonitorSettings } from '#shared/audio/monitor-settings'
import type { Project } from '#shared/show/records'
import { playbackClock } from '../../audio/clock'
import { createTestDesktop } from '../../testing/desktop'
import { go, type TestCard, testLibrary, testShow } from '../../testing/player'

const STORED = () => ({ enabled: true, deviceId: 'phones' })

async function listening(
  more: readonly TestCard[] = [],
  fields: Partial<Project> = {},
  read: () => MonitorSettings = STORED,
) {
  const mediaIds = { hall: 'a'.repeat(64), ears: 'b'.repeat(64) }
  const cards: TestCard[] = [
    { name: 'hall', mediaId: mediaIds.hall, solo: false },
    { name: 'ears', mediaId: mediaIds.ears, monitorOutput: true, cueOut: 10 },
  ]
  const show = testShow([...cards, ...more], fields)
  const desktop = createTestDesktop(testLibrary([show]), {
    'ombrixProSettings.get': read,
  })
  const player = await go({ desktop: desktop.bridge, devices: ['phones'] })
  const heard = (device?: string) =>
    Object.keys(player.audio.heard(device)).map((src) => (src.includes(mediaIds.ears) ? 'ears' : 'hall'))
  return { player, heard }
}

it('what belongs to the ears never reaches the hall', async () => {
  const { player, heard } = await listening()
  await player.open('hall')
  await player.open('ears')
  await player.advance(1)
  expect(heard()).toEqual(['hall'])
  expect(heard('phones')).toEqual(['ears'])
  expect(player.store.get()).toMatchObject({ playingId: 'hall', monitorPrimaryId: 'ears' })
})

it('the transport names what only the ears hear, whatever is selected', async () => {
  const { player } = await listening()
  player.select('hall')
  void player.ops.playCue(player.card('ears'))
  await player.advance(1)
  expect(player.derived.transport()).toMatchObject({ track: { id: 'ears' }, playing: true, bus: 'monitor' })
})

it('a phone goes on in the hall, though the operator has just started something in the ears', async () => {
  const { player, heard } = await listening()
  player.select('ears')
  await player.press('Enter')
  void player.ops.navigateTrack(1, 'phone')
  await player.advance(1)
  expect([heard(), heard('phones')]).toEqual([['hall'], ['ears']])
})

it('timecode and plans start nothing in the ears', async () => {
  const { player, heard } = await listening()
  void player.ops.playCue(player.card('ears'), { kind: 'automatic', by: 'timecode' })
  await player.advance(1)
  expect([...heard(), ...heard('phones')]).toEqual([])
  expect(player.store.get().infoNotice).toMatch('此曲目已分配监听通道')
})

it('Space pauses the card that sounds, also when it belongs to the other output by now', async () => {
  const { player, heard } = await listening([{ name: 'other' }])
  await player.open('hall')
  player.ops.changeTrackMonitorOutput(['hall'], true)
  player.select('other')
  await player.press('Space')
  await player.advance(1)
  expect(heard()).toEqual([])
})

it('a paused card of the monitor output keeps its place on the clock', async () => {
  const { player } = await listening()
  for (const alone of [true, false]) {
    if (!alone) await player.open('hall')
    await player.open('ears')
    await player.advance(3)
    player.ops.toggleCurrentPlayback()
    await player.advance(1)
    expect(playbackClock.getTransport('ears')).toBeCloseTo(3, 0)
  }
})

it('a monitor that is pulled falls silent, and the hall plays on', async () => {
  const { player, heard } = await listening()
  await player.open('hall')
  await player.open('ears')
  await player.advance(1)
  player.audio.unplug('phones')
  await player.advance(2)
  expect(heard()).toEqual(['hall'])
  expect(player.store.get().monitorPrimaryId).toBeNull()
  expect(player.store.get().errorNotice).not.toBeNull()

  await player.open('ears')
  await player.advance(2)
  expect(heard()).toEqual(['hall'])
  expect(player.store.get().monitorOutputError).not.toBe('')
  player.audio.plug({ deviceId: 'phones' })
  await player.advance(2)
  expect(player.store.get().monitorOutputError).toBe('')
})

it('a sequence on the monitor goes on however many cards were looked at meanwhile', async () => {
  const idle = ['x', 'y', 'z'].map((name) => ({ name }))
  const cards = [{ name: 'next', monitorOutput: true }, ...idle]
  const { player } = await listening(cards, { sequential: true, sequentialCategoryId: 'category' })
  player.ops.chooseCategory('category')
  await player.open('ears')
  for (const { name } of idle) {
    player.select(name)
    await player.advance(0.2)
  }
  await player.advance(10)
  expect(player.store.get()).toMatchObject({ playingIds: ['next'], monitorPrimaryId: 'next' })
})

it('with settings that can’t be read the cards keep their marks, and choosing the device brings them back to the ears', async () => {
  const { player, heard } = await listening([], {}, () => {
    throw new Error('held by another program')
  })
  expect(player.monitorSettings.state.get().error).toBe('监听设置读取失败，请重新选择监听设备')
  await player.open('ears')
  await player.advance(1)
  expect([heard(), player.card('ears').monitorOutput]).toEqual([[], true])
  await player.ops.changeMonitorSettings({ enabled: false, deviceId: 'phones' })
  await player.open('ears')
  await player.advance(1)
  expect([heard(), heard('phones')]).toEqual([[], ['ears']])
})

it('switched off, no card belongs to the monitor any more', async () => {
  const { player, heard } = await listening()
  await player.open('ears')
  player.ops.copySelectedTracks()
  await player.ops.changeMonitorSettings({ enabled: false, deviceId: 'phones' })
  await player.advance(1)
  expect(heard('phones')).toEqual([])
  player.ops.pasteCopiedTracks()
  const ears = player.store.get().projects[0]!.tracks.filter(({ title }) => title === 'ears')
  expect(ears.map(({ monitorOutput }) => monitorOutput)).toEqual([undefined, undefined])
  await player.open('ears')
  await player.advance(1)
  expect(heard()).toEqual(['ears'])
})

it('of several cards in the ears the transport shows the one that was clicked', async () => {
  const { player, heard } = await listening([{ name: 'more', monitorOutput: true, solo: false }])
  player.ops.patchTrack('ears', { solo: false })
  player.ops.selectManyTracks(['ears', 'more'])
  await player.press('Enter')
  await player.advance(1)
  expect(heard('phones')).toHaveLength(2)
  expect(player.derived.transport().track?.id).toBe(player.store.get().selection.primaryId)
})
