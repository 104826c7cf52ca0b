import { createHmac } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import type { SyncSettingsFrame } from '#shared/sync/frames'
import { type Cable, layCable } from '../../../tests/harness/cable'
import { openServer } from '../lan/server'
import { healthAnswer } from './checks/health'
import { type Computer, FINGERPRINT, frameOf, openComputer } from './testing/computer'
import { SlowSocket } from './testing/slow-socket'

const nextFrame = async (host: Computer, follower: Computer) => {
  const before = follower.frames.length
  await expect.poll(() => host.sync.publish(frameOf()) && follower.frames.length).toBeGreaterThan(before)
  return follower.frames.at(-1)!
}

const part = (revision: number): SyncSettingsFrame => ({
  ...frameOf(),
  seekRevision: 0,
  runs: [],
  meta: undefined,
  settingsChunk: { revision, part: 0, total: 1, data: 'x'.repeat(12_000) },
})

/** A host, and a follower behind a cable. */
async function pair(): Promise<{ host: Computer; follower: Computer; cable: Cable; code: string }> {
  const [host, follower] = await Promise.all([openComputer(), openComputer()])
  const { code } = await host.host()
  const cable = await layCable(host.sync.port, undefined, undefined, host.clock.after)
  onTestFinished(() => cable.end())
  await follower.follow({ address: cable.address, code })
  await expect.poll(() => follower.sync.status().latencyMs).not.toBeNull()
  return { host, follower, cable, code }
}

test('a follower that types address and code gets what the host’s page says, and nobody in between', async () => {
  const { host, follower, cable, code } = await pair()
  expect(follower.sync.status()).toMatchObject({ connected: true, authenticated: true, error: '' })
  expect(host.sync.status().peers).toMatchObject([{ name: follower.sync.discovery.name }])

  const { generation, receivedAt, ...envelope } = await nextFrame(host, follower)
  expect(envelope).toMatchObject({ frame: frameOf(), project: { sourceId: 'show-1', name: 'Show' } })
  expect(follower.sync.claimFrame(generation, receivedAt, 0)).toBe(true)
  host.sync.publishStopAll({ revision: 1, fadeSeconds: 2 })
  await expect.poll(() => follower.stops).toMatchObject([{ revision: 1, fadeSeconds: 2 }])
  expect(follower.sync.claimFrame(generation, receivedAt, 0)).toBe(false)
  expect(follower.sync.claimStopAll(generation, 1)).toBe(true)

  const heard = Buffer.concat(cable.heard).toString()
  for (const secret of [code, 'Show', 'show-1', FINGERPRINT]) expect(heard).not.toContain(secret)
  await follower.sync.stop()
  expect(follower.sync.claimStopAll(generation, 1)).toBe(false)
  await expect.poll(() => host.sync.status().connected).toBe(false)
})

test('a cable that is out for a moment silences the host, and a longer break ends the session on both sides', async () => {
  const { host, follower, cable } = await pair()
  const passes = (ms: number) => {
    for (const { clock } of [host, follower]) clock.advance(ms)
  }
  await nextFrame(host, follower)
  cable.pull()
  passes(1000)
  expect(follower.sync.status().hostSilent).toBe(false)
  passes(1500)
  expect(follower.sync.status()).toMatchObject({ hostSilent: true, connected: true })
  cable.plugIn()
  await nextFrame(host, follower)
  expect(follower.sync.status()).toMatchObject({ hostSilent: false, connected: true })

  cable.pull()
  passes(7200)
  expect([host, follower].map(({ sync }) => sync.status().connected)).toEqual([true, true])
  passes(3000)
  await expect.poll(() => host.sync.status().connected).toBe(false)
  await expect
    .poll(() => follower.sync.status())
    .toMatchObject({
      role: 'follower',
      connected: false,
      authenticated: false,
      error: /^同步连接已断开，各机继续当前播放；确认连接后请重新配对。请确认主机/,
      projectBinding: { projectName: 'Show' },
    })
})

test('whoever takes over from a silent host is left alone by it, as if the session were lost', async () => {
  const { host, follower, cable } = await pair()
  cable.pull()
  expect(follower.sync.takeOver('已由本机接管')).toMatchObject({
    role: 'follower',
    connected: false,
    authenticated: false,
    error: /已由本机接管/,
  })
  cable.plugIn()
  await expect.poll(() => host.sync.status().connected).toBe(false)
  expect(follower.frames).toEqual([])
})

test('a host that ends the session says so, and doesn’t wait for whoever can’t hear it', async () => {
  const { host, follower: lost, cable, code } = await pair()
  const follower = await openComputer()
  await follower.follow({ address: `127.0.0.1:${host.sync.port}`, code })
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  cable.pull()
  const stopped = host.sync.stop()
  await expect
    .poll(() => follower.sync.status())
    .toMatchObject({ authenticated: false, hostEnded: true, error: /^主机已结束同步/ })
  host.clock.advance(1000)
  await stopped
  expect(lost.sync.status().hostEnded).toBe(false)
})

test('a host that falls asleep is lost to its followers: it has not ended anything', async () => {
  const { host, follower } = await pair()
  host.sync.sleep()
  await expect
    .poll(() => follower.sync.status())
    .toMatchObject({ authenticated: false, hostEnded: false, error: /^同步连接已断开/ })
  await expect.poll(() => host.sync.status().role).toBe('off')
})

test('a message that somebody has changed ends that connection alone', async () => {
  const { host, follower, cable, code } = await pair()
  const other = await openComputer()
  await other.follow({ address: `127.0.0.1:${host.sync.port}`, code })
  await expect.poll(() => other.sync.status().latencyMs).not.toBeNull()
  cable.forge()
  host.sync.publish(frameOf())
  await expect.poll(() => follower.sync.status()).toMatchObject({ authenticated: false, error: /连接已断开/ })
  expect(follower.frames).toEqual([])
  await nextFrame(host, other)
  expect(host.sync.status().peers).toHaveLength(1)
})

test('whatever somebody sets a clock to, the session goes on, and frames stay as young as they are', async () => {
  const { host, follower } = await pair()
  for (const ms of [3_600_000, -7_200_000]) {
    follower.clock.setWall(ms)
    expect((await nextFrame(host, follower)).ageMs).toBeLessThan(100)
    host.clock.setWall(ms)
    follower.clock.advance(1000)
    await expect.poll(async () => (await nextFrame(host, follower)).ageMs).toBeLessThan(100)
  }
  expect(follower.sync.status().error).toBe('')
})

test('a network that gets slower for good makes nobody deaf', async () => {
  const { host, follower, cable } = await pair()
  cable.slow(100, 50)
  for (let step = 0; step < 3; step += 1) {
    for (const { clock } of [host, follower]) clock.advance(4000)
    const pongs = follower.statuses.length
    await expect.poll(() => follower.statuses.length).toBeGreaterThan(pongs)
  }
  await expect.poll(() => follower.sync.status().latencyMs).toBeGreaterThan(190)
  expect((await nextFrame(host, follower)).ageMs).toBeGreaterThan(60)
})

test('a follower that is lost holds up none of the others', async () => {
  const { host, follower, cable, code } = await pair()
  const other = await openComputer()
  await other.follow({ address: `127.0.0.1:${host.sync.port}`, code })
  await expect.poll(() => host.sync.status().peers).toHaveLength(2)

  cable.pull()
  // More than its connection can hold.
  for (let revision = 1; revision <= 600; revision += 1) {
    expect(host.sync.publish(part(revision))).toBe(true)
    await new Promise(setImmediate)
  }
  await expect.poll(() => other.frames.at(-1)?.frame.settingsChunk?.revision).toBe(600)
  other.sync.acknowledgeSettings(600)
  await expect
    .poll(() => {
      host.clock.advance(500)
      other.clock.advance(500)
      return host.sync.status().versions[0]?.settingsRevision
    })
    .toBe(600)
  expect(follower.frames).toEqual([])
})

test('a host’s page hears at once that a follower is back which has missed settings', async () => {
  const { host, follower, cable, code } = await pair()
  const other = await openComputer()
  await other.follow({ address: `127.0.0.1:${host.sync.port}`, code })
  await expect.poll(() => host.sync.status().peers).toHaveLength(2)
  const held = () => host.statuses.at(-1)!.versions[0]?.settingsRevision
  cable.pull()
  host.clock.advance(2500)
  host.sync.publish(part(1))
  await expect.poll(() => other.frames).toHaveLength(1)
  other.clock.advance(1000)
  other.sync.acknowledgeSettings(1)
  await expect.poll(held).toBe(1)
  cable.plugIn()
  follower.clock.advance(1000)
  await expect.poll(held).toBe(0)
})

test('eight follow, and the ninth is refused', async () => {
  const host = await openComputer()
  const { code } = await host.host()
  const followers = await Promise.all(Array.from({ length: 9 }, () => openComputer()))
  for (const [at, follower] of followers.entries()) {
    const cable = await layCable(host.sync.port, `127.0.0.${at + 2}`)
    onTestFinished(() => cable.end())
    await follower.follow({ address: cable.address, code })
    await expect
      .poll(() => follower.sync.status())
      .toMatchObject(at < 8 ? { connected: true } : { error: /已满/ })
  }
  expect(host.sync.status().peers).toHaveLength(8)
})

test('a guesser and a second host are told what to do', async () => {
  const host = await openComputer()
  const invitation = await host.host()
  const wrong = { ...invitation, code: invitation.code === '000000' ? '000001' : '000000' }
  const guesser = await openComputer()
  await guesser.follow(wrong)
  await expect
    .poll(() => guesser.sync.status().error)
    .toBe('已连通主机，但配对未完成，请核对主机当前显示的配对码')
  expect(host.sync.status().diagnostics).toMatchObject({ state: 'failed', message: /配对验证未通过/ })
  for (let tries = 0; tries < 5; tries += 1) {
    await guesser.follow(wrong)
    await expect.poll(() => guesser.sync.status().error).not.toBe('')
  }
  expect(guesser.sync.status().error).toMatch(/^配对尝试过于频繁/)
  expect(JSON.stringify([...host.statuses.map(({ diagnostics }) => diagnostics)])).not.toContain(
    invitation.code,
  )

  const second = await openComputer({ port: host.sync.port })
  await expect(second.host()).rejects.toThrow('同步端口被占用')
  expect(second.sync.status()).toMatchObject({ role: 'off', addresses: [] })
})

test('an address with nobody, or with somebody else, has its own words', async () => {
  const follower = await openComputer()
  const free = await openServer(createServer(), { address: '127.0.0.1', port: 0, answersNonsense: false })
  await free.close()
  const web = await openServer(
    createServer((_request, response) => response.end('web')).on('upgrade', (_request, socket) => {
      socket.end('HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n')
    }),
    { address: '127.0.0.1', port: 0, answersNonsense: false },
  )
  onTestFinished(() => web.close())
  const cases = [
    [free.port, /^主机拒绝连接，请确认选中地址的同步服务正在监听。/],
    [web.port, /^目标端口不是兼容的同步主机/],
  ] as const
  for (const [port, error] of cases) {
    await follower.follow({ address: `127.0.0.1:${port}`, code: '123 456' })
    await expect.poll(() => follower.sync.status().error).toMatch(error)
  }
})

test('of the addresses of a host, one that belongs to another computer by now is never told the code', async () => {
  const [host, other] = ['ab', 'cd'].map((byte) => byte.repeat(16)) as [string, string]
  const reached: string[] = []
  const answerAs = (deviceId: string, address: string, port: number) => {
    const server = createServer((_request, response) => response.end(JSON.stringify(healthAnswer(deviceId))))
    server.on('upgrade', (_request, socket) => {
      reached.push(address)
      socket.destroy()
    })
    onTestFinished(() => void server.close())
    return new Promise<number>((resolve) => {
      server.listen(port, address, () => resolve((server.address() as AddressInfo).port))
    })
  }
  const port = await answerAs(other, '127.0.0.2', 0)
  await answerAs(host, '127.0.0.3', port)
  const socket = new SlowSocket()
  const follower = await openComputer({ discovery: { createSocket: socket.create } })
  await follower.sync.configure({ enabled: true })
  const hello = { type: 'hello', id: host, name: 'Host', role: 'host', port, projectName: '' } as const
  for (const address of ['127.0.0.2', '127.0.0.3', '127.0.0.4']) socket.hear(hello, address)

  await follower.follow({ address: `127.0.0.2:${port}`, code: '123456' }, { deviceId: host })
  await expect.poll(() => follower.sync.status().error).not.toBe('')
  expect(reached).toEqual(['127.0.0.3'])
})

test('a host of the older generation is recognised, and never followed', async () => {
  const code = 'ABCD0123ABCD0123ABCD'
  const sign = (text: string) => createHmac('sha256', code).update(text).digest('hex')
  const nonce = 'ab'.repeat(16)
  const older = new WebSocketServer({ port: 0, host: '127.0.0.1', path: '/sync' })
  onTestFinished(() => older.close())
  const answered = vi.fn()
  older.on('connection', (connection) => {
    connection.on('message', (data) => {
      answered(JSON.parse(String(data)))
      const body = JSON.stringify({ type: 'ready' })
      connection.send(JSON.stringify({ seq: 1, body, mac: sign(`${nonce}:host:1:${body}`) }))
    })
    connection.send(JSON.stringify({ type: 'challenge', nonce }))
  })
  const follower = await openComputer()
  const { port } = older.address() as AddressInfo
  await follower.follow({ address: `127.0.0.1:${port}`, code: 'abcd0-123ab-cd012-3abcd' })
  await expect.poll(() => follower.sync.status().error).toMatch(/^主机版本不支持固定演出跟随/)
  expect(answered).toHaveBeenCalledWith(expect.objectContaining({ type: 'pair', fingerprint: FINGERPRINT }))
  expect(follower.sync.status().authenticated).toBe(false)
})

test.each([
  [{ host: '8.8.8.8' }, '局域网 IPv4 地址'],
  [{ host: '192.168.1.2:0' }, '局域网 IPv4 地址'],
  [{ host: '192.168.1.2:1:2' }, '局域网 IPv4 地址'],
  [{ host: 'localhost' }, '局域网 IPv4 地址'],
  [{ code: '12345' }, '6 位配对码'],
  [{ deviceId: 'ab'.repeat(16) }, '主机已离开'],
  [{ fingerprint: 'x' }, '已完成检查的演出'],
  [{ role: 'off' as never }, '主机或跟随机'],
])('a start with %j changes nothing', async (patch, message) => {
  const computer = await openComputer()
  const { code } = await computer.host()
  await expect(computer.follow({ address: '192.168.1.2', code: '123456' }, patch)).rejects.toThrow(message)
  expect(computer.sync.status()).toMatchObject({ role: 'host', code })
})
