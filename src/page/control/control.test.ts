import { expect, test } from 'vitest'
import type { MidiAction } from '#shared/control/actions'
import type { MidiCommand } from '#shared/control/trigger'
import { observable } from '#shared/observable'
import { createTestDesktop } from '../testing/desktop'
import { createTestMidi, type TestMidi } from '../testing/midi'
import { go } from '../testing/player'
import { createControl } from './control'

const NOTE = (note: number, velocity = 100) => [0x90, note, velocity] as const
const KNOB = (value: number) => [0xb0, 7, value] as const

/** Control in a running program, switched on, with the actions that it fired. */
async function start(...plugged: string[]) {
  const midi = createTestMidi(...plugged)
  const player = await go()
  const fired: MidiAction[] = []
  const control = createControl(player, {
    midi: midi.host,
    run: ({ action }: MidiCommand) => fired.push(action),
  })
  await player.advance(0.1)
  await control.enable(true)
  const learn = (action: MidiAction, name: string, ...bytes: number[]) => {
    control.learn(action)
    midi.send(name, ...bytes)
  }
  return { midi, player, control, fired, learn }
}

test('what is learned fires with its next press, and takes action and control from earlier bindings', async () => {
  const { midi, control, fired, learn } = await start('pads')
  learn('play', 'pads', ...KNOB(127))
  midi.send('pads', ...KNOB(127))
  // The pad is still down: its release must not be learned.
  learn('stop', 'pads', ...KNOB(0))
  expect([control.learning.get(), fired]).toEqual(['stop', []])
  midi.send('pads', ...NOTE(60))
  midi.send('pads', ...NOTE(60, 0))
  midi.send('pads', ...KNOB(127))
  midi.send('pads', ...NOTE(60))
  expect([control.learning.get(), fired]).toEqual([null, ['play', 'stop']])
  learn('next', 'pads', ...NOTE(60, 0))
  expect(control.lastMessage.get()).toBe('CH 1 · Note 60 · 0')
  midi.send('pads', ...NOTE(60))
  expect(control.settings.get().value.bindings.map(({ action }) => action)).toEqual(['play', 'next'])

  learn('volume', 'pads', ...NOTE(1))
  control.change({ volumeMode: 'relative-binary-offset' })
  midi.send('pads', 0xe0, 0, 64)
  expect(control.settings.get().value).toMatchObject({ volumeMode: 'absolute' })
})

test('plugging devices in and out takes neither the pads nor a held button away', async () => {
  const { midi, control, fired, learn } = await start('Midi Through Port-0', 'pads')
  expect(control.chosen.get()?.name).toBe('pads')
  learn('play', 'pads', ...NOTE(60))
  midi.send('pads', ...NOTE(60, 0))
  midi.send('pads', ...NOTE(60))
  midi.plug('an earlier device')
  midi.unplug('Midi Through Port-0')
  midi.send('pads', ...NOTE(60))
  midi.send('an earlier device', ...NOTE(60))
  expect([control.chosen.get()?.name, fired]).toEqual(['pads', ['play']])

  midi.unplug('an earlier device')
  midi.plug('Midi Through Port-0')
  midi.unplug('pads')
  expect(control.chosen.get()?.name).toBe('Midi Through Port-0')
  midi.plug('pads')
  midi.send('pads', ...NOTE(60))
  expect(fired).toEqual(['play', 'play'])

  midi.plug('desk')
  control.change({ midiInputId: 'id of desk' })
  midi.send('pads', ...NOTE(60, 0))
  midi.send('desk', ...NOTE(60))
  expect(fired).toHaveLength(3)
  midi.unplug('desk')
  expect([control.chosen.get(), control.inputs.get().map(({ name }) => name)]).toEqual([
    null,
    ['Midi Through Port-0', 'pads'],
  ])
})

test.each<[string, (midi: TestMidi) => void, string]>([
  [
    'that was out before anybody had touched it',
    (midi) => {
      midi.unplug('pads')
      midi.plug('pads')
    },
    'id of pads',
  ],
  [
    'that was out while the worn fader of the other one moved by itself',
    (midi) => {
      midi.unplug('pads')
      midi.send('keys', ...KNOB(100))
      midi.plug('pads')
    },
    'id of pads',
  ],
  [
    'that is played while the other one comes back',
    (midi) => {
      midi.unplug('pads')
      midi.send('keys', ...NOTE(60))
      midi.plug('pads')
    },
    'id of keys',
  ],
  [
    'that brings in timecode while the other one comes back',
    (midi) => {
      midi.unplug('pads')
      midi.send('keys', 0xf1, 0x12)
      midi.plug('pads')
    },
    'id of keys',
  ],
  [
    'that was played last, though the other one is back first',
    (midi) => {
      midi.unplug('pads')
      midi.send('keys', ...NOTE(60))
      midi.unplug('keys')
      midi.plug('pads')
      midi.plug('keys')
    },
    'id of keys',
  ],
  [
    'that has come back in another socket',
    (midi) => {
      midi.unplug('pads')
      midi.plug('pads', 'second socket')
    },
    'id of pads in second socket',
  ],
])('of two devices, the one is heard %s', async (_, happen, id) => {
  const { midi, control } = await start('pads', 'keys')
  const channel = 1
  control.change({
    bindings: [
      { action: 'play', channel, kind: 'note', number: 60 },
      { action: 'volume', channel, kind: 'cc', number: 7 },
    ],
  })
  control.hearFirst(({ bytes }) => bytes[0] === 0xf1)
  happen(midi)
  expect(control.chosen.get()?.id).toBe(id)
})

test('pads and a pedal that come back are heard beside the device that was played meanwhile', async () => {
  const { midi, fired, learn } = await start('pads', 'keys')
  learn('next', 'pads', ...KNOB(127))
  learn('play', 'pads', ...NOTE(60))
  midi.send('pads', ...NOTE(60, 0))
  midi.unplug('pads')
  for (const name of ['keys', 'pads', 'keys']) {
    midi.plug(name)
    midi.send(name, ...NOTE(60))
    midi.send(name, ...NOTE(60, 0))
  }
  midi.send('pads', ...KNOB(127))
  expect(fired).toEqual(['play', 'play', 'play', 'next'])
})

test('timecode hears the input without MIDI control, and locks its own fields', async () => {
  const { midi, control, fired, learn } = await start('pads')
  learn('play', 'pads', ...NOTE(60))
  await control.enable(false)
  const heard: number[] = []
  const stop = control.hearFirst(({ bytes }) => heard.push(bytes[0]!) > 0)
  midi.send('pads', 0xf1, 0x12)
  midi.send('pads', ...NOTE(60, 0))
  midi.send('pads', ...NOTE(60))
  stop()
  midi.send('pads', 0xf1, 0x12)
  expect([heard, fired]).toEqual([[0xf1, 0x90, 0x90], []])

  const value = () => control.settings.get().value
  const running = observable(true)
  const unlock = control.lockWhile(running)
  control.change({ bindings: [], fps: 30 })
  expect(value()).toMatchObject({ fps: 25, bindings: [{ action: 'play' }] })
  control.change({ lossBehavior: 'pause', stopOnLoss: true })
  control.change({ timecodeEnabled: true, fps: 30 })
  expect(value()).toMatchObject({ fps: 25, lossBehavior: 'pause', timecodeEnabled: true })
  running.set(false)
  control.change({ fps: 30 })
  expect([value().fps, control.locked.get()]).toEqual([30, false])
  unlock()
})

test('a system without MIDI says so, and settings come back with the next start but for the switch', async () => {
  const player = await go()
  const midi = createTestMidi('pads')
  let works = false
  const host = () => (works ? midi.host() : Promise.reject(new Error('no sequencer')))
  const open = async () => {
    const control = createControl(player, { midi: host, run: () => {} })
    await player.advance(0.1)
    return control
  }
  const control = await open()
  await control.enable(true)
  expect([control.enabled.get(), control.error.get()]).toEqual([false, 'MIDI 连接失败：no sequencer'])
  works = true
  const late = control.enable(true)
  await control.enable(false)
  await late
  expect([control.enabled.get(), control.error.get()]).toEqual([false, ''])

  await control.enable(true)
  control.learn('duck')
  midi.send('pads', ...NOTE(60))
  await player.advance(1)
  const again = await open()
  expect(again.settings.get().value.bindings).toEqual(control.settings.get().value.bindings)
  expect([again.enabled.get(), again.settings.get().value.bindings.length]).toEqual([false, 1])
})

test('settings that could not be saved say so until they are', async () => {
  let full = true
  const { bridge } = createTestDesktop(null, {
    'ombrixProSettings.set': () => {
      if (full) throw new Error('disk full')
      return { ok: true }
    },
  })
  const player = await go({ desktop: bridge })
  const errorAfter = async (fps: 24 | 30) => {
    player.control.change({ fps })
    await player.advance(0.5)
    return player.control.error.get()
  }
  expect(await errorAfter(24)).toBe('专业控制设置保存失败：disk full')
  full = false
  expect(await errorAfter(30)).toBe('')
})
