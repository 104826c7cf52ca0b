/*
 * Works the effect panels by mouse, touch, keys and typing, and checks that the controls, the
 * saved settings and the playing music agree. The first test stays in the main window, the second
 * pulls a panel out into a window of its own and goes on there. Both use one app, and the second
 * builds on the first: it closes the panel left open there and needs its music to be still
 * playing.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { OutputFx } from '../../src/shared/audio/output-fx'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [
    { name: 'opening', hertz: 300, seconds: 60 },
    { name: 'finale', hertz: 800, seconds: 60 },
  ])
  await app.open()
  await app.sees('finale')
})
afterAll(() => app?.end())

/** What stands on the disk. */
const saved = async (): Promise<OutputFx> =>
  JSON.parse(await readFile(join(app.folder, 'pro-settings-outputFx.json'), 'utf8'))

async function openPanel(title: string): Promise<void> {
  await app.click('输出 FX')
  await app.page.getByRole('button', { name: `打开${title}` }).click()
}
const panel = (page: Page, title: string) => page.getByRole('region', { name: `${title}效果器窗口` })
const state = (page: Page) => page.locator('.stage-state').innerText()

async function drag(page: Page, what: Locator, x: number, y: number): Promise<void> {
  const box = (await what.boundingBox())!
  const [fromX, fromY] = [box.x + box.width / 2, box.y + box.height / 2]
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  // The stop half-way gives the page a move in the middle of the drag and not only its end.
  await page.mouse.move(fromX + x / 2, fromY + y / 2)
  await page.mouse.move(fromX + x, fromY + y)
  await page.mouse.up()
}

test('nodes and knobs follow the hand, the keys and what is typed, and the show keeps its keys', async () => {
  const { page } = app
  await app.fire('opening')
  await openPanel('均衡器')
  const window = panel(page, '均衡器')
  await window.getByRole('button', { name: '启用均衡器' }).click()
  // The panel is large, and leaves what stops the music free.
  await page.locator('.transport').getByRole('button', { name: '停止' }).click({ trial: true })

  const node = window.getByRole('button', { name: '低中频图形控制' })
  const middle = async () => (await node.locator('.dot').boundingBox())!
  const [before, plot] = [await middle(), (await window.locator('.eq-graph svg').boundingBox())!]
  // Up by a quarter of what is shown: 12 dB.
  const up = (39 / 218) * plot.height
  await drag(page, node, 40, -up)
  const knob = window.getByRole('slider', { name: '低中频', exact: true })
  await expect.poll(async () => Number(await knob.getAttribute('aria-valuenow'))).toBeCloseTo(12, 0)
  const after = await middle()
  // The dot must move by as many pixels as the pointer did. Y grows downwards on the page, hence
  // the swapped order for the second number.
  expect([after.x - before.x, before.y - after.y].map(Math.round)).toEqual([40, Math.round(up)])

  // Touched with the mouse: the keys are the show's.
  await app.press('Space')
  await page.locator('.stage-state', { hasText: '已暂停' }).waitFor()
  await app.press('Space')

  await knob.focus()
  // Home goes to an end of the range, so the result doesn't hang on where exactly the drag ended:
  // the three keys after it must land on -10.8.
  await app.press('Home', 'PageUp', 'ArrowUp', 'Shift+ArrowRight')
  await expect.poll(() => knob.getAttribute('aria-valuenow')).toBe('-10.8')
  const field = window.getByRole('textbox', { name: '低频频率数值' })
  await field.fill('2400')
  // Escape has to drop the 2400 and bring back 120 without reaching the show, where it would stop
  // the music. The state checked below would tell.
  await app.press('Escape')
  await expect.poll(() => field.inputValue()).toBe('120')
  await field.fill('240')
  await app.press('Enter')
  await expect.poll(() => field.inputValue()).toBe('240')
  expect(await state(page)).toContain('正在播放')
  // Polled, because the file may be written a while after the control has changed. It must hold
  // both the value from the keys and the one that was typed.
  await expect
    .poll(async () => (await saved()).eq)
    .toMatchObject({ lowMid: -10.8, bands: { low: { frequency: 240 } } })
})

test('a panel that was pulled out works with mouse, touch and keys, while the main window is minimised', async () => {
  const { page } = app
  // A new window lies under those that were touched.
  await panel(page, '均衡器').getByRole('button', { name: '关闭均衡器窗口' }).click()
  await openPanel('压缩器')
  // Pulled over the edge by its title.
  const title = (await panel(page, '压缩器').getByText('OUTPUT INSERT').boundingBox())!
  await page.mouse.move(title.x, title.y)
  await page.mouse.down()
  await page.mouse.move(300, 300)
  // The pointer leaves the window at its left edge with the button still held, and lets go
  // outside.
  await page.mouse.move(-20, 300)
  await page.mouse.up()
  const child = await app.window('OCOMP')
  const knob = child.getByRole('slider', { name: '阈值' })
  const value = async () => Number(await knob.getAttribute('aria-valuenow'))
  await child.getByRole('button', { name: '启用压缩器' }).click()
  await app.minimise()

  await drag(child, knob, 0, -30)
  await expect.poll(value).toBe(-8)
  const session = await child.context().newCDPSession(child)
  // 60 px downwards take 20 off the -8 that the mouse left, a third for each pixel, which gives
  // -28.
  await swipe(session, knob, 60)
  await expect.poll(value).toBe(-28)
  await knob.focus()
  // One press takes off 5, from -28 to -33, the value that must be on the disk in the end.
  await child.keyboard.press('PageDown')
  await expect.poll(value).toBe(-33)
  // A reduction other than 0 needs sound that passes through, so the card of 60 s that the first
  // test fired must not have ended.
  await expect
    .poll(() => child.getByRole('meter', { name: '压缩增益衰减' }).getAttribute('aria-valuenow'))
    .not.toBe('0')

  // Closed there, it doesn't come back here, and goes on sounding.
  await child.close()
  await expect.poll(() => page.locator('.pro-floating-window').count()).toBe(0)
  await expect.poll(async () => (await saved()).compressor).toMatchObject({ enabled: true, threshold: -33 })
})

/**
 * Sent as raw touch events, since the touchscreen of Playwright offers only a tap. The finger
 * starts 30 px below the top of the control, and down is counted from there.
 */
async function swipe(session: CDPSession, what: Locator, down: number): Promise<void> {
  const box = (await what.boundingBox())!
  const at = (y: number) => [{ x: box.x + box.width / 2, y: box.y + 30 + y }]
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints })
  await send('touchStart', at(0))
  await send('touchMove', at(down / 2))
  await send('touchMove', at(down))
  // The protocol wants an empty list here: no finger is left on the screen.
  await send('touchEnd', [])
}
