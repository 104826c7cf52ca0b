import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.open()
})
afterAll(() => app.end())

const splashGone = () => app.page.waitForSelector('[data-startup-splash]', { state: 'detached' })
const look = () =>
  app.page.evaluate(() => {
    const { lang, dataset } = document.documentElement
    return { lang, theme: dataset.theme, lists: getComputedStyle(document.documentElement).colorScheme }
  })
/** Whether the focus is on the function menu itself, from where the playback keys work, or on which control. */
const focus = () =>
  app.page.evaluate(() => {
    const { activeElement } = document
    return activeElement?.matches('[data-playback-settings]') ? 'menu' : (activeElement?.tagName ?? '')
  })

test('after the mouse the keys belong to playback, after Tab to the control', async () => {
  const { page } = app
  await splashGone()
  await app.click('功能菜单')
  await expect.poll(focus).toBe('menu')
  await page.getByLabel('Language / 语言').click()
  await expect.poll(focus).toBe('SELECT')
  await app.press('Escape')
  await expect.poll(focus).toBe('menu')
  await app.press('Tab', 'Shift')
  expect(await focus()).toBe('BUTTON')
  await app.press('Escape')
  await expect.poll(() => page.locator('[role="dialog"]').count()).toBe(0)
})

test('language and theme change everything at once and outlive a restart, with one bad field repaired', async () => {
  await app.click('功能菜单')
  const lists = app.page.locator('.ui-preferences select')
  await lists.nth(0).selectOption('en')
  await lists.nth(1).selectOption('dark')
  await app.sees('Function Menu')
  await expect.poll(look).toEqual({ lang: 'en', theme: 'dark', lists: 'dark' })

  const file = join(app.folder, 'ui-preferences.json')
  await expect.poll(() => readFile(file, 'utf8').catch(() => '')).toContain('"dark"')
  await app.kill()
  const stored = JSON.parse(await readFile(file, 'utf8'))
  await writeFile(file, JSON.stringify({ ...stored, duckingPercent: 'loud' }))

  await app.open()
  await expect.poll(look).toEqual({ lang: 'en', theme: 'dark', lists: 'dark' })
  await splashGone()
  await app.sees('Function Menu')
  const kept = await app.page.evaluate(() => window.ombrixDesktop?.getUiPreferences())
  expect(kept).toEqual({ ...stored, duckingPercent: 25 })
})
