import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { resizeWindow } from '../harness/window-size'
import { playTone } from './tone'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: '开场', hertz: 880, seconds: 5 }])
  await app.open()
})
afterAll(async () => {
  await app.end()
})

const drafts = () => readdir(join(app.folder, 'recording-drafts'))

test('what another program plays is recorded, cut and added, and sounds as a card of the show', async () => {
  const silence = playTone(app.sound.environment, 'main')
  await app.hears(440)
  await app.click('录音卡')
  await app.click('开始录音')
  await app.sees('录音中')
  await app.page.waitForTimeout(2_500)
  await app.click('结束录音')
  await app.sees('录音已完成')
  silence()
  await app.hears(0)

  // The monitor output isn't in use, so the preview is heard in the hall.
  await app.click('预听片段')
  await app.hears(440)
  await app.press('Escape')
  await app.hears(0)

  await app.page.getByRole('slider', { name: '截取起点' }).press('Shift+ArrowRight')
  await app.page.getByLabel('录音名称').fill('现场录音')
  await app.click('加入演出')
  await app.sees('录音已加入')
  expect(await drafts()).toEqual([])
  const card = app.page.locator('.track-card', { hasText: '现场录音' })
  await card.dblclick()
  await app.hears(440)
  await app.press('Escape')
})

test('a player that is killed while it records offers the recording at its next start', async () => {
  await app.click('录音卡')
  await app.click('开始录音')
  await app.sees('录音中')
  await app.page.waitForTimeout(1_000)
  await app.kill()
  await app.open()
  await app.click('录音卡')
  await app.sees('已恢复上次录音，可继续剪辑。')
  await app.click('清除录音')
  await app.click('确认清除录音')
  await app.sees('待录音')
  expect(await drafts()).toEqual([])
})

test('whatever the window and the panel become, clock, pause, stop and next stay free', async () => {
  const { page } = app
  /** Between the transport and the panel, and between the panel and the window's edge. */
  const room = () =>
    page.evaluate(() => {
      const edges = (part: string) => document.querySelector(part)!.getBoundingClientRect()
      const panel = edges('.recording-studio')
      return Math.min(panel.top - edges('.transport').bottom, innerHeight - panel.bottom)
    })
  const leavesRoom = () => expect.poll(room).toBeGreaterThan(0)
  await resizeWindow(page, 1440, 900)
  await app.click('录音卡')
  await leavesRoom()
  await app.click('界面缩放大小')
  await app.click('200%')
  await leavesRoom()
  await resizeWindow(page, 1040, 700)
  await leavesRoom()
  await app.click('开始录音')
  await app.sees('录音中')
  await app.click('结束录音')
  await app.sees('录音已完成')
  await leavesRoom()
  await app.click('收起录音卡')
  await app.click('展开录音卡')
  await leavesRoom()
  await page.getByLabel('录音名称').fill('终场')
  await app.click('加入演出')
  await app.sees('录音已加入')
})
