import type { NetworkInterfaceInfo } from 'node:os'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SlowSocket } from '../testing/slow-socket'
import { TestClock } from '../testing/test-clock'
import { deviceName } from './device-name'
import { type DiscoveryOptions, ProSyncDiscovery } from './discovery'
import { broadcastFor, networkEntries } from './networks'
import type { Packet } from './packets'

const network = (address: string, netmask = '255.255.255.0', internal = false) => [
  { address, netmask, internal, family: 'IPv4' } as NetworkInterfaceInfo,
]

/** Loopback as if it were an ordinary network. */
const loopback = () => ({ lo: network('127.0.0.1', '255.0.0.0') })

function search(options: Partial<DiscoveryOptions> = {}) {
  const clock = new TestClock()
  const changed = vi.fn()
  const discovery = new ProSyncDiscovery({
    clock,
    changed,
    readInterfaces: loopback,
    platform: 'linux',
    port: 18_999,
    ...options,
  })
  onTestFinished(() => discovery.stop())
  const seen = () => discovery.status().devices.map(({ name, role, host }) => `${name} ${role} ${host}`)
  return { clock, changed, discovery, seen }
}

test('computers see each other at once, follow each other’s changes, and say goodbye', async () => {
  const one = search({ name: 'One' })
  const two = search({ name: 'Two' })
  await one.discovery.start()
  await two.discovery.start()
  await expect.poll(two.seen).toEqual(['One off 127.0.0.1:18949'])
  await expect.poll(one.seen).toEqual(['Two off 127.0.0.1:18949'])

  one.discovery.update({ role: 'host', port: 20_000, projectName: 'Show' })
  await expect.poll(two.seen).toEqual(['One host 127.0.0.1:20000'])
  await one.discovery.stop()
  await expect.poll(two.seen).toEqual([])
  expect(one.discovery.status()).toMatchObject({ enabled: false, devices: [], error: '' })
})

test('each announcement leaves by each network, the goodbye too', async () => {
  const socket = new SlowSocket()
  const readInterfaces = () => ({ eth0: network('10.0.1.5'), wlan0: network('10.0.2.5', '255.255.255.255') })
  const { discovery, clock } = search({ readInterfaces, createSocket: socket.create })
  await discovery.start()
  const round = (type: string) => [`${type} by 10.0.1.5`, `${type} to 10.0.1.255`, `${type} by 10.0.2.5`]
  await expect.poll(() => socket.left).toEqual([...round('hello'), ...round('query')])
  socket.left.length = 0
  // The second round is due while the first is still leaving, and so is the end.
  clock.advance(6000)
  await new Promise(setImmediate)
  await discovery.stop()
  expect(socket.left).toEqual([...round('hello'), ...round('bye'), 'closed'])
})

test('silent computers go, and noise neither fills the list nor leads anywhere', async () => {
  const socket = new SlowSocket()
  const { discovery, clock, seen, changed } = search({ createSocket: socket.create })
  await discovery.start()
  const id = (n: number) => n.toString(16).padStart(32, '0')
  const hear = (packet: object, address = '10.0.0.1') => {
    clock.advance(50)
    socket.hear(packet as Packet, address)
  }
  const hello = { type: 'hello', id: id(1), name: 'One', role: 'host', port: 1000, projectName: '' }
  hear(hello)
  hear(hello, '10.0.0.2')
  hear({ ...hello, name: 'Thief' }, '10.0.0.3')
  for (const odd of [{ port: 0 }, { name: ' ' }, { role: 'king' }, { id: 'x' }, { id: discovery.id }]) {
    hear({ ...hello, id: id(2), ...odd })
  }
  hear({ ...hello, id: id(3) }, '8.8.8.8')
  expect(discovery.status().devices).toMatchObject([
    { name: 'One', addresses: ['10.0.0.1:1000', '10.0.0.2:1000'] },
  ])

  for (let n = 10; n < 200; n += 1) hear({ ...hello, id: id(n) }, `10.0.1.${n}`)
  expect(seen()).toHaveLength(64)
  changed.mockClear()
  for (let n = 0; n < 200; n += 1) socket.hear(hello as Packet, '10.9.9.9')
  clock.advance(200)
  expect(changed.mock.calls.length).toBeLessThan(2)
  clock.advance(14_000)
  for (let n = 0; n < 200; n += 1) socket.hear(hello as Packet, '10.9.9.9')
  socket.hear({ ...hello, id: id(2), name: 'Two' } as Packet, '10.0.0.2')
  expect(seen()).toHaveLength(2)
  clock.advance(14_000)
  expect(seen()).toEqual([])
})

test('a port that is taken leaves the address to be typed', async () => {
  const socket = new SlowSocket()
  socket.bind = () => void setImmediate(() => socket.emit('error', new Error('EADDRINUSE')))
  const { discovery } = search({ createSocket: socket.create })
  await discovery.start()
  expect(discovery.status()).toMatchObject({ enabled: true, error: '局域网发现不可用，可手动输入主机地址' })
})

test.each([
  ['10.1.2.3', '255.255.0.0', '10.1.255.255'],
  ['10.1.2.3', '255.255.255.252', '10.1.2.3'],
  ['10.1.2.3', '255.255.255.254', null],
  ['10.1.2.3', '255.0.255.0', null],
  ['10.1.2.3', '0.0.0.0', null],
  ['10.1.2.3', '', null],
])('everybody beside %s in %s is reached at %s', (address, netmask, expected) => {
  expect(broadcastFor({ address, netmask })).toBe(expected)
})

test('real adapters come first, and those without a router last', () => {
  const listing = {
    docker0: network('172.17.0.1'),
    eth1: network('169.254.1.1'),
    eth0: network('10.0.0.1'),
    lo: network('127.0.0.1', '255.0.0.0', true),
    ppp0: network('8.8.8.8'),
  }
  expect(networkEntries(() => listing, 'linux').map(({ name }) => name)).toEqual(['eth0', 'eth1', 'docker0'])
})

test('a computer without a name of its own has that of the system', () => {
  expect([deviceName(' \u0007Console ', 'x'), deviceName('\u0000', 'system'), deviceName('', '')]).toEqual([
    'Console',
    'system',
    'Ombrixlive',
  ])
})
