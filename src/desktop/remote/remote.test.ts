import { createServer, Server } from 'node:http'
import { expect, test, vi } from 'vitest'
import type { RemoteStatus } from '#shared/remote/records'
import { openServer } from '../lan/server'
import { openPhonePort } from './open-port'
import { askAsPhone, type PhoneRequest } from './testing/phone'
import { createService, published } from './testing/service'

const command = (more: Record<string, unknown>) => ({ id: 'phone-0001', ...more })

async function open(options?: Parameters<typeof createService>[0]) {
  const service = createService(options)
  service.remote.publishState(published())
  const status = await service.remote.start()
  const link = status.lanUrls[0]!
  const display = status.monitorLanUrls[0]!
  return {
    ...service,
    link,
    display,
    ask: (path: string, request?: PhoneRequest) => askAsPhone(link, path, request),
    askDisplay: (path: string, request?: PhoneRequest) => askAsPhone(display, path, request),
  }
}

test('a phone loads its page, sees the show, and what it holds is left out', async () => {
  const { ask, link, remote } = await open()
  const page = await ask('/')
  expect(page.body).toBe(`<meta content="${new URL(link).origin}/a.png">`)
  expect(page.headers['content-security-policy']).toContain("default-src 'none'")

  const first = await ask('/api/state')
  expect(first.body).toMatchObject({
    available: true,
    tracks: [{ id: 'song' }],
    lyrics: null,
    lyricsRevision: '',
  })
  const { textCuesRevision } = first.body
  const next = await ask(`/api/state?transport=1&textRevision=${textCuesRevision}`)
  expect(next.body).toMatchObject({ partial: true, textCuesRevision, projectId: 'show' })
  for (const left of ['tracks', 'categories', 'projects', 'textCues'])
    expect(next.body).not.toHaveProperty(left)
  expect(remote.status().lanClientConnected).toBe(false)
})

test('what is long takes a small part of its length on the way', async () => {
  const { link, ask } = await open()
  const packed = await fetch(new URL('/remote.js', link))
  expect(Number(packed.headers.get('content-length'))).toBeLessThan(1000)
  expect(await packed.text()).toBe((await ask('/remote.js')).body)
})

test('phones learn how many text cards they don’t get', async () => {
  const { ask, askDisplay, remote } = await open()
  const kinds = [...new Array(100).fill('note'), ...new Array(100).fill('program')]
  remote.publishState(published({ textCues: kinds.map((kind, at) => ({ id: `cue-${at}`, kind, text: '' })) }))
  remote.publishMonitor({ trackId: 'song', position: 0 })
  // The next state leaves the same texts out.
  remote.publishState(published({ textCues: undefined }))
  const { textCues, leftOut } = (await ask('/api/state')).body
  expect([textCues.length, leftOut]).toEqual([128, { cues: 72, programs: 72 }])
  expect((await askDisplay('/api/monitor')).body.snapshot.programsLeftOut).toBe(72)
  remote.publishState(published({ textCues: [] }))
  expect((await ask('/api/state')).body).not.toHaveProperty('leftOut')
})

test('with nothing new a poll stays small, however much the phone holds; new lists come at once', async () => {
  const { ask, remote } = await open()
  const tracks = Array.from({ length: 3000 }, (_, at) => ({
    id: `card-${at}`,
    name: `A song with a name ${at}`,
  }))
  const cue = { id: 'cue', kind: 'note', text: 'x'.repeat(20_000) }
  const stageAssistant = { cue: { deliveryId: 'delivery', sentAt: 1, cue } }
  remote.publishState(published({ tracks, textCues: [cue], stageAssistant }))
  const poll = async (held: Record<string, string> = {}) =>
    (await ask(`/api/state?${new URLSearchParams(held)}`)).body
  const { textCuesRevision: textRevision, libraryRevision } = await poll()
  const { tracks: _, categories, projects, textCues, ...clock } = published({ position: 12 })
  remote.publishState(clock)
  const answer = await poll({ textRevision, libraryRevision })
  expect(answer).toMatchObject({ partial: true, position: 12 })
  expect(JSON.stringify(answer).length).toBeLessThan(3000)
  remote.publishState(published({ tracks: tracks.slice(1) }))
  expect((await poll({ textRevision, libraryRevision })).tracks).toHaveLength(2999)
})

test('the stage display gets picture and running orders, and the page hears that it is watched', async () => {
  const { askDisplay, remote, told } = await open()
  expect((await askDisplay('/api/monitor')).body).toMatchObject({ snapshot: null, available: false })
  expect(told).toEqual([['watching', true]])
  const lyrics = { version: 1, id: 'l', fileName: 'a.lrc', offsetMs: 0, lines: [{ time: 0, text: 'La' }] }
  const frame = { trackId: 'song', lyricsEnabled: true, sampledAt: Date.now() - 1000 }
  remote.publishMonitor({ ...frame, lyrics })
  remote.publishMonitor(frame)
  const { body } = await askDisplay('/api/monitor')
  expect(body).toMatchObject({ available: true, snapshot: { lyrics, programs: [{ id: 'sheet' }] } })
  expect(body.snapshotAgeMs).toBeGreaterThanOrEqual(1000)
  const { programsRevision, lyricsRevision } = body.snapshot
  const held = `programRevision=${programsRevision}&lyricsRevision=${lyricsRevision}`
  const { snapshot } = (await askDisplay(`/api/monitor?${held}`)).body
  expect(snapshot).not.toHaveProperty('programs')
  expect(snapshot).not.toHaveProperty('lyrics')
  remote.publishMonitor({ ...frame, trackId: 'another' })
  expect((await askDisplay('/api/monitor')).body.snapshot.lyrics).toBeNull()
})

const long = 'x'.repeat(5000)

test.each<[status: number, error: string, path: string, request: PhoneRequest & { by?: 'display' }]>([
  [403, '来源无效', '/api/state', { headers: { Host: 'localhost:1' } }],
  [403, '来源无效', '/', { headers: { Origin: 'http://elsewhere' } }],
  [401, '连接已失效，请重新扫码', '/api/state', { token: 'wrong' }],
  [401, '连接已失效，请重新扫码', '/api/state', { by: 'display' }],
  [401, '监控链接已失效，请重新扫码', '/api/monitor', {}],
  [404, '未找到', '/', { body: {} }],
  [415, '需要 JSON', '/api/action', { body: {}, headers: { 'Content-Type': 'text/plain' } }],
  [413, '指令过长', '/api/action', { body: command({ type: 'notice-send', text: long, durationMs: null }) }],
  [413, '指令过长', '/api/action', { body: Buffer.alloc(300_000) }],
  [400, '控制指令无效', '/api/action', { body: {} }],
  [400, '曲目已不存在，请刷新列表', '/api/action', { body: command({ type: 'select', trackId: 'gone' }) }],
  [
    409,
    '遥控指令已过期，请确认状态后重新操作',
    '/api/action',
    { body: command({ type: 'next', issuedAt: Date.now() - 2600 }) },
  ],
  [
    403,
    '监控链接仅允许通知与台助确认，不能控制播放',
    '/api/action',
    { by: 'display', body: command({ type: 'stop' }) },
  ],
])('%i "%s" is the answer to %s', async (status, error, path, { by, ...request }) => {
  const { ask, askDisplay, acted } = await open()
  const answer = await (by === 'display' ? askDisplay : ask)(path, request)
  expect(answer).toMatchObject({ status, body: { error } })
  expect(acted).toEqual([])
})

test('a text of many characters arrives whole, by its own identifiers', async () => {
  const id = 'x'.repeat(200)
  const { ask, acted, remote } = await open()
  remote.publishState(published({ textCues: [{ id, kind: 'note', text: '旧' }] }))
  const [{ id: alias }] = (await ask('/api/state')).body.textCues
  const text = '提示'.repeat(10_000)
  const edit = command({ type: 'editTextCue', projectId: 'show', trackId: alias, text, baseText: '旧' })
  expect((await ask('/api/action', { body: edit })).body).toEqual({ ok: true, id: 'phone-0001' })
  expect(acted).toEqual([{ ...edit, trackId: id }])
})

test('too many requests are turned away, for this second only', async () => {
  let now = Date.now()
  const { ask } = await open({ now: () => now })
  const answers = await Promise.all(Array.from({ length: 100 }, () => ask('/api/state?transport=1')))
  const refused = answers.filter(({ status }) => status === 429)
  expect(refused.length).toBeGreaterThanOrEqual(20)
  expect(refused[0]?.body).toEqual({ error: '请求过于频繁' })
  now += 1_000
  expect((await ask('/api/state')).status).toBe(200)
})

test('a state that is old refuses commands, and is still shown', async () => {
  let now = Date.now()
  const { ask, remote } = await open({ now: () => now })
  now += 5000
  const play = command({ type: 'play' })
  expect((await ask('/api/state')).body).toMatchObject({ available: false })
  expect(await ask('/api/action', { body: play })).toMatchObject({ status: 503 })
  remote.publishState({ ...published(), tracks: undefined, projects: undefined, categories: undefined })
  expect((await ask('/api/state')).body.tracks).toHaveLength(1)
  expect(await ask('/api/action', { body: play })).toMatchObject({ status: 200 })
  // The lists of another show have to come with it.
  const other = { ...published({ projectId: 'other' }), tracks: undefined }
  expect(() => remote.publishState(other)).toThrow('远程播放器状态无效')
  expect((await ask('/api/state')).body.projectId).toBe('show')
})

test('a new link ends every old one, also for what is on its way', async () => {
  let act = () => {}
  const onAction = vi.fn((_action, { isCurrent }) => {
    return new Promise<void>((resolve, reject) => {
      act = () => (isCurrent() ? resolve() : reject(new Error('expired')))
    })
  })
  const { ask, askDisplay, display, remote, saved, told } = await open({ onAction })
  await askDisplay('/api/monitor')
  const answer = ask('/api/action', { body: command({ type: 'next' }) })
  await vi.waitFor(() => expect(onAction).toHaveBeenCalled())
  const renewed = await remote.start({ renew: true })
  act()
  expect(await answer).toMatchObject({ status: 409, body: { ok: false, error: 'expired' } })
  expect(await ask('/api/state')).toMatchObject({ status: 401 })
  expect(await askDisplay('/api/monitor')).toMatchObject({ status: 401 })
  expect(told).toEqual([
    ['watching', true],
    ['watching', false],
  ])
  expect(await askAsPhone(renewed.lanUrls[0]!, '/api/state')).toMatchObject({ status: 200 })
  expect(renewed.monitorLanUrls[0]).not.toBe(display)
  expect(saved).toHaveLength(2)
  expect(saved[1]?.port).toBe(saved[0]?.port)
})

test('the links of an earlier run are valid again, at the same port or not at all', async () => {
  const first = await open()
  await first.remote.stop()
  expect(first.remote.status()).toMatchObject({ running: false, lanUrls: [] })
  const credentials = first.saved[0]!
  expect(credentials.port).toBeGreaterThanOrEqual(20_000)

  const taken = await openServer(createServer(), {
    address: '0.0.0.0',
    port: credentials.port,
    answersNonsense: false,
  })
  const { remote, saved } = createService()
  remote.restore(credentials)
  await expect(remote.start({ renew: true })).rejects.toThrow('遥控端口被占用')
  await taken.close()
  const status: RemoteStatus = await remote.start()
  expect(status.lanUrls).toEqual([first.link])
  expect(saved).toEqual([])
})

test('a port that Windows keeps for itself is told as such', async () => {
  const server = new Server()
  server.listen = () => {
    setImmediate(() => server.emit('error', Object.assign(new Error('listen EACCES'), { code: 'EACCES' })))
    return server
  }
  await expect(openPhonePort(server, 25_000)).rejects.toThrow('系统保留')
})

test('what could not be written leaves the links as they were', async () => {
  const saveCredentials = vi.fn(async () => {})
  const { remote, link } = await open({ saveCredentials })
  saveCredentials.mockRejectedValue(new Error('disk full'))
  await expect(remote.start({ renew: true })).rejects.toThrow('disk full')
  expect(remote.status().lanUrls).toEqual([link])
  const fresh = createService({ saveCredentials })
  await expect(fresh.remote.start()).rejects.toThrow('disk full')
  expect(fresh.remote.status().running).toBe(false)
})

test('without a service the internet is told to be missing, and the local network works', async () => {
  const { remote, ask } = await open()
  expect(await remote.start({ internet: true })).toMatchObject({
    ...{ running: true, internetStatus: 'error', publicUrl: '', error: '此版本未设置互联网遥控服务。' },
  })
  expect(await ask('/api/state')).toMatchObject({ status: 200 })
})
