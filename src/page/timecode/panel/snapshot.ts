import type { ProControlConfig } from '#shared/control/config'
import { rateText, type TimecodeRate } from '#shared/timecode/rates'
import type { DeviceOption } from '../output/devices'

/** Where each kind of timecode comes from or goes to. */
export interface DeviceLists {
  /** The one that is listened to, if any. */
  readonly midiInputs: readonly DeviceOption[]
  readonly midiOutputs: readonly DeviceOption[]
  readonly audioInputs: readonly DeviceOption[]
  readonly audioOutputs: readonly DeviceOption[]
}

interface Known extends DeviceLists {
  readonly config: ProControlConfig
  readonly sending: boolean
  readonly detectedRate: TimecodeRate | null
  /** Source texts, as all others here. */
  readonly outputStatus: string
  readonly signal: string
  readonly error: string
}

/** What the status panel says beside the running timecode. */
export interface TimecodePanelSnapshot {
  readonly sending: boolean
  readonly format: 'MTC' | 'LTC'
  readonly rate: string
  readonly status: string
  /** The device's own name, or null while there is none. */
  readonly device: string | null
  /** In place of the name. */
  readonly deviceFallback: string
  /** " · CH 2" */
  readonly deviceChannel: string
  readonly tone: 'warning' | 'running' | 'waiting'
}

const TROUBLE = /丢失|断开|不匹配|反向/
const RUNS = /正在跟随|输出中/

function toneOf(status: string, error: string): TimecodePanelSnapshot['tone'] {
  if (error || TROUBLE.test(status)) return 'warning'
  return RUNS.test(status) ? 'running' : 'waiting'
}

export function timecodePanelSnapshot(known: Known): TimecodePanelSnapshot {
  const { config, sending, detectedRate, error } = known
  const isLtc = (sending ? config.sendSource : config.source) === 'ltc'
  const [chosen, devices] = sending
    ? isLtc
      ? ([config.outputAudioId, known.audioOutputs] as const)
      : ([config.outputMidiId, known.midiOutputs] as const)
    : isLtc
      ? ([config.audioInputId, known.audioInputs] as const)
      : ([config.midiInputId, known.midiInputs] as const)
  const device = chosen ? devices.find(({ id }) => id === chosen) : devices[0]
  const channel = sending ? config.outputChannel : config.audioChannel + 1
  const status = sending ? known.outputStatus : known.signal
  return {
    sending,
    format: isLtc ? 'LTC' : 'MTC',
    rate: rateText((!sending && detectedRate) || config.fps),
    status: error || status,
    device: device?.name || null,
    deviceFallback: chosen ? '已保存设备（未连接）' : '等待设备',
    deviceChannel: isLtc ? ` · CH ${channel}` : '',
    tone: toneOf(status, error),
  }
}
