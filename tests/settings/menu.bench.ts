import { afterAll, beforeAll } from 'vitest'
import { compare } from '../harness/bench'
import { openLibrary } from '../harness/large-library'
import { PlayerApp } from '../harness/player-app'

const CARDS = 3000
const SOUNDING = 5
/** Each press comes at another moment between two frames: a single one tells frames, and not how long it took. */
const PRESSES = 10

let full: PlayerApp
let empty: PlayerApp
beforeAll(async () => {
  ;[full, empty] = await Promise.all([openLibrary(CARDS, { solo: false }), PlayerApp.open()])
  await empty.page.waitForSelector('[data-startup-splash]', { state: 'detached' })
  const { page } = full
  await page.locator('[data-track-id=card]').click()
  await page.locator(`[data-track-id=card-${SOUNDING - 1}]`).click({ modifiers: ['Shift'] })
  await full.press('Enter')
  await page.waitForFunction(
    (count) => document.querySelectorAll('.track-card.playing').length === count,
    SOUNDING,
  )
})
afterAll(() => Promise.all([full?.end(), empty?.end()]))

async function openMenus(app: PlayerApp): Promise<number> {
  let time = 0
  for (let press = 0; press < PRESSES; press++) time += await openMenu(app)
  return time
}

/** From the press to the frame that shows the menu. */
async function openMenu({ page }: PlayerApp): Promise<number> {
  const time = await page.evaluate(async () => {
    const start = performance.now()
    document.querySelector<HTMLElement>('.panel-foot .place')!.click()
    while (!document.querySelector('.settings')) await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return performance.now() - start
  })
  await page.click('.settings > header button')
  return time
}

compare({
  name: `the function menu opens over ${CARDS} cards, ${SOUNDING} of them sounding, beside an empty library`,
  // The frame that shows the menu also moves the sounding cards. The 3000 others must not be felt.
  atMost: 1.6,
  ours: () => openMenus(full),
  yardstick: () => openMenus(empty),
  rounds: 15,
})
