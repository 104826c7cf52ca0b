/*
 * Follows an address from the system's listing to the ranked list that is told: reading and
 * filtering, sorting adapter names into kinds, ranking, and the polling that joins them. The first
 * three are plain functions called directly. The network object gets its entries and route answers
 * from the test, so a probe stays open until the test answers it. Fake timers also replace
 * Date.now, the object's default clock, so moving the time on drives both the interval and the age
 * checks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { interfaceKind } from './interface-kind'
import { type InterfaceEntry, readIPv4Interfaces } from './interfaces'
import { ProRemoteNetwork } from './network'
import { type RouteOrder, rankAddresses } from './rank-addresses'

const entry = (name: string, address: string): InterfaceEntry => ({ name, address, netmask: '255.255.255.0' })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('only addresses that lead in from outside are read, in natural order', () => {
  const record = (address: string, family: unknown = 'IPv4', internal = false) =>
    ({ address, family, internal, netmask: '255.0.0.0' }) as never
  expect(
    readIPv4Interfaces({
      en10: [record('10.0.0.10'), record('10.0.0.9', 4)],
      en2: [record('8.8.4.4'), record('fe80::1', 'IPv6'), record('169.254.3.4'), record('10.0.0.256')],
      lo0: [record('127.0.0.1'), record('10.1.1.1', 'IPv4', true), null as never],
      odd: 'no list' as never,
    }).map(({ name, address }) => `${name} ${address}`),
  ).toEqual(['en2 8.8.4.4', 'en10 10.0.0.9', 'en10 10.0.0.10'])
  expect(() => readIPv4Interfaces(undefined)).toThrow('unavailable')
})

test.each([
  ['en0', 0],
  ['wlp3s0', 0],
  ['Ethernet 2', 0],
  ['bridge100', 2],
  ['br-', 2],
  ['br10', 1],
  ['br-lan', 1],
  ['My VPN', 2],
  ['以太网 2', 1],
  ['以太网 2', 0, 'win32'],
  ['vEthernet (WSL)', 1],
  ['vEthernet (WSL)', 2, 'win32'],
] as const)('the adapter "%s" is of kind %i', (name, kind, platform?: NodeJS.Platform) => {
  expect(interfaceKind(name, platform)).toBe(kind)
})

const routes = (...order: string[]): RouteOrder => ({ order, virtualInterfaces: ['Bühne'] })

test.each([
  [
    'a real adapter before a bridge that carries the route',
    ['bridge100 10.0.0.1', 'en0 10.0.0.2'],
    routes('bridge100'),
    'darwin',
    ['10.0.0.2', '10.0.0.1'],
  ],
  [
    'the adapter of the route, also with a public address',
    ['en0 192.168.1.2', 'en5 20.1.1.1'],
    routes('en5', 'en0'),
    'darwin',
    ['20.1.1.1', '192.168.1.2'],
  ],
  [
    'private addresses where no route tells',
    ['en0 20.1.1.1', 'en5 172.31.1.1'],
    undefined,
    'linux',
    ['172.31.1.1', '20.1.1.1'],
  ],
  [
    'on Windows an adapter that somebody named before a virtual one',
    ['Bühne 10.0.0.1', 'Saal 10.0.0.2', 'WLAN 10.0.0.3', 'Saal 10.0.0.3'],
    routes('Saal'),
    'win32',
    ['10.0.0.2', '10.0.0.3', '10.0.0.1'],
  ],
] as const)('ranks %s', (_, entries, route, platform, ranked) => {
  const given = entries.map((text) => entry(...(text.split(' ') as [string, string])))
  expect(rankAddresses(given, route, platform)).toEqual(ranked)
})

function watch(entries: InterfaceEntry[]) {
  const probes: { answer(route: RouteOrder): void; signal: AbortSignal }[] = []
  const onChange = vi.fn()
  const readEntries = vi.fn(() => entries)
  const network = new ProRemoteNetwork({
    onChange,
    readEntries,
    platform: 'darwin',
    probeOrder: (signal) => new Promise((answer) => probes.push({ answer, signal })),
  })
  return { network, probes, onChange, readEntries }
}

test('tells the addresses at once, then only what changes', async () => {
  const entries = [entry('en0', '10.0.0.1')]
  const { network, onChange, readEntries, probes } = watch(entries)
  network.start()
  expect(onChange.mock.calls).toEqual([[['10.0.0.1']]])
  // No time has passed since the forced read in start, so all five calls return before they read.
  for (let poll = 0; poll < 5; poll += 1) network.refresh()
  expect(readEntries).toHaveBeenCalledTimes(1)
  entries.push(entry('en1', '10.0.0.2'))
  await vi.advanceTimersByTimeAsync(1500)
  expect(onChange).toHaveBeenLastCalledWith(['10.0.0.1', '10.0.0.2'])
  entries.length = 0
  // Force is needed here, as the last read happened at this same instant.
  network.refresh(true)
  expect(onChange).toHaveBeenLastCalledWith([])
  network.stop()
  expect(probes[0]?.signal.aborted).toBe(true)
  expect(network.entries).toEqual([])
  network.start()
  // Stopping forgets what was told last, so the restart tells the empty list again: one address,
  // two, none, none.
  expect(onChange).toHaveBeenCalledTimes(4)
  network.stop()
})

test('routes of a network that changed meanwhile count for nothing, and are asked again', async () => {
  const entries = [entry('en0', '10.0.0.1'), entry('en1', '10.0.0.2')]
  const { network, onChange, probes } = watch(entries)
  network.start()
  entries[1] = entry('en1', '10.0.0.3')
  await vi.advanceTimersByTimeAsync(1500)
  // The answer belongs to the first probe, but the read at 1500 ms saw a change, so it is dropped.
  // A new probe must wait 5000 ms from the first one: the poll at 4500 is too early, the one at
  // 6000 asks.
  probes[0]?.answer(routes('en1'))
  await vi.advanceTimersByTimeAsync(3000)
  expect(probes).toHaveLength(1)
  expect(onChange).toHaveBeenLastCalledWith(['10.0.0.1', '10.0.0.3'])
  await vi.advanceTimersByTimeAsync(1500)
  probes[1]?.answer(routes('en1'))
  await vi.advanceTimersByTimeAsync(0)
  expect(onChange).toHaveBeenLastCalledWith(['10.0.0.3', '10.0.0.1'])
  // Without a change the pause is 30 seconds. Counted from 6000, the next probe falls on the poll
  // at 36,000, between the checks at 34,000 and 37,000.
  await vi.advanceTimersByTimeAsync(28_000)
  expect(probes).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(3000)
  expect(probes).toHaveLength(3)
  network.stop()
})
