/*
 * Runs raw MIDI bytes through the parser and the trigger, and stored values through the
 * normalisers, and compares what comes out with exact results. The helpers build a binding and
 * send a whole run of messages through one trigger, because a command can depend on the messages
 * before it. The last two tests need no trigger: they feed bindings and settings as they might be
 * stored and expect usable ones back.
 */
import { expect, test } from 'vitest'
import { type MidiBinding, normalizeMidiBindings } from './bindings'
import { normalizeControlConfig } from './config'
import { parseMidiMessage } from './messages'
import { MidiTrigger, type MidiTriggerOptions } from './trigger'

/**
 * The cast lets a test build bindings that the types forbid, such as an unknown action or channel
 * 0.
 */
const bind = (action: string, kind: string, number: number, channel = 1) =>
  ({ action, channel, kind, number }) as MidiBinding

/** The commands that a run of messages gives, null for a message without one. */
function commands(
  binding: MidiBinding,
  messages: readonly (readonly [number, number, number])[],
  options: MidiTriggerOptions = {},
) {
  // Shared by the whole run: with a new trigger for each message, no button would count as held.
  const trigger = new MidiTrigger()
  return messages.map((bytes) => trigger.dispatch(parseMidiMessage(bytes)!, [binding], options))
}
/**
 * Null stands for no command and also for a button's command, which carries no value.
 */
const values = (...given: Parameters<typeof commands>) =>
  commands(...given).map((command) => (command && 'value' in command ? command.value : null))

test('timecode, clocks and half messages are no controls', () => {
  // They fail by length, by a status that isn't handled, or by a data byte above 127.
  for (const bytes of [
    [0xf1, 0x12],
    [0xf1, 0x12, 0],
    [0xc0, 5],
    [0xa0, 60, 9],
    [60, 9, 0],
    [0x90, 60, 128],
    [],
  ])
    expect(parseMidiMessage(bytes)).toBeNull()
})

test('a button fires once for each press, however it says that it was let go', () => {
  // Status 0x92 is channel 3, as bound. A repeat while held gives nothing; velocity 0 and 0x82
  // both release, and the last message is on channel 1, where nothing is bound.
  const note = commands(bind('play', 'note', 60, 3), [
    [0x92, 60, 9],
    [0x92, 60, 9],
    [0x92, 60, 0],
    [0x92, 60, 9],
    [0x82, 60, 9],
    [0x92, 60, 9],
    [0x90, 60, 9],
  ])
  expect(note.map(Boolean)).toEqual([true, false, false, true, false, true, false])
  // 64 is the lowest value that presses; 127 right after it is still the same press until 0 lets
  // go.
  const controller = [63, 64, 127, 0, 127].map((value) => [0xb0, 20, value] as const)
  expect(commands(bind('stop', 'cc', 20), controller).map(Boolean)).toEqual([false, true, false, false, true])
})

test('a fader sets the volume to where it stands, an endless knob turns it on from there', () => {
  const controller = (...sent: number[]) => sent.map((value) => [0xb0, 7, value] as const)
  const volume = bind('volume', 'cc', 7)
  expect(values(volume, controller(0, 127))).toEqual([0, 1])
  expect(values(volume, controller(0, 127), { reverse: true })).toEqual([1, 0])
  const turned = (mode: 'twos-complement' | 'binary-offset' | 'sign-magnitude', ...sent: number[]) =>
    values(volume, controller(...sent), { mode: `relative-${mode}`, step: 2 })
  // Each notation has its own zero, which gives no command. One step of 2 percent is 0.02.
  expect(turned('twos-complement', 1, 127, 0)).toEqual([0.02, -0.02, null])
  expect(turned('binary-offset', 65, 63, 64)).toEqual([0.02, -0.02, null])
  expect(turned('sign-magnitude', 1, 65, 64)).toEqual([0.02, -0.02, null])
  // 14 bits are a position, whatever the knobs do.
  const bend = values(bind('volume', 'pitchbend', 0), [[0xe0, 0, 64]], { mode: 'relative-binary-offset' })
  // The second data byte is the high one: 0 + 128 * 64 = 8192.
  expect(bend).toEqual([8192 / 16383])
})

test('a knob with ends scrolls by its movement, from where it stands', () => {
  const trigger = new MidiTrigger()
  const bindings = [bind('scrollList', 'cc', 1)]
  const turn = (value: number, mode: 'absolute' | 'relative-twos-complement' = 'absolute') => {
    const command = trigger.dispatch(parseMidiMessage([0xb0, 1, value])!, bindings, { scroll: { mode } })
    return command && 'value' in command ? command.value : null
  }
  // Without a given step, 48 pixels apply: 53 - 50 = 3 steps make 144, while 37 steps would make
  // 1776 and are held at 480.
  expect([turn(50), turn(53), turn(53), turn(90), turn(80)]).toEqual([null, 144, null, 480, -480])
  // A relative turn forgets the position, so 90 only sets a new start and 91 is one step from it.
  expect([turn(1, 'relative-twos-complement'), turn(90), turn(91)]).toEqual([48, null, 48])
})

test('of stored bindings the later one keeps its action and its control, and impossible ones go', () => {
  const play = bind('play', 'note', 60)
  const stop = bind('stop', 'note', 61)
  // The last binding drives out two others: one has its control, note 60, and one has its action.
  expect(normalizeMidiBindings([stop, bind('next', 'note', 60), bind('play', 'cc', 9), play])).toEqual([
    stop,
    play,
  ])
  const impossible = [
    ...[bind('volume', 'note', 1), bind('scrollList', 'pitchbend', 0), bind('play', 'pitchbend', 0)],
    ...[bind('volume', 'pitchbend', 1), bind('play', 'note', 128), bind('play', 'note', 1, 0)],
    ...[bind('sing', 'note', 1), null],
  ]
  expect(normalizeMidiBindings(impossible)).toEqual([])
  expect(normalizeMidiBindings('none')).toEqual([])
})

test.each<[stored: object, loaded: object]>([
  [{ enabled: true }, { timecodeEnabled: true }],
  [{ enabled: true, timecodeEnabled: false }, { timecodeEnabled: false }],
  [
    { outputAudioId: 'x', offset: '02:00:00:00' },
    { timecodeEnabled: false, outputAudioId: 'x' },
  ],
  [
    { audioChannel: 40, outputChannel: 40, lossMs: 100 },
    { audioChannel: 31, outputChannel: 32, lossMs: 250 },
  ],
  [
    { audioChannel: 2.5, latencyMs: '40', fps: '30' },
    { audioChannel: 0, latencyMs: 0, fps: 25 },
  ],
  [
    { fps: 29.97, volumeStep: '5', scrollStep: 50 },
    { fps: 29.97, volumeStep: 5, scrollStep: 48 },
  ],
  [
    { offset: '01:02:03:04 PM', outputOffset: 1 },
    { offset: '01:02:03:04', outputOffset: '01:00:00:00' },
  ],
  [{ stopOnLoss: false }, { stopOnLoss: false, lossBehavior: 'continue' }],
])('%j loads as %j', (stored, loaded) => {
  // Values out of range go to the nearest limit, but those of a wrong type or not on offer take
  // the default: a step of 50 becomes 48.
  const config = normalizeControlConfig(stored)
  expect(config).toMatchObject(loaded)
  // Loading a loaded document must change nothing, or settings would drift with each save.
  expect(normalizeControlConfig(config)).toEqual(config)
  // The match above checks just the listed fields; the count shows that missing ones are filled in
  // and old ones such as `enabled` are dropped.
  expect(Object.keys(config)).toHaveLength(25)
})
