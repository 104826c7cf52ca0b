import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [
    { name: 'one', hertz: 400, seconds: 60, loop: true },
    { name: 'two', hertz: 600, seconds: 60 },
  ])
  await app.open()
  await app.page.waitForFunction(
    () => document.querySelector('.track-card') && !document.querySelector('.track-card.checking'),
  )
  await app.page.locator('[data-track-id=one]').click()
})
afterAll(() => app?.end())

const sounding = () => app.page.locator('.stage-state').getAttribute('class')
const tab = (name: string) => app.page.click(`#general-tab-${name}`)

/** Presses Space and waits until that has started or paused the music. */
async function spacePlays(touched: string): Promise<void> {
  const before = await sounding()
  await app.press('Space')
  await expect.poll(sounding, { message: `Space after ${touched}` }).not.toBe(before)
}

/** Touches one control of each kind with the mouse; what a touch brings to light is touched as well. */
async function touchAll(area: Locator, controls: string): Promise<string[]> {
  const all = area.locator(controls)
  const kinds: string[] = []
  for (let at = 0; at < (await all.count()); at += 1) {
    const control = all.nth(at)
    const kind = await control.evaluate(({ localName, className, parentElement }) =>
      [parentElement?.className, localName, className].filter(Boolean).join(' '),
    )
    if (kinds.includes(kind)) continue
    kinds.push(kind)
    await control.click()
    await spacePlays(kind)
  }
  return kinds
}

const CONTROLS =
  ':is(button:not(.recorder), summary, [type=checkbox], [type=radio], [type=range]):not(:disabled, .export-line *)'

test('whatever the mouse has touched in the function menu, Space plays', async () => {
  const { page } = app
  await app.press('Enter')
  await expect.poll(sounding).toContain('playing')
  await app.click('功能菜单')
  await spacePlays('the opening')
  const touched: string[] = []
  for (const name of ['appearance', 'playback', 'utilities', 'help']) {
    await tab(name)
    await spacePlays(`the tab ${name}`)
    const panel = page.locator('.general-settings-panels')
    touched.push(...(await touchAll(panel, CONTROLS)))
    await panel.locator('h2').first().click()
    await spacePlays('a place between the controls')
  }
  // Entries with a name of their own do something at once, and some of that closes the menu.
  touched.push(...(await touchAll(page.locator('.settings-nav'), 'button:not(.place[aria-label])')))
  expect(touched.length).toBeGreaterThan(12)
  await app.press('Escape')
  await expect.poll(() => page.locator('.settings').count()).toBe(0)
})

test('a key that is recorded works at once, and the one who loses it is named', async () => {
  const { page } = app
  await app.click('功能菜单')
  await tab('shortcuts')
  const row = (name: string) => page.locator('.shortcut-row', { hasText: name })
  await row('全部停止').locator('.recorder').click()
  await app.press('Shift+ArrowLeft')
  await app.sees('此组合键已用于波形缩放，请选择其他快捷键。')
  await app.press('Space')
  await page.locator('.shortcut-foot', { hasText: '暂停 / 继续快捷键已被替换' }).waitFor()
  expect(await row('暂停 / 继续').textContent()).toContain('未设置')
  await app.press('Enter')
  await expect.poll(sounding).toContain('playing')
  await app.press('Space')
  await expect.poll(sounding).not.toContain('playing')
  await app.click('一键恢复默认')
  await expect.poll(() => row('暂停 / 继续').textContent()).toContain('空格')
  await spacePlays('the defaults')
  await app.press('Escape')
})

test('an amount counts when it is left, so that no half number reaches the hall', async () => {
  const { page } = app
  await app.click('功能菜单')
  await tab('utilities')
  const amount = page.getByLabel('闪避保留音量百分比')
  const kept = () =>
    page.evaluate(() => JSON.parse(localStorage.getItem('ombrix-ui-preferences-v1')!).duckingPercent)
  await amount.click()
  await app.press('Delete', '3')
  expect(await kept()).toBe(25)
  await app.press('0', 'Enter')
  await expect.poll(kept).toBe(30)
  await amount.fill('')
  await app.press('Enter')
  await expect.poll(() => amount.inputValue()).toBe('30')
  expect(await kept()).toBe(30)
  await app.press('Escape')
})
