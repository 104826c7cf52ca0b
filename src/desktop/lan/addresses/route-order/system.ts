import { release } from 'node:os'
import { type Ask, ask as askSystem } from '../../../system/system-programs'
import type { RouteOrder } from '../rank-addresses'
import { probeMacNetworkOrder } from './mac'
import { probeWindowsNetworkOrder } from './windows'

/** How a system tells over which adapter it sends; undefined where none of its tools does. */
export function systemRouteOrder(
  platform: NodeJS.Platform,
  ask: Ask = askSystem,
): ((signal: AbortSignal) => Promise<RouteOrder>) | undefined {
  if (platform === 'darwin') return probeMacNetworkOrder(ask)
  return platform === 'win32' ? probeWindowsNetworkOrder(ask, release()) : undefined
}
