import { afterEach, beforeEach, expect, test } from 'vitest'
import { OnlineService, type ServiceReply } from '../../../tests/harness/online-service'
import { MAX_JSON, type NetworkRequest, networkRequester } from './requester'

// One for each test: what was called off may still reach it, and would take the reply of the next.
let service: OnlineService
beforeEach(async () => {
  service = await OnlineService.open({ 'GET /elsewhere': () => ({ body: 'stranger' }) })
})
afterEach(() => service.end())

const request = networkRequester(fetch)
const ask = (reply: ServiceReply, more: Partial<NetworkRequest> = {}) => {
  service.next.push(reply)
  return request({ url: `${service.address}/news`, ...more })
}

test('every status is an answer, and only what was given is sent along', async () => {
  const reply = { status: 429, headers: { ETag: '"1"', 'Retry-After': '30' }, body: { late: true } }
  const { data, ...facts } = await ask(reply, { method: 'POST', body: { a: 1 }, authorization: 'Bearer x' })
  expect([facts, String(data)]).toEqual([{ status: 429, etag: '"1"', retryAfter: '30' }, '{"late":true}'])
  const posted = service.requests.at(-1)
  expect(posted).toMatchObject({
    route: 'POST /news',
    headers: { accept: 'application/json', authorization: 'Bearer x', 'content-type': 'application/json' },
    body: { a: 1 },
  })
  expect(await ask({ status: 304 }, { etag: '"1"' })).toEqual({
    status: 304,
    etag: '',
    data: Buffer.alloc(0),
  })
  const { headers } = service.requests.at(-1)!
  expect([headers['if-none-match'], headers.authorization, headers.cookie]).toEqual([
    '"1"',
    undefined,
    undefined,
  ])
})

test('a token that has run out is an answer too', async () => {
  const reply = { status: 401, headers: { 'WWW-Authenticate': 'Bearer error="invalid_token"' } }
  expect(await ask(reply)).toMatchObject({ status: 401 })
})

test.each<[string, ServiceReply, Partial<NetworkRequest>]>([
  ['Unexpected redirect', { status: 302, headers: { Location: '/elsewhere' } }, {}],
  ['Authentication not supported', { status: 401, headers: { 'WWW-Authenticate': 'Basic' } }, {}],
  ['Response too large', { body: 'x'.repeat(MAX_JSON + 1) }, {}],
  ['Network deadline exceeded', { delayMs: 2000 }, { timeoutMs: 50 }],
  ['Network request cancelled', {}, { signal: AbortSignal.abort() }],
])('%s', async (message, reply, more) => {
  await expect(ask(reply, more)).rejects.toThrow(message)
  expect(service.requests.some(({ route }) => route === 'GET /elsewhere')).toBe(false)
})

test('a reply of just the largest size is read, and one that was called off ends at once', async () => {
  expect((await ask({ body: 'x'.repeat(MAX_JSON) })).data).toHaveLength(MAX_JSON)
  const calledOff = new AbortController()
  const waiting = ask({ delayMs: 5000 }, { signal: calledOff.signal })
  setTimeout(() => calledOff.abort(), 20)
  await expect(waiting).rejects.toThrow('Network request cancelled')
})
