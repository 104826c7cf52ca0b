import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { PlayerApp } from '../harness/player-app'
import { until, untilFile } from '../harness/processes'
import { browserPages, browserPort } from './browser-pages'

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
  await until('the browser', () => browserPort(app))
  const window = async () => (await browserPages(app)).find(({ type }) => type === 'page')
  await until('the window', window)
  await fetch(`http://127.0.0.1:${await browserPort(app)}/json/close/${(await window())?.id}`)
  expect(await player.ended).toBe(0)
  expect(player.output()).toBe('')
})

test('a program that takes the invitation of the first page does not keep the player out', async () => {
  app = await PlayerApp.prepare()
  const opening = app.open()
  let invitation: string | undefined
  while (!invitation) {
    await sleep(1)
    invitation = /http:\S+invitation=[\w-]+/.exec((await app.leftProcesses()).join('\n'))?.[0]
  }
  await fetch(invitation)
  await opening
  await app.sees('Ombrixlive')
})

test('what a power cut has damaged of the browser puts nothing before the player', async () => {
  app = await PlayerApp.prepare()
  const profile = join(app.folder, 'browser', 'Default')
  await mkdir(profile, { recursive: true })
  for (const name of ['Preferences', 'Web Data', 'History']) await writeFile(join(profile, name), 'damaged')
  await app.open()
  await app.page.waitForSelector('[data-startup-splash]', { state: 'detached' })
  const titles = (await app.screenWindows()).map(({ title }) => title)
  expect(titles).toContain(await app.page.title())
  expect(titles.filter((title) => /error/i.test(title))).toEqual([])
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
  await vi.waitFor(() => expect(() => process.kill(id, 0)).toThrow('ESRCH'), 5_000)
  await rm(tools, { recursive: true })
})

test('when the browser dies, a new window says so and the program can still be left', async () => {
  app = await PlayerApp.open()
  // A browser that dies during the start ends the program.
  await app.page.waitForSelector('[data-startup-splash]', { state: 'detached' })
  await app.killBrowser()
  await app.sees('播放器界面异常退出')
  await app.page.waitForLoadState()
  // The browser asks before it closes a page only when that was used.
  await app.press('Shift')
  await app.quit()
  expect(app.process.child.exitCode).toBe(0)
})
