/** How a fader or knob says what the hand does: by its position, or by steps in one of three notations. */
export const MIDI_VOLUME_MODES = [
  { value: 'absolute', label: '推杆 / 有端点旋钮 · 位置对应音量' },
  { value: 'relative-twos-complement', label: '无限旋钮 · 1 增 / 127 减' },
  { value: 'relative-binary-offset', label: '无限旋钮 · 65 增 / 63 减' },
  { value: 'relative-sign-magnitude', label: '无限旋钮 · 1 增 / 65 减' },
] as const

export type MidiControlMode = (typeof MIDI_VOLUME_MODES)[number]['value']

export interface MidiControlOptions {
  readonly mode: MidiControlMode
  /** For each step of an endless knob: percent of the full volume, or pixels of the list. */
  readonly step: number
  readonly reverse: boolean
}

type Given = { readonly [Field in keyof MidiControlOptions]?: unknown }

const normaliser =
  (usualMode: MidiControlMode, usualStep: number, steps: readonly number[]) =>
  ({ mode, step, reverse }: Given = {}): MidiControlOptions => ({
    mode: MIDI_VOLUME_MODES.find(({ value }) => value === mode)?.value ?? usualMode,
    step: steps.find((one) => one === Number(step)) ?? usualStep,
    reverse: reverse === true,
  })

export const VOLUME_STEPS = [1, 2, 5] as const
export const SCROLL_STEPS = [24, 48, 96] as const

export const normalizeMidiVolumeConfig = normaliser('absolute', 1, VOLUME_STEPS)
export const normalizeMidiScrollConfig = normaliser('relative-twos-complement', 48, SCROLL_STEPS)

/** The steps that an endless knob has turned, against the clock below 0. */
export function decodeMidiRelative(value: number, mode: MidiControlMode): number {
  if (!Number.isInteger(value) || value < 0 || value > 127) return 0
  if (mode === 'relative-binary-offset') return value - 64
  if (value < 64) return value
  return mode === 'relative-sign-magnitude' ? 64 - value : value - 128
}
