import { isIPv4, type Socket } from 'node:net'
import { SYNC_PORT } from '#shared/sync/records'

export interface Endpoint {
  readonly host: string
  readonly port: number
}

/** Whether an address belongs to a local network, or to this computer itself. */
export function lanHost(address: string): boolean {
  if (!isIPv4(address)) return false
  const [first, second = 0] = address.split('.').map(Number)
  return (
    first === 10 ||
    first === 127 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 169 && second === 254)
  )
}

export const isPort = (port: unknown): port is number =>
  Number.isInteger(port) && Number(port) >= 1 && Number(port) <= 65_535

export const endpointText = ({ host, port }: Endpoint): string => `${host}:${port}`

/** The address of a host as an operator types it, with or without the port. */
export function parseEndpoint(text: unknown): Endpoint {
  const [host = '', port, ...more] = String(text ?? '')
    .trim()
    .split(':')
  const number = port === undefined ? SYNC_PORT : /^\d{1,5}$/.test(port) ? Number(port) : 0
  if (more.length > 0 || !lanHost(host) || !isPort(number)) throw new Error('请输入主机的局域网 IPv4 地址')
  return { host, port: number }
}

const plain = (address: string | undefined) => (address ?? '').replace(/^::ffff:/, '')

export const remoteAddress = (socket: Socket): string => plain(socket.remoteAddress)
export const localAddress = (socket: Socket): string => plain(socket.localAddress)
