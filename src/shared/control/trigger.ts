import { clamp } from '../values'
import type { ContinuousAction, MidiAction } from './actions'
import { isMidiBinding, type MidiBinding, midiBindingKey } from './bindings'
import {
  decodeMidiRelative,
  type MidiControlOptions,
  normalizeMidiScrollConfig,
  normalizeMidiVolumeConfig,
} from './knobs'
import type { MidiMessage } from './messages'

export type MidiCommand =
  | { readonly action: Exclude<MidiAction, ContinuousAction> }
  /** A level from 0 to 1, or a change of it. */
  | { readonly action: 'volume'; readonly value: number; readonly relative?: true }
  /** In pixels. */
  | { readonly action: 'scrollList'; readonly value: number; readonly relative: true }

export interface MidiTriggerOptions extends Partial<MidiControlOptions> {
  readonly scroll?: Partial<MidiControlOptions>
}

const MAX_SCROLL = 480
const PRESSED = 64

/** A button is down: a key that was struck, or a controller in its upper half. */
export const isPress = ({ kind, value, released }: MidiMessage) =>
  kind === 'note' ? !released : kind === 'cc' && value >= PRESSED

/** Turns messages into commands: one for each press of a button, and one for each movement of a knob. */
export class MidiTrigger {
  readonly #held = new Set<string>()
  #scrollPosition: { readonly key: string; readonly value: number } | null = null

  reset(): void {
    this.#held.clear()
    this.#scrollPosition = null
  }

  /** The button is down already: it fires at its next press. */
  hold(message: MidiMessage): void {
    this.#held.add(midiBindingKey(message))
  }

  dispatch(
    message: MidiMessage,
    bindings: readonly MidiBinding[],
    options: MidiTriggerOptions = {},
  ): MidiCommand | null {
    const key = midiBindingKey(message)
    const binding = bindings.find((one) => midiBindingKey(one) === key)
    if (!isMidiBinding(binding)) return null
    const { action } = binding
    if (action === 'volume') return volumeCommand(message, normalizeMidiVolumeConfig(options))
    if (action === 'scrollList') return this.#scroll(message, normalizeMidiScrollConfig(options.scroll))
    return this.#press(message, key) ? { action } : null
  }

  #press(message: MidiMessage, key: string): boolean {
    if (!isPress(message)) {
      this.#held.delete(key)
      return false
    }
    const again = this.#held.has(key)
    this.#held.add(key)
    return !again
  }

  #scroll(message: MidiMessage, { mode, step, reverse }: MidiControlOptions): MidiCommand | null {
    const steps = mode === 'absolute' ? this.#moved(message) : decodeMidiRelative(message.value, mode)
    if (mode !== 'absolute') this.#scrollPosition = null
    const distance = clamp(steps * step * (reverse ? -1 : 1), -MAX_SCROLL, MAX_SCROLL)
    return distance ? { action: 'scrollList', value: distance, relative: true } : null
  }

  /** Since the last reading of the same knob; the first one only says where it stands. */
  #moved(message: MidiMessage): number {
    const key = midiBindingKey(message)
    const { value } = message
    const before = this.#scrollPosition
    this.#scrollPosition = { key, value }
    return before?.key === key ? value - before.value : 0
  }
}

function volumeCommand(
  { kind, value }: MidiMessage,
  { mode, step, reverse }: MidiControlOptions,
): MidiCommand | null {
  if (kind === 'pitchbend' || mode === 'absolute') {
    const level = value / (kind === 'pitchbend' ? 16383 : 127)
    return { action: 'volume', value: reverse ? 1 - level : level }
  }
  const steps = decodeMidiRelative(value, mode)
  return steps ? { action: 'volume', value: (steps * step * (reverse ? -1 : 1)) / 100, relative: true } : null
}
