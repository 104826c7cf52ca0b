import type { OutputRecord } from '../../env'

/** Names that follow the system: what is behind them can change at any time. */
const ALIASES = ['', 'default', 'communications']

export const LTC_INTERFACE_LOST = '独立 LTC 输出接口已断开，请重新选择接口。'

export const isDedicated = (deviceId: string) => !ALIASES.includes(deviceId)

const find = (records: readonly OutputRecord[], id: string) =>
  records.find(({ kind, deviceId }) => kind === 'audiooutput' && deviceId === id)

/** The device on which the programme plays, as far as that is known: only another one may get LTC. */
export function programmeDevice(records: readonly OutputRecord[], deviceId: string): OutputRecord | null {
  const device = find(records, deviceId || 'default')
  // On Linux the system's output belongs to a group of its own, whatever device it plays on.
  return device?.groupId && device.groupId !== 'default' ? device : null
}

/**
 * Why LTC can't be sent to a device while the programme plays on another one, or null when the two are apart. The
 * timecode must never reach the hall, so that whatever isn't known counts as the same device.
 */
export function validateLtcOutputRoute(
  records: readonly OutputRecord[],
  programDeviceId: string,
  ltcDeviceId: string,
): string | null {
  if (!isDedicated(ltcDeviceId)) return '请选择独立 LTC 输出接口，不能使用系统默认输出。'
  const ltc = find(records, ltcDeviceId)
  if (!ltc) return LTC_INTERFACE_LOST
  const program = programmeDevice(records, programDeviceId)
  if (!program || !ltc.groupId) {
    return '无法确认线路独立：请先在播放器中明确选择已连接的主输出接口，再刷新并设置独立 LTC 输出接口。'
  }
  if (program.deviceId === ltc.deviceId || program.groupId === ltc.groupId) {
    return 'LTC 需要与主音频分离的输出接口。请先选择主输出，再选择另一台独立 LTC 接口。'
  }
  return null
}
