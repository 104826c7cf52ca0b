import { isContinuous, type MidiAction } from '#shared/control/actions'
import { isMidiBinding, midiBindingKey, replaceMidiBinding } from '#shared/control/bindings'
import type { ProControlConfig } from '#shared/control/config'
import { type MidiMessage, parseMidiMessage } from '#shared/control/messages'
import { isPress, type MidiCommand, MidiTrigger } from '#shared/control/trigger'
import { type Observable, observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import { failureText } from '#shared/text/failure-text'
import type { MidiHost } from '../env'
import { Entries } from '../player/core/entries'
import type { Player } from '../player/player'
import { createMidiInputs, type MidiInputMessage, type MidiInputs } from './inputs'
import { messageText } from './message-text'
import { type ControlSettings, createControlSettings } from './settings'

/** External control: its settings, the MIDI input, and the controls that were learned. */
export interface Control extends ControlSettings, MidiInputs {
  /** Whether learned controls act; off at each start. */
  readonly enabled: Observable<boolean>
  enable(on: boolean): Promise<void>
  /** Looks for inputs again. */
  refresh(): Promise<void>
  /** The next fitting control is bound to this action. */
  readonly learning: Observable<MidiAction | null>
  learn(action: MidiAction | null): void
  /** What came in last, in words. */
  readonly lastMessage: Observable<string>
  /** What went wrong last, as a source text; empty when nothing did. One line for control and timecode. */
  readonly error: Observable<string>
  tellError(text: string): void
  /**
   * Gets each message of the chosen input before the learned controls do, also while they are off. Answers whether it
   * was one for it.
   */
  hearFirst(hear: (message: MidiInputMessage) => boolean): Stop
}

interface Surroundings {
  readonly midi: MidiHost
  readonly run: (command: MidiCommand) => void
}

export function createControl(player: Player, { midi, run }: Surroundings): Control {
  const { scope } = player
  const stored = createControlSettings(player)
  const { settings } = stored
  const config = () => settings.get().value
  const enabled = observable(false)
  const learning = observable<MidiAction | null>(null)
  const lastMessage = observable('尚无 MIDI 输入')
  const error = observable('')
  const first = new Entries<(message: MidiInputMessage) => boolean>()
  const trigger = new MidiTrigger()
  /** The operator's last word: the system may take its time to answer for the ports. */
  let wantsControl = false

  /** The settings, as far as one field of them is concerned. */
  function field<Name extends keyof ProControlConfig>(name: Name): Observable<ProControlConfig[Name]> {
    const value = observable(config()[name])
    scope.add(settings.subscribe(() => value.set(config()[name])))
    return value
  }

  const inputs = createMidiInputs({
    midi,
    scope,
    wanted: field('midiInputId'),
    hear(message, isChosen) {
      const isTimecode = isChosen && [...first].filter((hear) => hear(message)).length > 0
      const parsed = enabled.get() ? parseMidiMessage(message.bytes) : null
      // Beside the chosen device a hand plays only buttons: a worn fader also moves by itself.
      if (!parsed || !(isChosen || isButton(parsed))) return isTimecode
      lastMessage.set(messageText(parsed))
      const action = learning.get()
      return action ? bind(action, parsed) : fire(parsed)
    },
  })
  for (const source of [inputs.chosen, field('bindings'), learning, enabled]) {
    scope.add(source.subscribe(() => trigger.reset()))
  }
  let notSaved = ''
  scope.add(
    settings.subscribe(() => {
      const { error: text, saving } = settings.get()
      // Saved after all: but what else has gone wrong since stays.
      if (saving || (!text && error.get() !== notSaved)) return
      error.set(text)
      notSaved = text
    }),
  )

  /** A pedal sends what a fader sends: what it was learned for tells them apart. */
  function isButton(message: MidiMessage): boolean {
    const learned = config().bindings.find((one) => midiBindingKey(one) === midiBindingKey(message))
    return message.kind === 'note' || (learned !== undefined && !isContinuous(learned.action))
  }

  /** Answers whether the control was learned. */
  function bind(action: MidiAction, message: MidiMessage): boolean {
    const { channel, kind, number } = message
    const binding = { action, channel, kind, number }
    // A button that is let go belongs to what was learned before.
    if (!isMidiBinding(binding) || !(isContinuous(action) || isPress(message))) return false
    stored.change({
      bindings: replaceMidiBinding(config().bindings, binding),
      ...(kind === 'pitchbend' && { volumeMode: 'absolute' }),
    })
    learning.set(null)
    trigger.hold(message)
    return true
  }

  /** Answers whether a hand has pressed a button: a worn fader also moves by itself. */
  function fire(message: MidiMessage): boolean {
    const { bindings, volumeMode, volumeStep, volumeReverse, scrollMode, scrollStep, scrollReverse } =
      config()
    const command = trigger.dispatch(message, bindings, {
      mode: volumeMode,
      step: volumeStep,
      reverse: volumeReverse,
      scroll: { mode: scrollMode, step: scrollStep, reverse: scrollReverse },
    })
    if (command) run(command)
    return command !== null && !isContinuous(command.action)
  }

  return {
    ...stored,
    ...inputs,
    enabled,
    learning,
    lastMessage,
    error,
    tellError: (text) => error.set(text),
    hearFirst: (hear) => first.add(hear),
    async enable(on) {
      if (!settings.get().loaded) return
      wantsControl = on
      error.set('')
      if (!on) {
        enabled.set(false)
        learning.set(null)
        return
      }
      try {
        await inputs.connect()
        enabled.set(wantsControl)
      } catch (failure) {
        error.set(`MIDI 连接失败：${failureText(failure)}`)
      }
    },
    learn: (action) => learning.set(action),
    async refresh() {
      try {
        await inputs.connect()
        error.set('')
      } catch (failure) {
        error.set(failureText(failure))
      }
    },
  }
}
