import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type NewsOptions, OnlineNewsRoutes, picturePath } from '../../../tests/harness/online-news'
import { OnlineService } from '../../../tests/harness/online-service'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { fingerprint, pinnedContentKeys } from './keys'
import { OnlineServices, type OnlineServicesOptions } from './online-services'
import { networkRequester } from './requester'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const picture = Buffer.from('a picture')
const message = {
  id: '0b5e7a52-3b1c-4a52-9f55-1c3b5d8e7a10',
  title: 'News',
  mode: 'every_start',
  blocks: [{ type: 'image', src: picturePath(picture), alt: 'Stage' }],
}
const facts = { platform: 'linux', arch: 'x64', appVersion: '1.0', osMajor: '6' }

let folder: string
let news: OnlineNewsRoutes
let service: OnlineService
let now: number
let online: boolean

async function open(options: NewsOptions = { message }): Promise<void> {
  news = new OnlineNewsRoutes({ pictures: [picture], ...options })
  service = await OnlineService.open(news.routes)
}
beforeEach(async () => {
  folder = await temporaryFolder()
  now = Date.parse('2026-06-03T12:00:00+08:00') // a Wednesday
  online = true
})
afterEach(() => service.end())

/** The desktop half of one more start. */
function start(more: Partial<OnlineServicesOptions> = {}): OnlineServices {
  const own = Object.entries(news.keys).map(([id, pem]) => [id, fingerprint(pem)!])
  return new OnlineServices({
    userData: folder,
    storage: new StateStorage({ platform: 'linux', log: () => {} }),
    address: service.address,
    request: networkRequester(fetch),
    keys: pinnedContentKeys(news.keys, Object.fromEntries(own)),
    online: () => online,
    clock: () => now,
    startupMs: 5000,
    facts,
    ...more,
  })
}
const file = () => join(folder, 'online-services-v1.json')
const asked = (part: string) => service.requests.filter(({ route }) => route.includes(part)).length

test('a message comes with its pictures, is kept for starts without a network, and a signed stop ends it', async () => {
  await open()
  const shown = await start().check()
  expect(shown).toMatchObject({
    title: 'News',
    blocks: [{ src: `data:image/png;base64,${picture.toString('base64')}`, url: '' }],
  })
  online = false
  const before = service.requests.length
  now += 6 * DAY
  expect(await start().check()).toEqual(shown)
  now += DAY
  expect([await start().check(), service.requests.length]).toEqual([null, before])

  online = true
  expect(await start().check()).toEqual(shown)
  expect(asked('images')).toBe(1)
  news.message = null
  const pictures = join(folder, 'online-images-v1')
  const [kept] = await readdir(pictures)
  await writeFile(join(pictures, `${kept}.${message.id}.tmp`), 'cut off')
  expect(await start().check()).toBeNull()
  online = false
  expect([await start().check(), await readdir(pictures)]).toEqual([null, []])
})

test.each([
  ['a changed byte', () => ({ body: { ...news.sign({ schema: 1, message: null }), payload: 'AAAA' } })],
  ['another key', () => ({ body: new OnlineNewsRoutes().sign({ schema: 1, message: null }) })],
  ['a redirect', () => ({ status: 302, headers: { Location: '/' } })],
  ['too much', () => ({ body: 'x'.repeat(200_000) })],
  ['no JSON', () => ({ body: '<html>' })],
])('%s changes nothing that is stored', async (_, reply) => {
  await open()
  const shown = await start().check()
  const stored = await readFile(file(), 'utf8')
  // The first request of a start is its report or the announcement: both get it.
  service.next.push(reply(), reply())
  expect(await start().check()).toEqual(shown)
  expect(await readFile(file(), 'utf8')).toBe(stored)
})

test('a picture with other bytes shows nothing and is not kept', async () => {
  news = new OnlineNewsRoutes({ message })
  service = await OnlineService.open(news.routes, {
    [`GET ${picturePath(picture)}`]: () => ({ body: 'other bytes' }),
  })
  expect(await start().check()).toBeNull()
  expect(await readdir(join(folder, 'online-images-v1')).catch(() => [])).toEqual([])
})

test('the decision is made in time, once, and what comes later serves the next start', async () => {
  await open()
  service.next.push({ delayMs: 300, status: 500 })
  const slow = start({ startupMs: 0 })
  expect([await slow.check(), await slow.check()]).toEqual([null, null])
  await expect.poll(() => readFile(file(), 'utf8').catch(() => '')).toContain('cachedAt')
  expect(await slow.check()).toBeNull()
  online = false
  expect((await start().check())?.id).toBe(message.id)
})

test('"once" is once; silence lasts until Monday in China, and only for what was offered', async () => {
  await open({ message: { ...message, mode: 'once' } })
  const first = start()
  expect((await first.check())?.id).toBe(message.id)
  expect([await first.markSeen('another'), await first.markSeen(message.id)]).toEqual([false, true])
  expect([await first.check(), await start().check()]).toEqual([null, null])

  news.message = message
  const second = start()
  expect(await second.snoozeThisWeek(message.id)).toBe(false)
  await second.check()
  expect([await second.snoozeThisWeek(message.id), await second.check()]).toEqual([true, null])
  now = Date.parse('2026-06-07T23:59:00+08:00')
  expect(await start().check()).toBeNull()
  now += MINUTE
  expect((await start().check())?.id).toBe(message.id)
})

test('one report for each start and each further day, with nothing else in it', async () => {
  await open({ message: null })
  const running = start()
  await running.check()
  await expect.poll(() => news.activity.length).toBe(1)
  expect(await running.reportActivity()).toBe(false)
  now += DAY
  expect(await running.reportActivity()).toBe(true)
  const { installationId, eventId } = news.activity[0]!
  const record = { schema: 1, installationId, eventId, ...facts }
  expect(news.activity).toEqual([
    { ...record, event: 'launch' },
    { ...record, event: 'active' },
  ])

  now += DAY
  service.next.push({ status: 500 }, { status: 500 })
  const attempts: boolean[] = []
  for (const wait of [0, MINUTE - 1, 1, MINUTE]) {
    now += wait
    attempts.push(await running.reportActivity())
  }
  expect([attempts, asked('activity')]).toEqual([[false, false, false, false], 4])
})

test('a document that can’t be read for a moment is left alone; a damaged one begins anew', async () => {
  await open()
  await start().check()
  const stored = await readFile(file(), 'utf8')
  const busy = new StateStorage({ platform: 'linux', log: () => {} })
  busy.readJson = async () => ({
    state: 'unusable',
    copies: [{ path: file(), reason: 'unreadable', cause: new Error('EBUSY') }],
  })
  const without = start({ storage: busy })
  expect([await without.check(), await without.reportActivity()]).toEqual([null, false])
  expect(await readFile(file(), 'utf8')).toBe(stored)
  await writeFile(file(), '{}')
  await writeFile(`${file()}.backup`, '{}')
  expect((await start().check())?.id).toBe(message.id)
})
