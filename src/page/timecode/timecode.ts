import { type Observable, observable } from '#shared/observable'
import type { Control } from '../control/control'
import type { AudioHost } from '../env'
import type { Player } from '../player/player'
import { type Chase, createChase } from './chase'
import { NO_TIMECODE } from './no-timecode'
import { createOutputDevices, type TimecodeOutputDevices } from './output/devices'
import { createTimecodeOutput, type TimecodeOutput } from './output/output'

/** Timecode in both directions, one at a time. */
export interface Timecode {
  readonly output: TimecodeOutput
  readonly devices: TimecodeOutputDevices
  readonly chase: Chase
  /** It comes in or goes out, or is about to. */
  readonly busy: Observable<boolean>
  /** A card is armed, or the output is on. */
  readonly running: Observable<boolean>
  /** The running timecode of either direction, or dashes. */
  readonly label: Observable<string>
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
  const running = observable(false)
  const label = observable(NO_TIMECODE)
  const update = () => {
    const states = [output.state.get(), chase.state.get()]
    busy.set(states.some((state) => state !== 'off'))
    running.set(states.some((state) => state === 'on' || state === 'armed'))
    label.set((output.state.get() === 'on' ? output : chase).label.get())
  }
  for (const source of [output.state, output.label, chase.state, chase.label]) {
    scope.add(source.subscribe(update))
  }
  scope.add(control.lockWhile(busy))

  return { output, devices: createOutputDevices(player, control), chase, busy, running, label }
}
