import { networkInterfaces } from 'node:os'
import { afterEach, expect, test, vi } from 'vitest'
import { OnlineService } from '../../../../tests/harness/online-service'
import { RelayService } from '../../../../tests/harness/relay-service'
import { askAsPhone, type PhoneRequest } from '../testing/phone'
import { createService, PAGES, published } from '../testing/service'

let service: OnlineService | null = null
afterEach(async () => {
  vi.useRealTimers()
  await service?.end()
  service = null
})

const command = (more: Record<string, unknown>) => ({ id: 'phone-0001', ...more })

/** A computer in its room at the relay, and a phone that comes from there. */
async function open(options: Parameters<typeof createService>[0] = {}) {
  const relay = new RelayService(async () => PAGES)
  service = (await OnlineService.open()).add(relay)
  const computer = createService({ service: service.address, ...options })
  const { remote } = computer
  const publish = (more = {}) => remote.publishState(published(more))
  publish()
  await remote.start({ internet: true })
  const becomes = (status: string) => expect.poll(() => remote.status().internetStatus).toBe(status)
  await becomes('ready')
  const link = remote.status().publicUrl
  const states = () => relay.frames.filter(({ type }) => type === 'state')
  await expect.poll(() => states().length).toBeGreaterThan(0)
  const ask = (path: string, request: PhoneRequest = {}, by = link) =>
    askAsPhone(by, `${new URL(by).pathname.replace('monitor.html', '')}api/${path}`, request)
  return { ...computer, relay, states, publish, becomes, link, ask }
}

test('a phone from anywhere sees the show and steers it, and the relay never learns its key', async () => {
  const { ask, link, remote, acted, told, relay, states, publish } = await open()
  const first = await ask('state')
  expect(first.body).toMatchObject({ available: true, tracks: [{ id: 'song' }], textCues: [{ id: 'sheet' }] })
  expect(first.body.stateAgeMs).toBeLessThan(1000)
  expect((await ask('action', { body: command({ type: 'next' }) })).body).toMatchObject({ ok: true })
  // The same command comes once more, this time through the hall.
  const again = await askAsPhone(remote.status().lanUrls[0]!, '/api/action', {
    body: command({ type: 'next' }),
  })
  expect(again.body).toMatchObject({ ok: true })
  expect(acted).toHaveLength(1)

  const { tracks, categories, projects, textCues, ...rest } = published({ volume: 0.5 })
  remote.publishState(rest)
  await expect.poll(() => states().length).toBe(2)
  expect(states()[1]).toMatchObject({ full: false })
  expect(Object.keys(states()[1]!.snapshot as object)).not.toContain('tracks')
  expect((await ask('state')).body).toMatchObject({ volume: 0.5, tracks: [{ id: 'song' }] })
  publish({ tracks: [] })
  await expect.poll(async () => (await ask('state')).body.tracks).toEqual([])

  const display = remote.status().monitorPublicUrl
  expect((await ask('monitor', {}, display)).body).toMatchObject({ snapshot: null })
  await expect.poll(() => told).toEqual([['watching', true]])
  remote.publishMonitor({ trackId: 'song', sampledAt: Date.now() })
  await expect.poll(async () => (await ask('monitor', {}, display)).body.snapshot?.trackId).toBe('song')
  const stop = await ask('action', { body: command({ type: 'stop' }) }, display)
  expect(stop.body).toEqual({ ok: false, error: '连接已失效，请重新扫码' })
  const heard = JSON.stringify(relay.frames)
  for (const url of [link, display]) expect(heard).not.toContain(new URL(url).hash.replace('#token=', ''))
})

test('what lay too long at the relay, or on the way to it, doesn’t act', async () => {
  const { ask, relay, acted } = await open()
  const next = async (delayMs: number, tappedMsAgo: number) => {
    relay.delayMs = delayMs
    const { receivedAt } = (await ask('state')).body
    return (await ask('action', { body: command({ type: 'next', issuedAt: receivedAt - tappedMsAgo }) })).body
  }
  const expired = { ok: false, error: '遥控指令已过期，请确认状态后重新操作' }
  expect(await next(2600, 0)).toEqual(expired)
  expect(await next(0, 2600)).toEqual(expired)
  expect(acted).toEqual([])
  expect(await next(0, 500)).toMatchObject({ ok: true })
})

test('with a new link the room stays, and every old one is turned away there too', async () => {
  const { ask, link, remote } = await open()
  const renewed = (await remote.start({ renew: true })).publicUrl
  expect(new URL(renewed).pathname).toBe(new URL(link).pathname)
  await expect.poll(async () => (await ask('state')).status).toBe(401)
  expect(await ask('state', {}, renewed)).toMatchObject({ status: 200 })
})

test('after a break the computer comes back by itself, and the hall notices nothing', async () => {
  const { ask, remote, relay, becomes } = await open()
  relay.refusal = 1013
  relay.end()
  await becomes('starting')
  expect(remote.status()).toMatchObject({ publicUrl: '', error: expect.stringContaining('正在重连') })
  const hall = remote.status().lanUrls[0]!
  expect(await askAsPhone(hall, '/api/state')).toMatchObject({ status: 200 })
  expect(await ask('state')).toMatchObject({ status: 503 })
  await expect
    .poll(() => remote.status(), { timeout: 5000 })
    .toMatchObject({
      internetStatus: 'error',
      error: '互联网遥控服务当前繁忙，正在重连；局域网仍可使用。',
    })
  relay.refusal = null
  await becomes('ready')
  await expect.poll(async () => (await ask('state')).status).toBe(200)
})

test('a relay that says nothing any more is left for a new connection', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let now = Date.now()
  const { relay, becomes } = await open({ now: () => now })
  relay.silent = true
  now += 35_001
  vi.advanceTimersByTime(5000)
  await becomes('starting')
  relay.silent = false
  await becomes('ready')
})

test('a computer that has moved to another network connects anew at once', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let hasMoved = false
  const readInterfaces = () => (hasMoved ? {} : networkInterfaces())
  const { becomes, relay } = await open({ network: { readEntries: () => [], readInterfaces } })
  hasMoved = true
  vi.advanceTimersByTime(5000)
  await expect.poll(() => relay.frames.filter(({ type }) => type === 'hello').length).toBe(2)
  hasMoved = false
  await becomes('ready')
})

test('a show that is too large for the relay is told, and comes back when it fits', async () => {
  const { publish, becomes, remote } = await open()
  const name = '长'.repeat(256)
  publish({ tracks: Array.from({ length: 5000 }, (_, at) => ({ id: `${at}${name}`.slice(0, 128), name })) })
  await becomes('error')
  expect(remote.status().error).toContain('演出数据过大')
  publish()
  await becomes('ready')
})
