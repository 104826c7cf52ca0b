import { isHex32 } from '#shared/sync/projects'
import type { SyncDevice, SyncStart } from '#shared/sync/records'
import { type Endpoint, endpointText, parseEndpoint } from '../wire/addresses'

const MAX_OTHER_ADDRESSES = 7

/** The address of a host, with the others at which it was seen when it was picked from the list. */
export function addressesFor(devices: readonly SyncDevice[], host: string, deviceId?: string): Endpoint[] {
  const endpoint = parseEndpoint(host)
  if (deviceId === undefined) return [endpoint]
  if (!isHex32(deviceId)) throw new Error('请选择有效的局域网设备')
  const device = devices.find(({ id, role }) => id === deviceId && role === 'host')
  if (!device) throw new Error('主机已离开，请刷新局域网设备后重试')
  const chosen = endpointText(endpoint)
  if (!device.addresses.includes(chosen)) throw new Error('主机地址已更新，请重新选择主机')
  const others = device.addresses.filter((address) => address !== chosen)
  return [endpoint, ...others.slice(0, MAX_OTHER_ADDRESSES).map(parseEndpoint)]
}

/** Where a follower has to go, and with which code, as the operator has typed or picked it. */
export function wayTo(devices: readonly SyncDevice[], { host = '', code, deviceId }: SyncStart) {
  const endpoints = addressesFor(devices, host, deviceId)
  const typed = String(code ?? '')
    .replace(/[-\s]/g, '')
    .toUpperCase()
  if (!/^(?:\d{6}|[A-F0-9]{20})$/.test(typed)) throw new Error('请输入主机显示的 6 位配对码')
  return { endpoints, code: typed, target: { host, ...(deviceId !== undefined && { deviceId }) } }
}
