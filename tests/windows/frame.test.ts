import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { PlayerApp } from '../harness/player-app'
import { until, untilFile } from '../harness/processes'

let app: PlayerApp
afterEach(() => app?.end())

test('a second start shows the running player and ends, and closing the window ends every process', async () => {
  app = await PlayerApp.open()
  await app.sees('Ombrixlive')

  const second = app.launch()
  expect(await second.ended).toBe(0)
  expect(app.process.child.exitCode).toBe(null)

  await app.closeWindow()
  await app.answer('确认退出', '#cancel')
  await until('the question to go', () => app.pages.length === 1)
  await app.sees('Ombrixlive')

  await app.quit()
  expect(app.process.child.exitCode).toBe(0)
  expect(await app.leftProcesses()).toEqual([])
  expect(await readdir(app.folder)).not.toContain('instance.sock')
})

test('a window that is closed while its page is on its way ends the program without a word', async () => {
  app = await PlayerApp.prepare()
  const player = app.launch()
  const port = async () =>
    Number.parseInt(
      await readFile(join(app.folder, 'browser', 'DevToolsActivePort'), 'utf8').catch(() => ''),
      10,
    )
  await until('the browser', port)
  const tabs = `http://127.0.0.1:${await port()}/json`
  const pages = async (): Promise<{ id: string; type: string }[]> => (await fetch(`${tabs}/list`)).json()
  const window = async () => (await pages()).find(({ type }) => type === 'page')
  await until('the window', window)
  await fetch(`${tabs}/close/${(await window())?.id}`)
  expect(await player.ended).toBe(0)
  expect(player.output()).toBe('')
})

test('neither an open menu nor a dialog of the system holds back the close', async () => {
  const tools = await mkdtemp(join(tmpdir(), 'tools-'))
  const dialog = join(tools, 'zenity')
  await writeFile(dialog, '#!/bin/sh\necho $$ > "$0.id"\nexec sleep 90\n', { mode: 0o755 })
  app = await PlayerApp.open({ environment: { PATH: `${tools}:${process.env.PATH}` } })
  await app.click('添加音乐')
  await app.window('选择文件夹')
  await app.closeWindow()
  await app.answer('确认退出', '#cancel')

  await app.click('添加音乐')
  await app.answer('选择文件夹', 'text=选择文件夹')
  await untilFile(`${dialog}.id`)
  await app.quit()
  const id = Number(await readFile(`${dialog}.id`, 'utf8'))
  expect(() => process.kill(id, 0)).toThrow('ESRCH')
  await rm(tools, { recursive: true })
})

test('the page draws into a further window, and only its own windows reach the local server', async () => {
  app = await PlayerApp.open()
  const { page } = app
  const frameName = 'ombrix-pro-monitor-0123abcd-0123-4567-89ab-0123456789ab'
  await page.evaluate((name) => {
    const opened = window.open('about:blank', name, 'width=800,height=600')!
    opened.document.body.innerHTML = '<h1>上场提示</h1>'
  }, frameName)
  const monitor = await app.window('上场提示')
  // Neither another kind of window nor another address. All at the same instant, the browser itself may crash.
  await page.evaluate(() => {
    window.open(
      'about:blank',
      'ombrix-pro-other-0123abcd-0123-4567-89ab-0123456789ab',
      'width=300,height=300',
    )
    window.open('http://127.0.0.1:9/', '_blank')
  })
  await until('the refused windows to go', () => app.pages.length === 2)

  const state = () => page.evaluate((name) => window.ombrixProWindows!.getState(name), frameName)
  await page.evaluate((name) => window.ombrixProWindows!.command(name, 'fullscreen'), frameName)
  await until('full screen', async () => (await state())?.fullscreen)
  await monitor.keyboard.press('Escape')
  await until('the end of full screen', async () => (await state())?.fullscreen === false)

  const origin = new URL(page.url()).origin
  expect((await fetch(origin)).status).toBe(403)
  expect(await page.evaluate(async () => (await fetch('/fonts/fonts.css')).status)).toBe(200)

  await app.quit()
  expect(await app.leftProcesses()).toEqual([])
})

test('when the browser dies, a new window says so and the program can still be left', async () => {
  app = await PlayerApp.open()
  await app.killBrowser()
  await app.sees('播放器界面异常退出')
  // The browser asks before it closes a page only when that was used.
  await app.press('Shift')
  await app.quit()
  expect(app.process.child.exitCode).toBe(0)
})

test('after a link that leads out of the program, the window still asks before it closes', async () => {
  app = await PlayerApp.open()
  const { page } = app
  await page.evaluate(() => {
    location.href = 'https://example.com/'
  })
  await page.close({ runBeforeUnload: true })
  const question = await app.window('确认退出')
  await question.click('#cancel')
  await until('the question to go', () => app.pages.length === 1)
  expect(await page.evaluate(() => location.hostname)).toBe('127.0.0.1')
})
