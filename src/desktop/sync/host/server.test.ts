import { request } from 'node:http'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { openComputer } from '../testing/computer'

const statusOf = (port: number, path: string, headers = {}, method = 'GET') =>
  new Promise<number | undefined>((resolve, reject) => {
    const asking = request({ host: '127.0.0.1', port, path, headers, method, agent: false }, (response) => {
      response.resume()
      resolve(response.statusCode)
    })
    asking.on('upgrade', (response, socket) => {
      socket.destroy()
      resolve(response.statusCode)
    })
    asking.on('error', reject).end()
  })

const UPGRADE = {
  Connection: 'Upgrade',
  Upgrade: 'websocket',
  'Sec-WebSocket-Version': '13',
  'Sec-WebSocket-Key': 'AAAAAAAAAAAAAAAAAAAAAA==',
}
const ORIGIN = { Origin: 'http://example.com' }

test('the port answers who is there, and refuses everything else', async () => {
  const host = await openComputer()
  await host.host()
  const { port } = host.sync
  const answers = [
    await statusOf(port, '/sync-health'),
    await statusOf(port, '/sync-health', ORIGIN),
    await statusOf(port, '/sync-health', {}, 'POST'),
    await statusOf(port, '/'),
    await statusOf(port, '/sync-health', UPGRADE),
    await statusOf(port, '/sync-v2', { ...UPGRADE, ...ORIGIN }),
    await statusOf(port, '/sync', UPGRADE),
    await statusOf(port, `/sync-content/${'ab'.repeat(16)}`, UPGRADE),
  ]
  expect(answers).toEqual([200, 404, 404, 404, 101, 403, 404, 403])
  const many = await Promise.all(Array.from({ length: 20 }, () => statusOf(port, '/sync-health')))
  const more = await Promise.all(Array.from({ length: 20 }, () => statusOf(port, '/sync-health')))
  expect([...many, ...more].filter((status) => status === 429)).toHaveLength(10)
})

test('who doesn’t pair, or sends what nobody has asked for, is put out', async () => {
  const host = await openComputer()
  await host.host()
  const open = async () => {
    const connection = new WebSocket(`ws://127.0.0.1:${host.sync.port}/sync-v2`)
    const closed = new Promise((resolve) => connection.on('close', resolve))
    const challenge = await new Promise((resolve) => connection.on('message', resolve))
    return { connection, closed, challenge: JSON.parse(String(challenge)) }
  }
  const first = await open()
  expect(first.challenge).toMatchObject({ type: 'srp-challenge', version: 2 })
  for (let times = 0; times < 5; times += 1) first.connection.send('{}')
  expect(await first.closed).toBe(1008)
  expect(host.sync.status().diagnostics.checks).toHaveLength(1)
  const silent = await open()
  host.clock.advance(8001)
  expect(await silent.closed).toBe(1006)
})
