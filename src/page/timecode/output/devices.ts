import { type Observable, observable } from '#shared/observable'
import { failureText } from '#shared/text/failure-text'
import type { Control } from '../../control/control'
import type { OutputRecord } from '../../env'
import type { Player } from '../../player/player'
import { isDedicated } from './route-check'

/** An entry of a list from which the operator picks a device. */
export interface DeviceOption {
  readonly id: string
  readonly name: string
}

/** Interfaces that LTC could leave by: the system's own output is none, whatever it plays on. */
export const ltcOutputs = (records: readonly OutputRecord[]): DeviceOption[] =>
  records
    .filter(({ kind, deviceId }) => kind === 'audiooutput' && isDedicated(deviceId))
    .map(({ deviceId: id, label }, at) => ({ id, name: label || `音频输出 ${at + 1}（需授权显示名称）` }))

/** Inputs by which LTC could come. */
export const ltcInputs = (records: readonly OutputRecord[]): DeviceOption[] =>
  records
    .filter(({ kind, deviceId }) => kind === 'audioinput' && isDedicated(deviceId))
    .map(({ deviceId: id, label }, at) => ({ id, name: label || `音频输入 ${at + 1}` }))

export interface TimecodeOutputDevices {
  readonly midiOutputs: Observable<readonly DeviceOption[]>
  /** Looks for outputs of both kinds again. */
  refresh(): Promise<void>
}

/** The outputs by which timecode can leave, looked for once somebody wants to send it. */
export function createOutputDevices(player: Player, control: Control): TimecodeOutputDevices {
  const { desktop, outputs, scope } = player
  const midiOutputs = observable<readonly DeviceOption[]>([])
  let watched: MIDIAccess | null = null

  async function webOutputs(): Promise<DeviceOption[]> {
    const access = await control.connect()
    if (!watched) {
      watched = access
      const changed = () => void look()
      access.addEventListener('statechange', changed)
      scope.add(() => access.removeEventListener('statechange', changed))
    }
    const connected = [...access.outputs.values()].filter(({ state }) => state === 'connected')
    return connected.map(({ id, name }) => ({ id, name: name || 'MIDI 输出' }))
  }

  async function listMidi(): Promise<void> {
    const mtc = desktop?.ombrixProMtc
    midiOutputs.set(mtc ? (await mtc.list()).outputs : await webOutputs())
  }

  async function look(): Promise<boolean> {
    try {
      await Promise.all([outputs.refresh(), listMidi()])
      return true
    } catch (error) {
      control.tellError(`无法刷新输出设备：${failureText(error)}`)
      return false
    }
  }

  const { settings } = control
  let wasWanted = false
  const update = () => {
    const { loaded, value } = settings.get()
    const isWanted = loaded && value.timecodeEnabled && value.direction === 'send'
    if (isWanted && !wasWanted) void look()
    wasWanted = isWanted
  }
  update()
  scope.add(settings.subscribe(update))

  return {
    midiOutputs,
    async refresh() {
      if (await look()) control.tellError('')
    },
  }
}
