import { isRecord } from '../values'
import { isContinuous, isMidiAction, type MidiAction } from './actions'
import type { MidiMessage } from './messages'

/** A control that was learned for an action. */
export interface MidiBinding extends Pick<MidiMessage, 'channel' | 'kind' | 'number'> {
  readonly action: MidiAction
}

const isWithin = (value: unknown, low: number, high: number) =>
  Number.isInteger(value) && (value as number) >= low && (value as number) <= high

/** Whether such a control can do that: a key has no position, and only the volume is worth 14 bits. */
export function isMidiBinding(value: unknown): value is MidiBinding {
  if (!isRecord(value) || !isMidiAction(value.action)) return false
  const { action, channel, kind, number } = value
  if (!isWithin(channel, 1, 16) || !isWithin(number, 0, 127)) return false
  if (kind === 'pitchbend') return action === 'volume' && number === 0
  return kind === 'cc' || (kind === 'note' && !isContinuous(action))
}

/** Names the control: "1:cc:7". */
export const midiBindingKey = ({ channel, kind, number }: Pick<MidiMessage, 'channel' | 'kind' | 'number'>) =>
  `${channel}:${kind}:${number}`

/** One control for each action, and one action for each control: the new binding takes both from the others. */
export function replaceMidiBinding(bindings: readonly MidiBinding[], next: MidiBinding): MidiBinding[] {
  const key = midiBindingKey(next)
  const others = bindings.filter(
    (binding) => binding.action !== next.action && midiBindingKey(binding) !== key,
  )
  return [...others, next]
}

export const normalizeMidiBindings = (value: unknown): readonly MidiBinding[] =>
  Array.isArray(value) ? value.filter(isMidiBinding).reduce(replaceMidiBinding, [] as MidiBinding[]) : []
