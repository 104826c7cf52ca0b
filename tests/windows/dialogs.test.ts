import { afterAll, beforeAll, beforeEach, test } from 'vitest'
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

test('a small window that has lost the keyboard, as behind the main one, leaves the stop key to that', async () => {
  await app.click('导入')
  const dialog = await app.window('选择音乐文件')
  await until('silence', async () => {
    // No window manager does it here.
    await dialog.evaluate(() => dispatchEvent(new Event('blur')))
    await app.press('Escape')
    return (await app.heard('main', 0.3)).level() < -80
  })
  await dialog.click('text=取消').catch(() => {})
})

test('the stop key works while the system asks where to save', async () => {
  await choosers.answer()
  await app.click('演出导出')
  await app.click('选择位置并导出')
  await app.sees('请选择保存位置，随后开始打包…')
  await app.press('Escape')
  await app.hears(0)
})
