/*
 * Measures what stage boards cost while they are open and what they leave behind once closed. Both
 * tests read the browser's own counters through one debugging session on the main page. The first
 * compares thread time with and without three boards, the second compares documents, listeners,
 * nodes and heap around a hundred openings. They share one player, so the second has to stop the
 * song that the first started.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
let browser: CDPSession
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  // Fifteen minutes, so that the song doesn't end while work is measured.
  await prepareShow(app.folder, [{ name: 'song', hertz: 440, seconds: 900 }])
  await app.open()
  browser = await app.page.context().newCDPSession(app.page)
  await browser.send('Performance.enable')
  await app.page.locator('[data-track-id=song]:not(.checking)').waitFor()
})
afterAll(() => app?.end())

async function openBoard(): Promise<Page> {
  const opened = app.page.context().waitForEvent('page')
  // A dispatched event also reaches an element that is hidden, which a real double click would
  // wait for.
  await app.page.locator('.stage-clock').dispatchEvent('dblclick')
  const board = await opened
  await board.locator('.board').waitFor()
  return board
}

async function measures(): Promise<Record<string, number>> {
  const { metrics } = await browser.send('Performance.getMetrics')
  return Object.fromEntries(metrics.map(({ name, value }) => [name, value]))
}

/** Milliseconds of work in each second; all windows of the page share one thread. */
async function work(): Promise<number> {
  await sleep(1000)
  const before = await measures()
  await sleep(4000)
  // `TaskDuration` is in seconds and the span is four seconds long, so the factor is 1000 / 4. A
  // rise of 0.2 means 50 ms of work in each second.
  return ((await measures()).TaskDuration! - before.TaskDuration!) * 250
}

test('a board costs at most what the clock and the waveform of the main window cost', async () => {
  const { page } = app
  // Nothing else moves.
  await page.addStyleTag({ content: '.workspace, .stage-output { display: none !important }' })
  // The idle page is measured first, so its cost can be taken off the main window's share.
  const silent = await work()
  await page.locator('[data-track-id=song]').dispatchEvent('dblclick')
  await page.locator('.stage-state.playing').waitFor()
  const alone = await work()
  const boards = [await openBoard(), await openBoard(), await openBoard()]
  for (const board of boards) {
    await board.locator('.board-header button', { hasText: '显示' }).click()
    await board.getByRole('switch', { name: '右侧立体声电平' }).click()
    await board.keyboard.press('Escape')
  }
  // The extra work of one board, divided by what playing costs the main window. With 10 ms silent,
  // 50 alone and 140 with three boards, that is 90 / 3 / 40 = 0.75.
  const ratio = ((await work()) - alone) / boards.length / (alone - silent)
  console.log(`${ratio.toFixed(2)} times the main window's own clock and waveform, at most 1: an open board`)
  expect(ratio).toBeLessThanOrEqual(1)
  for (const board of boards) await board.close()
})

test('a hundred boards that were opened and closed leave nothing behind', { timeout: 300_000 }, async () => {
  await app.press('Escape')
  await app.page.locator('.stage-state.playing').waitFor({ state: 'detached' })
  const left = async () => {
    await sleep(500)
    // Collected several times, as one pass may leave objects that only the next one frees.
    for (let time = 0; time < 3; time += 1) await browser.send('HeapProfiler.collectGarbage')
    const { Documents, JSEventListeners, Nodes, JSHeapUsedSize } = await measures()
    return { Documents, JSEventListeners, Nodes, megabytes: JSHeapUsedSize! / 2 ** 20 }
  }
  const openAndClose = async () => (await openBoard()).close()
  // What the first one loads stays.
  for (let time = 0; time < 3; time += 1) await openAndClose()
  const before = await left()
  for (let time = 0; time < 100; time += 1) await openAndClose()
  const after = await left()
  console.log(
    `${(after.megabytes - before.megabytes).toFixed(2)} MB more after a hundred boards, at most 2; ${after.JSEventListeners! - before.JSEventListeners!} listeners, at most 0`,
  )
  expect(after.Documents).toBe(before.Documents)
  expect(after.JSEventListeners).toBeLessThanOrEqual(before.JSEventListeners!)
  expect(after.Nodes).toBeLessThanOrEqual(before.Nodes! + 20)
  // The browser's own notes on events, and what it has compiled.
  expect(after.megabytes - before.megabytes).toBeLessThanOrEqual(2)
})
