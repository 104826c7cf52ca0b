/*
 * Answers whether the firewall of Windows lets other devices in, and opens its settings. A
 * question brings its addresses along or takes them from the current sync route; they are vetted
 * here before LanFirewall puts them to the system. One LanFirewall serves the check, the settings
 * and the quit step. On other platforms there is none, so the state is 'unknown' and the settings
 * report false.
 */
import { isIPv4 } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { FirewallQuestion, FirewallState } from '#shared/lan/bridge'
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { ask } from '../system/system-programs'
import { octetsOf, readIPv4Interfaces } from './addresses/interfaces'
import { type FirewallOptions, LanFirewall } from './firewall/firewall'

/** Over which network computers play together now; ambiguous when over several. */
type SyncRoute = Pick<FirewallQuestion, 'localAddress' | 'peerAddress'> & { readonly ambiguous?: boolean }

type Surroundings = Pick<DesktopContext, 'host' | 'environment'> &
  Partial<Pick<FirewallOptions, 'ask' | 'launch'>>

/** What all that faces other devices shares: it tells whether the firewall of Windows lets them in. */
export function lanSubject(
  { host, environment, ...tools }: Surroundings,
  syncRoute: () => SyncRoute | null,
  readInterfaces = networkInterfaces,
): Subject {
  const { platform, executable, systemRelease } = host.info
  const firewall =
    platform === 'win32'
      ? new LanFirewall({ ask, executable, release: systemRelease, environment, ...tools })
      : null
  // The backslash must stand right before the name: C:\tools\node.exe gives 'Node.js',
  // C:\tools\mynode.exe gives undefined.
  const listedAs = /\\node\.exe$/i.test(executable) ? 'Node.js' : undefined

  // Reads the interfaces anew for each question, since addresses change with the network.
  const isOwn = (address: string) =>
    readIPv4Interfaces(readInterfaces()).some((entry) => entry.address === address)
  const isPeer = (address: string) => {
    const [first = 0] = octetsOf(address)
    return isIPv4(address) && first > 0 && first !== 127 && first < 224
  }

  async function check(question: FirewallQuestion = {}): Promise<FirewallState> {
    if (!firewall) return 'unknown'
    // Without a sync route, the addresses of the question itself count.
    const route: SyncRoute = (question.source === 'sync' && syncRoute()) || question
    const { localAddress: local, peerAddress: peer, ambiguous } = route
    const isClear =
      !ambiguous && (local === undefined || isOwn(local)) && (peer === undefined || isPeer(peer))
    if (isClear) return firewall.check(local, peer)
    // An earlier check still under way is dropped too, and its caller gets 'unknown'.
    firewall.cancel()
    return 'unknown'
  }

  return {
    operations: {
      'ombrixLanFirewall.check': async (_, question) => ({ state: await check(question), listedAs }),
      'relays.openFirewallSettings': () => firewall?.openSettings() ?? false,
    },
    quit: { steps: [{ run: () => firewall?.cancel() }] },
  }
}
