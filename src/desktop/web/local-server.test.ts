import { mkdir, mkdtemp, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { type IncomingHttpHeaders, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { FileIdentity } from '../media/file-identity'
import { formatChunk } from '../media/testing/wav'
import { SESSION_HEADER } from './headers'
import { type LocalServer, startLocalServer } from './local-server'
import type { LoopSamples } from './loop-stream'
import type { MediaFailure } from './media'

const SONG = 'a'.repeat(64)
const GONE = 'b'.repeat(64)
const BROKEN = 'c'.repeat(64)
const bytes = Buffer.from(Array.from({ length: 300 }, (_, at) => at % 256))

let folder: string
let loop: LoopSamples
let server: LocalServer
let checked: FileIdentity | undefined
const failed = vi.fn<(failure: MediaFailure) => void>()

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), '演出 build '))
  const write = async (path: string, text: string | Buffer) => {
    await mkdir(join(folder, path, '..'), { recursive: true })
    await writeFile(join(folder, path), text)
  }
  await write('secret.txt', 'outside')
  await write('client/assets/a.js', 'export {}')
  await write('client/歌 1.css', 'a{}')
  await write(
    'server/index.mjs',
    `export default { fetch: (request) => {
      if (request.url.endsWith('/fails')) throw new Error('<broken>')
      return new Response(request.headers.get('x-ombrix-local-session') + request.headers.get('content-security-policy'),
        { headers: { 'content-security-policy': 'none', 'content-type': 'text/html' } })
    } }`,
  )
  await write('server/index.js', `export { default } from './index.mjs'`)
  await write('server/package.json', '{"type":"module"}')
  await write('song.mp3', bytes)
  loop = {
    ...{ path: join(folder, 'song.mp3'), format: formatChunk().body, sampleRate: 8000 },
    ...{ at: 100, frames: 50, frameBytes: 4 },
  }
  await write('huge.wav', Buffer.alloc(8 * 1024 * 1024))
  server = await startLocalServer({
    buildFolder: folder,
    caption: 'system',
    log: () => {},
    media: {
      resolve(id) {
        if (id === BROKEN) throw Object.assign(new Error('disk'), { code: 'EIO' })
        if (id === GONE) return { path: join(folder, 'gone') }
        if (id === SONG)
          return { path: join(folder, 'song.mp3'), mimeType: 'audio/mpeg', verification: checked }
        return id === 'd'.repeat(64) ? { path: join(folder, 'huge.wav') } : null
      },
      loopSamples: async (id) => (id === SONG ? loop : null),
      failed,
    },
  })
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})
beforeEach(() => failed.mockClear())

interface Answer {
  status: number | undefined
  headers: IncomingHttpHeaders
  body: Buffer
}

function ask(path: string, headers: Record<string, string> = {}, method = 'GET'): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const sent = { [SESSION_HEADER]: server.sessionToken, ...headers }
    request({ port: server.port, host: '127.0.0.1', path, method, headers: sent }, (response) => {
      const chunks: Buffer[] = []
      response.on('data', (chunk) => chunks.push(chunk))
      response.on('end', () =>
        resolve({ status: response.statusCode, headers: response.headers, body: Buffer.concat(chunks) }),
      )
    })
      .on('error', reject)
      .end()
  })
}

test.each([
  ['without the secret', { [SESSION_HEADER]: '' }, 'GET', 403],
  ['with a wrong secret', { [SESSION_HEADER]: 'x'.repeat(43) }, 'GET', 403],
  ['under another name', { host: 'localhost:1' }, 'GET', 403],
  ['to write', {}, 'POST', 405],
])('nobody gets in %s', async (_, headers, method, status) => {
  for (const path of ['/', `/media/${SONG}`, '/assets/a.js']) {
    expect((await ask(path, headers as Record<string, string>, method)).status).toBe(status)
  }
})

test('a window that is opening gets the page by its invitation, once and not too early', async () => {
  const { address, release } = server.invite()
  const path = address.slice(server.origin.length)
  const uninvited = { [SESSION_HEADER]: '' }
  const invited = ask(path, uninvited)
  expect((await ask(path, uninvited)).status).toBe(403)
  const early = await Promise.race([invited, 'kept back'])
  release()
  expect([early, (await invited).status]).toEqual(['kept back', 200])
})

test('the page that was drawn ahead is given out once, since its policy lets its own scripts run', async () => {
  await server.rehearse()
  const windows = [server.invite(), server.invite()]
  const policies = new Set<string>()
  for (const { address, release } of windows) {
    release()
    const { headers, body } = await ask(address.slice(server.origin.length), { [SESSION_HEADER]: '' })
    const policy = String(headers['content-security-policy'])
    expect(String(body)).toContain(policy)
    policies.add(policy)
  }
  expect(policies.size).toBe(2)
})

test.each([
  ['bytes=0-', 206, 'bytes 0-299/300'],
  ['bytes=-500', 206, 'bytes 0-299/300'],
  ['bytes=-10', 206, 'bytes 290-299/300'],
  ['bytes=10-19', 206, 'bytes 10-19/300'],
  ['bytes=0-99999', 206, 'bytes 0-299/300'],
  ['bytes=100-50', 416, 'bytes */300'],
  ['bytes=300-', 416, 'bytes */300'],
  ['bytes=-0', 416, 'bytes */300'],
  ['bytes=0-1,5-6', 416, 'bytes */300'],
  ['Bytes=0-1', 416, 'bytes */300'],
  ['bytes= 0-1', 416, 'bytes */300'],
])('the range "%s" of a song is answered with %i', async (range, status, contentRange) => {
  const answer = await ask(`/media/${SONG}`, { range })
  expect([answer.status, answer.headers['content-range']]).toEqual([status, contentRange])
  if (status === 206) {
    const [start, end] = contentRange.match(/\d+/g)!.map(Number)
    expect(answer.body.equals(bytes.subarray(start, end! + 1))).toBe(true)
    expect(answer.headers['content-length']).toBe(String(answer.body.length))
  }
})

test('a long song comes in short answers, so that none of them holds a connection', async () => {
  const size = 8 * 1024 * 1024
  const from = async (start: number) => {
    const { headers, body } = await ask(`/media/${'d'.repeat(64)}`, { range: `bytes=${start}-` })
    expect(headers['content-range']).toBe(`bytes ${start}-${start + body.length - 1}/${size}`)
    return body.length
  }
  expect(await from(0)).toBeLessThanOrEqual(512 * 1024)
  expect(await from(size - 10)).toBe(10)
})

test('a range of a song is repeated for a day, wherever the browser reads', async () => {
  const path = `/media/${SONG}?loop=10-13`
  const pass = bytes.subarray(140, 152)
  const start = await ask(path, { range: 'bytes=0-199' })
  expect(start.headers['cache-control']).toBe('no-store')
  const head = start.body.indexOf('data') + 8
  const size = head + 24 * 60 * 60 * 8000 * 4
  expect(start.headers['content-range']).toBe(`bytes 0-199/${size}`)
  expect(start.body.subarray(head).equals(Buffer.alloc(200 - head, pass))).toBe(true)

  const later = await ask(path, { range: `bytes=${head + 12_000_005}-${head + 12_000_104}` })
  expect(later.body.equals(Buffer.alloc(105, pass).subarray(5))).toBe(true)
  const end = await ask(path, { range: `bytes=${size - 3}-` })
  expect(end.body.equals(pass.subarray(9))).toBe(true)
  const whole = await ask(path, { range: `bytes=0-${size - 1}` })
  expect(whole.headers['content-range']).toBe(`bytes 0-${whole.body.length - 1}/${size}`)
  expect(whole.body.length).toBeLessThanOrEqual(512 * 1024)
})

test.each(['', '3', '10-10', '13-10', '10-51', '-1-5', '1.5-3', '0-50-60'])(
  'the range "%s" is no loop',
  async (range) => {
    const answer = await ask(`/media/${SONG}?loop=${range}`, { range: 'bytes=0-' })
    expect(answer.status).toBe(404)
  },
)

test('the browser keeps a song only as it was checked', async () => {
  const kept = async () => (await ask(`/media/${SONG}`)).headers['cache-control']
  expect(await kept()).toBe('no-store')
  checked = await stat(join(folder, 'song.mp3'))
  expect(await kept()).toBe('private, max-age=31536000, immutable')
  await utimes(join(folder, 'song.mp3'), 1, 1)
  expect(await kept()).toBe('no-store')
})

test('what can not be served is reported, what was never a song is not', async () => {
  expect((await ask(`/media/${SONG.toUpperCase()}`)).status).toBe(404)
  expect((await ask(`/media/${SONG}/`)).status).toBe(404)
  expect(failed).not.toHaveBeenCalled()
  expect((await ask(`/media/${'e'.repeat(64)}`)).status).toBe(404)
  expect((await ask(`/media/${GONE}`)).status).toBe(404)
  expect((await ask(`/media/${BROKEN}`)).status).toBe(500)
  expect(failed.mock.calls.map(([{ stage, errno }]) => [stage, errno])).toEqual([
    ['lookup', 'MISSING_INDEX'],
    ['stat', 'ENOENT'],
    ['resolve', 'EIO'],
  ])
})

test('files come out of the folder of the page, and out of no other', async () => {
  const hashed = await ask('/assets/a.js')
  expect(hashed.headers).toMatchObject({
    'cache-control': 'public, max-age=31536000, immutable',
    'content-type': 'text/javascript; charset=utf-8',
  })
  expect((await ask(`/${encodeURIComponent('歌 1.css')}`, {}, 'HEAD')).headers).toMatchObject({
    'cache-control': 'no-cache',
    'content-length': '3',
  })
  for (const path of [
    '/../secret.txt',
    '/%2e%2e/secret.txt',
    '/%2e%2e%2fsecret.txt',
    '/..%5csecret.txt',
    '/%00',
    '/%',
  ]) {
    expect((await ask(path)).body.toString()).not.toContain('outside')
  }
})

test('other paths are rendered, without the secret and under one policy', async () => {
  const { headers, body } = await ask('/')
  const policy = String(headers['content-security-policy'])
  expect(policy).toMatch(/script-src 'self' 'nonce-[A-Za-z0-9+/]{24}';/)
  expect(body.toString()).toBe(`null${policy}`)
  const failure = await ask('/fails')
  expect(failure.status).toBe(500)
  expect(failure.body.toString()).toContain('&lt;broken&gt;')
})

test.skipIf(process.platform !== 'linux')('a thousand aborted requests leave no open file', async () => {
  const open = async () => (await readdir('/proc/self/fd')).length
  const before = await open()
  const aborted = () =>
    new Promise<void>((resolve) => {
      const asked = request({
        port: server.port,
        path: `/media/${'d'.repeat(64)}`,
        headers: {
          host: `127.0.0.1:${server.port}`,
          [SESSION_HEADER]: server.sessionToken,
          range: 'bytes=5-',
        },
      })
      asked.on('error', () => {})
      asked.on('close', resolve)
      asked.on('response', (response) => response.once('data', () => asked.destroy()))
      asked.end()
    })
  for (let round = 0; round < 20; round += 1) await Promise.all(Array.from({ length: 50 }, aborted))
  await vi.waitFor(async () => expect(await open()).toBeLessThanOrEqual(before + 2), 10_000)
})

test('the port of the last run is taken again, and another one when it is gone', async () => {
  const options = {
    buildFolder: folder,
    caption: 'system' as const,
    log: () => {},
    media: { resolve: () => null, loopSamples: async () => null, failed },
  }
  const beside = await startLocalServer({ ...options, preferredPort: server.port })
  expect(beside.port).not.toBe(server.port)
  // From 32768 on, systems give ports to whoever asks.
  expect(beside.port).toBeLessThan(32_768)
  await beside.close()
  const next = await startLocalServer({ ...options, preferredPort: beside.port })
  expect(next.port).toBe(beside.port)
  await next.close()
})
