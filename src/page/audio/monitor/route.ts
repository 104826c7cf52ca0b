import type { OutputRecord } from '../../env'

/** Why the monitor bus cannot play on the chosen device, in words for the operator; none when it can. */
export function monitorRouteError(records: readonly OutputRecord[], deviceId: string): string | undefined {
  if (!deviceId) return '请先选择监听输出设备。'
  return outputOf(records, deviceId) ? undefined : '监听输出设备已断开，请重新连接并选择设备。'
}

const outputOf = (records: readonly OutputRecord[], deviceId: string) =>
  records.find((record) => record.kind === 'audiooutput' && record.deviceId === deviceId)

/**
 * The fader of the monitor bus. Where the computer's volume scales that very device already, the fader
 * stays open, or the slider would count twice.
 */
export function monitorVolumeForDevice(
  records: readonly OutputRecord[],
  deviceId: string,
  volume: number,
  systemVolumeActive: boolean,
): number {
  const device = outputOf(records, deviceId)
  if (!systemVolumeActive || !(volume > 0) || !device) return volume
  const group = outputOf(records, 'default')?.groupId
  const isSystemDevice = deviceId === 'default' || (!!group && device.groupId === group)
  return isSystemDevice ? 100 : volume
}
