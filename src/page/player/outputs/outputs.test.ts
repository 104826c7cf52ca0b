import { expect, it, vi } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'

it('has the chosen output open before the first cue of the evening', async () => {
  const library = testLibrary([testShow([{ name: 'song' }])], { outputDeviceId: 'desk' })
  const { audio } = await go({ library, devices: ['desk'] })
  expect(audio.contexts).toMatchObject([{ state: 'running', sinkId: 'desk' }])
})

it('plays on through the computer when its output is pulled, and tells the operator', async () => {
  const player = await go({ cards: [{ name: 'song' }], devices: ['desk'] })
  void player.ops.changeOutput('desk')
  await player.advance(0.5)
  await player.open('song')
  expect(player.heard('desk')).toEqual({ song: 1 })
  player.audio.unplug('desk')
  await player.advance(2)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.store.get()).toMatchObject({
    outputDeviceId: 'default',
    errorNotice: '原音频输出已断开，已切回系统当前输出',
  })
})

it.each([
  ['chosen again', 'desk', 'default'],
  ['changed for another one', 'phones', 'phones'],
])(
  'an output that is %s in the moment in which it is pulled leaves the next card heard',
  async (_, chosen, heard) => {
    for (let ms = -10; ms < 20; ms++) {
      const player = await go({ cards: [{ name: 'song' }], devices: ['desk', 'phones'] })
      void player.ops.changeOutput('desk')
      await player.advance(0.5)
      player.env.timer(10, () => player.audio.unplug('desk'))
      player.env.timer(10 + ms, () => void player.ops.changeOutput(chosen))
      await player.advance(1)
      await player.open('song')
      await player.advance(0.5)
      expect([ms, player.heard(heard)]).toEqual([ms, { song: 1 }])
    }
  },
)

it('is heard again with the next start after an output change that could not be undone', async () => {
  const player = await go({ cards: [{ name: 'song' }], devices: ['desk'] })
  await player.open('song')
  const context = player.audio.contexts[0]!
  const select = context.setSinkId!
  context.setSinkId = () => {
    context.sinkId = 'nowhere'
    return Promise.reject(new Error('busy'))
  }
  void player.ops.changeOutput('desk')
  await player.advance(1)
  expect(player.store.get().errorNotice).toBe('音频输出回滚失败，请立即检查系统声音设置')
  expect(player.heard()).toEqual({})
  context.setSinkId = select
  await player.open('song')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ song: 1 })
})

it('is heard again once lost outputs are back, though the operator has chosen one meanwhile', async () => {
  const player = await go({ cards: [{ name: 'song' }], devices: ['desk'] })
  await player.open('song')
  const devices = player.audio.devices.splice(0)
  player.audio.contexts[0]!.failOutput()
  await player.advance(0.5)
  void player.ops.changeOutput('desk')
  await player.advance(1)
  player.audio.devices.push(...devices)
  await player.advance(2)
  expect(player.heard()).toEqual({ song: 1 })
})

it('is heard again after the system’s sound has failed under a playing card, also when it fails twice', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  const failAfter = (tasks: number) => {
    if (tasks === 0) player.audio.contexts[0]!.failOutput()
    else player.env.timer(0, () => failAfter(tasks - 1))
  }
  for (let tasks = 0; tasks < 8; tasks++) {
    failAfter(0)
    expect(player.heard()).toEqual({})
    failAfter(tasks)
    await player.advance(1)
    expect([tasks, player.heard()]).toEqual([tasks, { song: 1 }])
  }
})

it('a card that is started while the system’s sound service starts anew is heard once that is there', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  const devices = player.audio.devices.splice(0)
  player.audio.contexts[0]!.failOutput()
  await player.advance(1)
  await player.open('song')
  await player.advance(1)
  player.audio.devices.push(...devices)
  await player.advance(0.5)
  expect([player.heard(), player.store.get().errorNotice]).toEqual([{ song: 1 }, null])
})

it('says so when nobody hears the music, because the sound service stays away', async () => {
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'song' }])]))
  const player = await go({ desktop: desktop.bridge })
  await player.open('song')
  await player.advance(1)
  player.audio.devices.splice(0)
  await player.advance(4)
  expect(player.store.get().errorNotice).toMatch('现场听不到音乐')
})

it('says that an output can’t be chosen while the computer gives no sound at all', async () => {
  const player = await go({ cards: [{ name: 'song' }], devices: ['desk'] })
  player.audio.newContext = () => {
    throw new Error('no audio hardware')
  }
  player.engine.teardown()
  await player.ops.changeOutput('desk')
  expect(player.store.get()).toMatchObject({
    outputDeviceId: 'default',
    errorNotice: '无法切换到所选音频输出',
  })
})

it('on macOS the slider moves the computer’s volume, and follows it', async () => {
  let system = 40
  const desktop = createTestDesktop(
    testLibrary([testShow([{ name: 'song' }])]),
    {
      'ombrixDesktop.getSystemVolume': () => ({ supported: true, volume: system }),
      'ombrixDesktop.setSystemVolume': (volume) => {
        system = volume
        return { supported: true, volume }
      },
    },
    'darwin',
  )
  const player = await go({ desktop: desktop.bridge })
  await player.advance(3)
  expect(player.store.get().volume).toBe(40)
  player.ops.changeVolume(70)
  await player.advance(0.5)
  expect(system).toBe(70)
  await player.open('song')
  await player.advance(0.5)
  // The fader stays open: the volume would count twice.
  expect(Object.values(player.audio.heard())).toEqual([1])
  system = 20
  await player.advance(5)
  expect(player.store.get().volume).toBe(20)
})

it('every output that opens is told to the system, so that no other program holds its sound up', async () => {
  const opened = vi.fn()
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'song', mediaId: 'a'.repeat(64) }])]), {
    'ombrixDesktop.raiseSound': opened,
  })
  const player = await go({ desktop: desktop.bridge, devices: ['desk'] })
  await player.open('song')
  expect(opened).toHaveBeenCalledTimes(1)
  void player.ops.changeOutput('desk')
  await player.advance(0.5)
  expect(opened).toHaveBeenCalledTimes(2)
  player.audio.contexts[0]!.failOutput()
  await player.advance(0.5)
  expect(opened).toHaveBeenCalledTimes(3)
})
