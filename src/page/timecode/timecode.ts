import { type Observable, observable } from '#shared/observable'
import type { Control } from '../control/control'
import type { AudioHost } from '../env'
import type { Player } from '../player/player'
import { type Chase, createChase } from './chase'
import { createOutputDevices, type TimecodeOutputDevices } from './output/devices'
import { createTimecodeOutput, type TimecodeOutput } from './output/output'

/** Timecode in both directions, one at a time. */
export interface Timecode {
  readonly output: TimecodeOutput
  readonly devices: TimecodeOutputDevices
  readonly chase: Chase
  /** It comes in or goes out, or is about to. */
  readonly busy: Observable<boolean>
}

interface Surroundings {
  readonly audio: AudioHost
  readonly control: Control
}

export function createTimecode(player: Player, { audio, control }: Surroundings): Timecode {
  const { env, desktop, scope } = player
  const outputOpened = () => void desktop?.ombrixDesktop.raiseSound().catch(() => {})
  const output = createTimecodeOutput(player, {
    host: { audio, env, outputOpened },
    control,
    isReceiving: () => chase.state.get() !== 'off',
  })
  const chase: Chase = createChase(player, { audio, control, isSending: () => output.state.get() !== 'off' })

  const busy = observable(false)
  for (const { state } of [output, chase]) {
    scope.add(state.subscribe(() => busy.set(output.state.get() !== 'off' || chase.state.get() !== 'off')))
  }
  scope.add(control.lockWhile(busy))

  return { output, devices: createOutputDevices(player, control), chase, busy }
}
