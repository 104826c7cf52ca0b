import { isHex32 } from '#shared/sync/projects'
import type { SyncRole } from '#shared/sync/records'
import { isRecord } from '#shared/values'
import { isPort } from '../wire/addresses'

const PROTOCOL = 'ombrixlive-sync-discovery'
const VERSION = 2
export const MAX_PACKET_BYTES = 1200
export const MAX_PROJECT_NAME = 120

/** How a computer presents itself. */
export interface Announcement {
  readonly name: string
  readonly role: SyncRole
  readonly port: number
  readonly projectName: string
}

/** "hello" is here, "bye" leaves, and "query" asks everybody to say hello. */
export type Packet =
  | ({ readonly type: 'hello' | 'bye'; readonly id: string } & Announcement)
  | { readonly type: 'query'; readonly id: string }

export const encodePacket = ({ type, id, ...announcement }: Packet): Buffer =>
  Buffer.from(JSON.stringify({ protocol: PROTOCOL, version: VERSION, type, id, ...announcement }))

// biome-ignore lint/suspicious/noControlCharactersInRegex: no name may hold them
const isName = (name: unknown) => typeof name === 'string' && /^[^\u0000-\u001f]{1,80}$/.test(name)

/** What somebody in the network has said; null for anything else that arrives there. */
export function readPacket(bytes: Buffer): Packet | null {
  if (bytes.length > MAX_PACKET_BYTES) return null
  let packet: unknown
  try {
    packet = JSON.parse(bytes.toString())
  } catch {
    return null
  }
  if (!isRecord(packet) || packet.protocol !== PROTOCOL || packet.version !== VERSION) return null
  const { type, id, name, role, port, projectName } = packet
  if (!isHex32(id)) return null
  if (type === 'query') return { type, id }
  if (type !== 'hello' && type !== 'bye') return null
  const isRole = role === 'off' || role === 'host' || role === 'follower'
  const isProject = typeof projectName === 'string' && projectName.length <= MAX_PROJECT_NAME
  if (!isName(name) || String(name).trim() === '' || !isRole || !isPort(port) || !isProject) return null
  return { type, id, name: name as string, role, port, projectName }
}
