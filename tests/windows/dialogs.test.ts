import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

let choosers: Choosers
let app: PlayerApp

beforeAll(async () => {
  choosers = await fakeChoosers()
  app = await PlayerApp.prepare({ sound: true, environment: choosers.environment })
  await prepareShow(app.folder, [{ name: '开场', hertz: 440, seconds: 50 }])
  await app.open()
})
afterAll(async () => {
  await app.end()
  await choosers.end()
})

beforeEach(async () => {
  await app.fire('开场')
  await app.hears(440)
})

test('while a small window asks, the keys still stop the music, and a press beside it does nothing but close a menu', async () => {
  const { page } = app
  await app.click('导入')
  const menu = await app.window('选择音乐文件')
  const lock = page.getByRole('button', { name: '演出锁', exact: true })
  const { x, y } = (await lock.boundingBox())!
  await page.mouse.click(x + 5, y + 5)
  await app.press('Escape')
  await app.hears(0)
  expect(await lock.getAttribute('aria-pressed')).toBe('false')
  // No window manager gives it the keyboard here.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await until('the menu to close', () => menu.isClosed())
  await lock.click()
  await until('the lock', async () => (await lock.getAttribute('aria-pressed')) === 'true')
  await lock.click()
})

test('the stop key works while the system asks where to save', async () => {
  await choosers.answer()
  await app.click('演出导出')
  await app.click('选择位置并导出')
  await app.sees('请选择保存位置，随后开始打包…')
  await app.press('Escape')
  await app.hears(0)
})
