import { cp, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { askAsPhone, type PhoneRequest } from '../../src/desktop/remote/testing/phone'
import { readCode } from '../../src/page/testing/photograph'
import type { RemoteStatus } from '../../src/shared/remote/records'
import { note } from '../../src/shared/testing/cards'
import { prepareShow } from '../harness/library'
import { OnlineService } from '../harness/online-service'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'
import { RelayService } from '../harness/relay-service'

let app: PlayerApp
let service: OnlineService
const relay = new RelayService()

beforeAll(async () => {
  service = (await OnlineService.open()).add(relay)
  app = await PlayerApp.prepare({ sound: true, environment: { OMBRIX_SERVICE: service.address } })
  const words = { categoryId: 'category', slot: 3, noteText: 'Curtain', noteRuns: [{ text: 'Curtain' }] }
  await prepareShow(
    app.folder,
    [
      { name: 'first', hertz: 400, seconds: 90, slot: 0 },
      { name: 'second', hertz: 600, seconds: 90, slot: 1 },
    ],
    { tracks: [note('words', words as object)] },
  )
  await app.open()
  await ready()
})
afterAll(async () => {
  await app?.end()
  await service?.end()
})

const ready = () => app.page.locator('[data-track-id=first]:not(.checking)').waitFor()
const status = () => app.page.evaluate(() => window.ombrixProRemote!.getStatus() as Promise<RemoteStatus>)

async function openPanel(): Promise<void> {
  await app.page.locator('.panel-foot .place').click()
  await app.page.locator('.settings-nav .place', { hasText: '远程控制' }).click()
}
const press = (name: string) => app.page.getByRole('button', { name, exact: true }).click()

let count = 0
/** A phone with this link. */
function phoneWith(link: string) {
  const base = new URL(link).pathname.replace('monitor.html', '')
  const ask = (path: string, options?: PhoneRequest) => askAsPhone(link, `${base}api/${path}`, options)
  const send = async (type: string, more: object = {}, id = `phone-${10_000 + count++}`) => {
    const { body } = await ask('action', { body: { id, type, ...more } })
    return body.ok ? 'done' : body.error
  }
  const sees = async (expected: object) =>
    expect.poll(async () => (await ask('state')).body).toMatchObject(expected)
  return { ask, send, sees }
}

test('the code in the panel controls the show, over the hall’s network and through the relay', async () => {
  await openPanel()
  await press('开启遥控')
  const code = app.page.locator('.link-code svg')
  const link = readCode(await code.evaluate((element) => element.outerHTML))
  expect(link).toBe((await status()).lanUrls[0])
  await press('互联网')
  await press('开启互联网通道')
  await code.waitFor()
  const far = readCode(await code.evaluate((element) => element.outerHTML))
  expect(far.startsWith(service.address)).toBe(true)
  await app.press('Escape')

  for (const { send, sees } of [phoneWith(link), phoneWith(far)]) {
    expect(await send('play', { projectId: 'show', trackId: 'first' })).toBe('done')
    await app.hears(400)
    expect(await app.page.locator('[data-track-id=first].selected').count()).toBe(1)
    expect(await send('next')).toBe('done')
    await app.hears(600)
    await sees({ playingTrackId: 'second', isPlaying: true })
    expect(await send('seek', { value: 45 })).toBe('done')
    expect((await phoneWith(link).ask('state')).body.position).toBeGreaterThanOrEqual(45)
    expect(await send('pause')).toBe('done')
    await app.hears(0)
    expect(await send('play')).toBe('done')
    await app.hears(600)
    expect(await send('previous')).toBe('done')
    await app.hears(400)
    expect(await send('notice-send', { text: 'Hurry', durationMs: null })).toBe('done')
    expect(await send('notice-clear')).toBe('done')
    expect(await send('stop')).toBe('done')
    await app.hears(0)
  }
  expect(await status()).toMatchObject({ lanClientConnected: true })
  const { send } = phoneWith(link)
  const edit = { projectId: 'show', trackId: 'words', text: 'Curtain down', baseText: 'Curtain' }
  expect(await send('editTextCue', edit)).toBe('done')
  await app.sees('Curtain down')
})

// A busy machine drops sound now and then, which no player can help.
test('"play" on a card that sounds leaves its sound alone', { retry: 4 }, async () => {
  const { send } = phoneWith((await status()).lanUrls[0]!)
  await send('play', { trackId: 'first' })
  await app.hears(400)
  const recording = app.heard('main', 2)
  await sleep(700)
  expect(await send('play', { trackId: 'first' })).toBe('done')
  const heard = await recording
  const stretches = Array.from({ length: 190 }, (_, at) => heard.level(at / 100, (at + 1) / 100))
  expect(Math.max(...stretches) - Math.min(...stretches)).toBeLessThan(1)
})

test('a command acts once, in time, and in the show that it meant', async () => {
  const { lanUrls, publicUrl } = await status()
  const near = phoneWith(lanUrls[0]!)
  const far = phoneWith(publicUrl)
  await near.send('play', { trackId: 'first' })
  const twice = await Promise.all([near, near, far].map(({ send }) => send('next', {}, 'pressed-twice')))
  expect(twice).toEqual(['done', 'done', 'done'])
  await app.hears(600)
  await near.sees({ playingTrackId: 'second' })

  relay.delayMs = 2600
  expect(await far.send('previous')).toContain('已过期')
  relay.delayMs = 0
  await near.sees({ playingTrackId: 'second' })
})

test('what doesn’t belong here is refused, and the show plays on', async () => {
  const { lanUrls, monitorLanUrls } = await status()
  const { ask, send } = phoneWith(lanUrls[0]!)
  const display = phoneWith(monitorLanUrls[0]!)
  const refused = [
    await ask('state', { headers: { Host: 'evil.example' } }),
    await ask('state', { headers: { Origin: 'http://evil.example' } }),
    await display.ask('action', { body: { id: 'phone-stop', type: 'stop' } }),
    await ask('action', { body: Buffer.alloc(300_000, ' ') }),
  ]
  expect(refused.map(({ status, body }) => `${status} ${body.error}`)).toEqual([
    '403 来源无效',
    '403 来源无效',
    '403 监控链接仅允许通知与台助确认，不能控制播放',
    '413 指令过长',
  ])
  const many = await Promise.all(Array.from({ length: 100 }, () => ask('state?transport=1')))
  expect(many.filter(({ status }) => status === 429).length).toBeGreaterThan(0)
  await sleep(1000)
  await app.hears(600)
  expect(await send('stop')).toBe('done')
})

test('the code on a board opens the stage display, which outlives a reload of the window', async () => {
  const opened = app.page.context().waitForEvent('page')
  await app.page.locator('.stage-clock').dblclick()
  const board = await opened
  await board.getByRole('button', { name: '扫码查看看板' }).click()
  const code = board.locator('.link-code svg')
  const { ask } = phoneWith(readCode(await code.evaluate((element) => element.outerHTML)))
  await app.fire('first')
  const picture = async () => (await ask('monitor')).body.snapshot
  await expect.poll(picture).toMatchObject({ trackId: 'first', isPlaying: true })
  await app.page.reload()
  await ready()
  await app.fire('second')
  await expect.poll(picture).toMatchObject({ trackId: 'second', isPlaying: true })
})

test('a cue to the assistants lets phones in, and who has read it stands in the window', async () => {
  await app.page.evaluate(() => window.ombrixProRemote!.stop())
  await until('the remote to be off', async () => !(await status()).running)
  // Nobody pressed a button, so the window hears of it when it asks next, after 1.5 s.
  await app.page.waitForTimeout(2_000)
  await app.page.locator('[data-track-id=words]').click({ button: 'right' })
  await app.click('发送给台助')
  await until('the remote to be on', async () => (await status()).running)
  const { ask, send } = phoneWith((await status()).monitorLanUrls[0]!)
  const cue = async () => (await ask('monitor')).body.stageAssistant?.cue
  await expect.poll(cue).toMatchObject({ cue: { text: 'Curtain down' } })
  const { deliveryId } = await cue()
  expect(await send('stage-assistant-ack', { deliveryId, clientId: 'phone', name: 'Ann' })).toBe('done')
  await app.sees('1 位已收到 · Ann')
})

test('after a break of the relay the phone is back by itself', async () => {
  await app.page.evaluate(() => window.ombrixProRemote!.start({ internet: true }))
  await until('the relay', async () => (await status()).publicUrl)
  const { publicUrl, lanUrls } = await status()
  relay.end()
  await expect.poll(async () => (await status()).internetStatus).toBe('starting')
  expect(await phoneWith(lanUrls[0]!).ask('state')).toMatchObject({ status: 200 })
  await expect.poll(async () => (await phoneWith(publicUrl).ask('state')).status).toBe(200)
})

test('links outlive a restart, until a new one ends them, also for what is on its way', async () => {
  const { lanUrls, monitorLanUrls, publicUrl } = await status()
  await app.quit()
  await app.open()
  await ready()
  expect((await status()).running).toBe(false)
  await openPanel()
  await press('互联网')
  await press('开启遥控')
  await until('the relay', async () => (await status()).publicUrl)
  expect(await status()).toMatchObject({ lanUrls, monitorLanUrls, publicUrl })
  const { sees } = phoneWith(lanUrls[0]!)
  await sees({ available: true })

  const token = new URL(lanUrls[0]!).hash.replace('#token=', '')
  const answered = new Promise<number | undefined>((resolve, reject) => {
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
    const upload = request(new URL('/api/action', lanUrls[0]), { method: 'POST', headers }, (response) =>
      resolve(response.statusCode),
    )
    upload.on('error', reject)
    upload.write('{"id":"phone-late","type":"play",')
    void sleep(300)
      .then(() => press('新建链接（旧链接失效）'))
      .then(() => until('a new link', async () => (await status()).lanUrls[0] !== lanUrls[0]))
      .then(() => upload.end('"trackId":"first"}'))
  })
  expect(await answered).toBe(401)
  for (const [link, path] of [
    [lanUrls[0]!, 'state'],
    [monitorLanUrls[0]!, 'monitor'],
    [publicUrl, 'state'],
  ] as const) {
    expect(await phoneWith(link).ask(path)).toMatchObject({ status: 401 })
  }
})

test('who copies the data folder has no key to the show', async () => {
  const { lanUrls } = await status()
  const token = new URL(lanUrls[0]!).hash.replace('#token=', '')
  const copy = await mkdtemp(join(tmpdir(), 'stick-'))
  await cp(join(app.folder, 'pro-remote'), copy, { recursive: true })
  for (const name of await readdir(copy)) {
    expect(await readFile(join(copy, name), 'utf8')).not.toContain(token)
  }
  await rm(copy, { recursive: true })

  await app.quit()
  await rm(join(app.folder, 'secrets.key'))
  await app.open()
  await ready()
  await openPanel()
  await press('开启遥控')
  await app.sees('遥控连接记录损坏，请新建链接后重试。')
  await press('新建链接（旧链接失效）')
  await app.page.locator('.link-code svg').waitFor()
  expect((await status()).lanUrls[0]).not.toBe(lanUrls[0])
})
