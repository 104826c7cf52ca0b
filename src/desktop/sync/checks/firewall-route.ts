import type { Socket } from 'node:net'
import { lanHost, localAddress, remoteAddress } from '../wire/addresses'

/** The addresses between which a session runs; ambiguous when it runs over several networks. */
export type FirewallRoute =
  { readonly ambiguous: true } | { readonly localAddress: string; readonly peerAddress?: string }

/** Works out over which network these connections run; null when there is none but to this computer itself. */
export function firewallRoute(sockets: readonly Socket[]): FirewallRoute | null {
  const isOwn = (address: string) => address.startsWith('127.')
  const routes = sockets
    .map((socket) => ({ localAddress: localAddress(socket), peerAddress: remoteAddress(socket) }))
    .filter(({ localAddress, peerAddress }) => !isOwn(localAddress) || !isOwn(peerAddress))
  const [first] = routes
  if (!first) return null
  const isClear = routes.every(
    ({ localAddress, peerAddress }) =>
      lanHost(localAddress) && lanHost(peerAddress) && localAddress === first.localAddress,
  )
  if (!isClear) return { ambiguous: true }
  return routes.length === 1 ? first : { localAddress: first.localAddress }
}
