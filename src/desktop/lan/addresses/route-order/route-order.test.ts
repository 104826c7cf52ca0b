/*
 * Feeds recorded tool output to the macOS and Windows probes and checks the adapter order they
 * derive from it. The macOS cases go through a fake tool that looks its answer up by arguments, so
 * leaving a text out makes that question fail. The Windows parser is called directly with JSON,
 * and its probe only for a release that must not be asked.
 */
import { expect, test, vi } from 'vitest'
import type { Ask } from '../../../system/system-programs'
import { probeMacNetworkOrder } from './mac'
import { parseWindowsNetworkOrder, probeWindowsNetworkOrder } from './windows'

const { signal } = new AbortController()

/**
 * Only en7 and en0 may be found here: the REACH line has no colon after "flags", and utun3 stands
 * under the IPv6 heading.
 */
const NETWORK_INFORMATION = `Network information

IPv4 network interface information
     en7 : flags      : 0x5 (IPv4,DNS)
           address    : 192.168.1.20
           reach      : 0x00000002 (Reachable)
     en0 : flags      : 0x5 (IPv4,DNS)
           address    : 10.0.0.4

   REACH : flags 0x00000002 (Reachable)

IPv6 network interface information
     utun3 : flags    : 0x6 (IPv6)
`
const GLOBAL = `<dictionary> {
  PrimaryInterface : en0
  PrimaryService : 1A2B
  Router : 10.0.0.1
}`

/** A tool that says the recorded text, and fails where there is none. */
const say =
  (texts: Record<string, string>): Ask =>
  async (_program, args) => {
    // The question for the primary adapter has no arguments, so its key is the empty string.
    const text = texts[args.join(' ')]
    if (text === undefined) throw new Error('timed out')
    return text
  }

test.each([
  ['both', { '--nwi': NETWORK_INFORMATION, '': GLOBAL }, ['en0', 'en7']],
  ['the information alone', { '--nwi': NETWORK_INFORMATION }, ['en7', 'en0']],
  ['the primary adapter alone', { '': GLOBAL }, ['en0']],
])('on a Mac, %s tells the order', async (_, texts, order) => {
  expect((await probeMacNetworkOrder(say(texts))(signal)).order).toEqual(order)
})

test('a Mac that answers nothing leaves the order as it was', async () => {
  // The rejection matters: the network object turns it into null and keeps its earlier routes,
  // while an empty order would replace them.
  await expect(probeMacNetworkOrder(say({}))(signal)).rejects.toThrow('unavailable')
})

test('on Windows, real adapters with the cheapest way out come first', () => {
  const adapter = (InterfaceIndex: number, InterfaceAlias: string, more = {}) => ({
    ...{ InterfaceIndex, InterfaceAlias, InterfaceMetric: 25, ConnectionState: 'Connected' },
    ...more,
  })
  const way = (InterfaceIndex: number, RouteMetric: number) => ({
    ...{ InterfaceIndex, RouteMetric, DestinationPrefix: '0.0.0.0/0' },
  })
  const interfaces = [
    adapter(1, 'Saal'),
    adapter(2, 'WLAN', { InterfaceMetric: 50 }),
    adapter(3, 'Mixer'),
    adapter(4, 'vEthernet (WSL)', { InterfaceMetric: 1 }),
    adapter(5, 'Unplugged', { ConnectionState: 'Disconnected' }),
    adapter(6, 'Bridge\u0007'),
    adapter(7, 'Tunnel'),
  ]
  const routes = [way(1, 20), way(1, 5), way(2, 0), way(4, 0), way(5, 0), way(7, 0)]
  const adapters = [
    { Name: 'Saal', Virtual: false, HardwareInterface: true },
    { Name: 'Tunnel', Virtual: true, HardwareInterface: false },
  ]
  const text = `\ufeff${JSON.stringify({ interfaces, routes, adapters })}\r\n`
  // Saal costs 25 + 5 = 30 by its cheaper route and WLAN 50 + 0 = 50, while Mixer has no route and
  // follows them. The two virtual adapters come last, at 1 and 25. Unplugged isn't connected, and
  // the control character rules out the Bridge name.
  expect(parseWindowsNetworkOrder(text)).toEqual({
    order: ['Saal', 'WLAN', 'Mixer', 'vEthernet (WSL)', 'Tunnel'],
    virtualInterfaces: ['Tunnel'],
  })
  expect(() => parseWindowsNetworkOrder('{"interfaces":{}}')).toThrow('unavailable')
})

test('Windows before 10 is not asked', async () => {
  const ask = vi.fn()
  expect(await probeWindowsNetworkOrder(ask, '6.3.9600')(signal)).toEqual({
    order: [],
    virtualInterfaces: [],
  })
  expect(ask).not.toHaveBeenCalled()
})
