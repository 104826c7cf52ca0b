import { isRecord } from '#shared/values'

/** Whether the monitor bus plays, and on which output. */
export interface MonitorSettings {
  enabled: boolean
  /** Empty when no output is chosen. */
  deviceId: string
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what a device name must not hold
const CONTROL = /[\u0000-\u001f\u007f]/

export function normalizeMonitorSettings(value: unknown): MonitorSettings {
  const { deviceId, enabled } = isRecord(value) ? value : {}
  const usable =
    typeof deviceId === 'string' &&
    deviceId.length <= 512 &&
    deviceId.trim() !== '' &&
    !CONTROL.test(deviceId)
  return { enabled: usable && enabled === true, deviceId: usable ? deviceId : '' }
}
