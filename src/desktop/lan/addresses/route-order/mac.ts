/*
 * Puts two questions to one macOS tool at the same time and merges the answers into a single
 * adapter order. The primary adapter leads, then the IPv4 adapters as listed, without repeats: a
 * primary en0 and a list of en7, en0 give en0, en7. One answer is enough; the probe rejects only
 * when both questions fail.
 */
import type { Ask } from '../../../system/system-programs'
import type { RouteOrder } from '../rank-addresses'

const TOOL = '/usr/sbin/scutil'
const LIMITS = { limitMs: 1200, largestOutput: 32_768 }

const NAME = '[\\w.-]+'

/** The adapters of the network information, in the system's order. */
export function parseNetworkInfo(text: string): string[] {
  // Text without this heading leaves an empty section, which gives no names instead of an error.
  const [, ipv4 = ''] = text.split('IPv4 network interface information')
  const [own = ''] = ipv4.split('IPv6 network interface information')
  const names = Array.from(
    own.matchAll(new RegExp(`^\\s*(${NAME})\\s*:\\s*flags\\s*:`, 'gm')),
    ([, name]) => name!,
  )
  return [...new Set(names)]
}

/** Empty when there is none. */
export const parsePrimaryInterface = (text: string): string =>
  new RegExp(`^\\s*PrimaryInterface\\s*:\\s*(${NAME})\\s*$`, 'm').exec(text)?.[1] ?? ''

export const probeMacNetworkOrder =
  (ask: Ask) =>
  async (signal: AbortSignal): Promise<RouteOrder> => {
    const [info, primary] = await Promise.allSettled([
      ask(TOOL, ['--nwi'], { ...LIMITS, signal }),
      ask(TOOL, [], { ...LIMITS, signal, input: 'show State:/Network/Global/IPv4\nquit\n' }),
    ])
    if (info.status === 'rejected' && primary.status === 'rejected')
      throw new Error('Network route unavailable')
    const names = [
      primary.status === 'fulfilled' ? parsePrimaryInterface(primary.value) : '',
      ...(info.status === 'fulfilled' ? parseNetworkInfo(info.value) : []),
    ]
    // A missing primary adapter is an empty string until this filter drops it.
    return { order: [...new Set(names)].filter(Boolean), virtualInterfaces: [] }
  }
