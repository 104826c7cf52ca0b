import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { findProgram } from '../../src/desktop/system/find-program.mjs'
import type * as ProWindows from '../../src/page/windows/pro-window'
import { lendModule } from '../harness/page-module'
import { PlayerApp } from '../harness/player-app'
import { until, untilFile } from '../harness/processes'
import { browserPages } from './browser-pages'

declare global {
  interface Window {
    proWindows: typeof ProWindows
  }
}

let app: PlayerApp
afterEach(() => app?.end())

test('the page draws into a further window, and only its own windows reach the local server', async () => {
  app = await PlayerApp.open()
  const { page } = app
  await lendModule(page, 'windows/pro-window.ts', 'proWindows')
  const view = await page.evaluateHandle(async () => {
    const gone = () => {
      document.title = 'The window has gone'
    }
    const opened = (await window.proWindows.openProWindow(
      'monitor',
      '演出监控 1 · Ombrixlive PRO',
      800,
      600,
      gone,
    ))!
    opened.root.innerHTML =
      '<h1 class="title">上场提示</h1><svg class="icon"><use href="#icon-play"></use></svg>'
    return opened
  })
  const monitor = await app.window('上场提示')
  expect(await monitor.title()).toBe('多端看板 1 · Ombrixlive PRO')
  await page.evaluate(() => {
    document.documentElement.dataset.theme = 'dark'
  })
  await monitor.waitForFunction(() => getComputedStyle(document.body).backgroundColor === 'rgb(11, 16, 13)')
  const icon = monitor.locator('.icon use')
  expect(await icon.evaluate((use: SVGGraphicsElement) => use.getBBox().width)).toBeGreaterThan(0)

  expect(await view.evaluate((opened) => window.proWindows.fullscreenProWindow(opened))).toBe(true)
  await monitor.waitForSelector('[data-pro-window-fullscreen="true"]')
  await monitor.keyboard.press('Escape')
  await monitor.waitForSelector('[data-pro-window-fullscreen="false"]')

  const origin = new URL(page.url()).origin
  expect((await fetch(origin)).status).toBe(403)
  expect(await page.evaluate(async () => (await fetch('/fonts/fonts.css')).status)).toBe(200)

  await monitor.close()
  await until('the page to hear of it', async () => (await page.title()) === 'The window has gone')
  await app.quit()
  expect(await app.leftProcesses()).toEqual([])
})

test('windows of another kind and of other addresses are refused, and the page plays on', async () => {
  app = await PlayerApp.open()
  await app.page.evaluate(() => {
    setTimeout(() => {
      window.open(
        'about:blank',
        'ombrix-pro-other-0123abcd-0123-4567-89ab-0123456789ab',
        'width=300,height=300',
      )
      window.open('http://127.0.0.1:9/', '_blank')
      document.title = 'It plays on'
    }, 2500)
  })
  // A second hand on the browser would help the page along, or make it crash.
  await app.letGo()
  const titles = async () =>
    (await browserPages(app)).filter(({ type }) => type === 'page').map(({ title }) => title)
  await expect.poll(titles).toEqual(['It plays on'])
})

test('when the page crashes, no board stays with the browser’s own message', async () => {
  app = await PlayerApp.open()
  const { page } = app
  await page.waitForSelector('[data-startup-splash]', { state: 'detached' })
  await lendModule(page, 'windows/pro-window.ts', 'proWindows')
  await page.evaluate(async () => {
    const board = await window.proWindows.openProWindow('monitor', '演出监控 1', 800, 600, () => {})
    board!.root.textContent = '上场提示'
  })
  await app.window('上场提示')
  const session = await page.context().newCDPSession(page)
  session.send('Page.crash').catch(() => {})
  await app.letGo()
  const titles = async () => (await browserPages(app)).map(({ title }) => title)
  await expect.poll(titles).toEqual([expect.stringContaining('无法启动')])
})

test('a link that the system hands to the player opens in the operator’s own browser, also during a question', async () => {
  const tools = await mkdtemp(join(tmpdir(), 'tools-'))
  const browser = join(tools, 'chromium')
  const real = findProgram('browser')!
  // Without the player's profile it stands for the operator's own.
  const own = `case "$*" in *--user-data-dir=*) exec ${real} "$@";; *) echo "$@" >> "$0.links";; esac`
  await writeFile(browser, `#!/bin/sh\n${own}\n`, { mode: 0o755 })
  app = await PlayerApp.open({ environment: { OMBRIX_BROWSER: browser } })
  const links = ['https://example.com/a?b=c#d', 'http://example.com/']
  const open = (address: string) =>
    spawn(real, [`--user-data-dir=${join(app.folder, 'browser')}`, '--no-sandbox', address], {
      env: { ...process.env, ...app.environment },
      stdio: 'ignore',
    })
  open(links[0]!)
  await untilFile(`${browser}.links`)
  open(links[1]!)
  await app.closeWindow()
  await app.answer('确认退出', '#cancel')
  const handedOn = async () => (await readFile(`${browser}.links`, 'utf8')).trim().split('\n')
  await expect.poll(handedOn).toEqual(links)
  expect(app.pages).toHaveLength(1)
  await rm(tools, { recursive: true })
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
