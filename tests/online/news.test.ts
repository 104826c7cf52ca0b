/*
 * Runs the player against a local service that serves a startup message, help and a page about the
 * developers. The service and the player are opened once, and the tests build on each other: the
 * second restarts the player to get the message again. Sound tells whether a key press reached the
 * card beneath the message.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { OnlineNewsRoutes, picturePath } from '../harness/online-news'
import { OnlineService } from '../harness/online-service'
import { PlayerApp } from '../harness/player-app'

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

let app: PlayerApp
let service: OnlineService
/**
 * The message refers to its picture by a path made from the same bytes that are handed over as
 * pictures, so the two have to change together.
 */
const news = new OnlineNewsRoutes({
  message: {
    id: '0b5e7a52-3b1c-4a52-9f55-1c3b5d8e7a10',
    title: '春季更新',
    mode: 'every_start',
    blocks: [
      { type: 'text', text: '新版本已经发布。' },
      { type: 'image', src: picturePath(PICTURE), alt: '舞台' },
      { type: 'link', label: '查看', url: 'https://ombrixlive.com/news' },
    ],
  },
  help: {
    revision: 3,
    title: '春季帮助',
    entries: [{ id: 'a', kind: 'update', title: '更快了', body: '每一首都是。' }],
    versionLink: { label: '新版本', url: 'https://ombrixlive.com/new' },
  },
  developers: { revision: 1, title: '我们', body: '霁川乐屿公司\n开发：周一\n设计：吴二', links: [] },
  pictures: [PICTURE],
})

beforeAll(async () => {
  service = await OnlineService.open(news.routes)
  const environment: Record<string, string> = { OMBRIX_SERVICE: service.address, OMBRIX_ONLINE_ENABLE: '1' }
  app = await PlayerApp.prepare({ sound: true, environment })
  // The keys lie in the data folder, which is known only after prepare, so their path joins the
  // environment afterwards and before the player opens.
  environment.OMBRIX_SERVICE_KEYS = join(app.folder, 'keys.json')
  await writeFile(environment.OMBRIX_SERVICE_KEYS, JSON.stringify(news.keys))
  await prepareShow(app.folder, [{ name: 'one', hertz: 400, seconds: 30 }])
  const state = join(app.folder, 'state.json')
  // Selects the card in the saved text, so that Space and Enter have something to start. If the
  // text isn't found, replace changes nothing and the tests would fail later, for want of sound.
  await writeFile(state, (await readFile(state, 'utf8')).replace('"selectedId":null', '"selectedId":"one"'))
  await app.open()
})
afterAll(async () => {
  await app?.end()
  await service?.end()
})

const message = () => app.page.locator('.startup-message')

test('news appears after the splash with its picture, and gives way when a card starts', async () => {
  await app.sees('新版本已经发布。')
  const picture = message().locator('img')
  // The width is 0 until the picture has been loaded and decoded, so it is asked for repeatedly.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  await app.press('Space')
  await expect.poll(() => message().count()).toBe(0)
  await app.hears(400)
  // An array has to match in length too, so exactly one launch was reported up to here. A check
  // after the restart below could find more.
  expect(news.activity).toMatchObject([{ event: 'launch', platform: process.platform }])
})

test('a cue is not swallowed by the news that lies over it', async () => {
  await app.quit()
  await app.open()
  await app.sees('新版本已经发布。')
  await app.press('Enter')
  await app.hears(400)
  expect(await message().count()).toBe(0)
  await app.press('Escape')
})

test('new help reaches an open panel, and five presses on the version show who made the program', async () => {
  const { page } = app
  await app.click('功能菜单')
  await page.click('#general-tab-help')
  await page.getByText('更快了').waitFor({ timeout: 12_000 })
  const version = page.getByRole('button', { name: /^当前版本：/ })
  // Four presses must leave only the open panel as a dialog; the fifth, sent on its own, brings up
  // the developers. Escape then closes that one and leaves the panel, so the count returns to 1.
  await version.click({ clickCount: 4 })
  expect(await page.getByRole('dialog').count()).toBe(1)
  await version.click()
  await app.sees('霁川乐屿公司')
  await app.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1)
})
