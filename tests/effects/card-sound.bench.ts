/*
 * Times the loudness page with two players: one with a few long songs for the scan itself, one
 * with thousands of cards for opening the page and for keeping it responsive. The scan is held
 * against the same measuring commands run in turn, and the opening against the switch to the list.
 * The last test adds a limit on the longest single task while the large library is measured and
 * levelled.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { measuring } from '../../src/desktop/effects/loudness-report'
import { reportOf, runTool } from '../../src/desktop/effects/tool-run'
import { findProgram } from '../../src/desktop/system/find-program.mjs'
import { compare } from '../harness/bench'
import { openLibrary } from '../harness/large-library'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

const ffmpegPath = findProgram('ffmpeg')!
const SONGS = 8
const LARGE = 3000
const LONGEST_TASK_MS = 100

let songs: PlayerApp
let large: PlayerApp
beforeAll(async () => {
  songs = await PlayerApp.prepare()
  const cards = Array.from({ length: SONGS }, (_, at) => ({ name: `${at}`, hertz: 300 + at, seconds: 180 }))
  await prepareShow(songs.folder, cards)
  await songs.open()
  large = await openLibrary(LARGE)
  for (const { page } of [songs, large]) {
    // Cards that are still being checked would take processor time from what is timed below.
    await page.waitForFunction(() => !document.querySelector('.track-card.checking'))
  }
  await songs.page.locator('.feature', { hasText: '响度统一' }).click()
})
afterAll(() => Promise.all([songs?.end(), large?.end()]))

compare({
  name: `scanning ${SONGS} songs, beside the same commands one after the other`,
  atMost: 1.15,
  ours: () => scan(songs),
  async yardstick() {
    const media = join(songs.folder, 'media')
    const { signal } = new AbortController()
    // Each command is awaited before the next one starts, so this is the plain sum of all the
    // runs.
    for (const name of await readdir(media)) {
      await runTool({ ffmpegPath, path: join(media, name), args: reportOf(measuring('anull')), signal })
    }
  },
})

compare({
  name: `the loudness page opens over ${LARGE} cards, beside the list of the same cards`,
  atMost: 1.25,
  rounds: 15,
  ours: async () => {
    const button = large.page.locator('.feature .button', { hasText: '响度统一' })
    const took = await timeUntil(button, '.loudness-results tbody th')
    // Not timed, but needed: with rows left in the document, the wait of the next round would end
    // at once.
    await large.press('Escape')
    return took
  },
  async yardstick() {
    const views = large.page.locator('.segments .button')
    const took = await timeUntil(views.last(), '.track-list-row')
    await views.first().click()
    return took
  },
})

test(`the page keeps answering while ${LARGE} cards are measured and levelled`, async () => {
  const { page } = large
  await page.locator('.feature', { hasText: '响度统一' }).click()
  // Until then cards are still being checked, and take no part.
  await page
    .locator('.loudness-figures div', { hasText: /^0暂不参与$|^暂不参与0$/ })
    .waitFor({ timeout: 300_000 })
  // Set up only now, so that opening the page and checking the cards don't count. The browser
  // reports tasks from 50 ms upwards, which is below the limit of 100.
  await page.evaluate(() => {
    window.longTasks = []
    new PerformanceObserver((list) => {
      window.longTasks.push(...list.getEntries().map(({ duration }) => duration))
    }).observe({ type: 'longtask' })
  })
  await scan(large)
  await large.click(`应用到 ${LARGE} 首`)
  await large.sees(`已统一 ${LARGE} 首音乐响度`)
  // The 0 serves a run without any long task, where Math.max of nothing would be -Infinity.
  const longest = Math.max(0, ...(await page.evaluate(() => window.longTasks)))
  console.log(`the longest task took ${longest} ms, at most ${LONGEST_TASK_MS}`)
  expect(longest).toBeLessThanOrEqual(LONGEST_TASK_MS)
})
declare global {
  interface Window {
    longTasks: number[]
  }
}

async function scan({ page }: PlayerApp): Promise<void> {
  await page.getByRole('button', { name: /检测所选范围$/ }).click()
  await page.locator('[data-state="running"]').waitFor({ state: 'detached', timeout: 120_000 })
}

/** From the click until what it shows has been drawn. */
const timeUntil = (button: Locator, shown: string): Promise<number> =>
  button.evaluate(async (element, shown) => {
    const frame = () => new Promise(requestAnimationFrame)
    // The clock runs inside the page, so messages between the test and the browser are not part of
    // the time.
    const from = performance.now()
    ;(element as HTMLElement).click()
    while (!document.querySelector(shown)) await frame()
    // The callback of a frame runs before that frame is painted, so one more is awaited to have
    // the element on the screen.
    await frame()
    return performance.now() - from
  }, shown)
