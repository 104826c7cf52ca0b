import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compare } from '../harness/bench'
import { openLibrary } from '../harness/large-library'
import type { PlayerApp } from '../harness/player-app'

const LARGE = 3000

let small: PlayerApp
let large: PlayerApp
beforeAll(async () => {
  ;[small, large] = await Promise.all([openLibrary(1), openLibrary(LARGE)])
})
afterAll(() => Promise.all([small?.end(), large?.end()]))

compare({
  name: `from the operator's gesture to play(), with ${LARGE} cards beside one`,
  atMost: 1.5,
  rounds: 15,
  ours: () => timeToPlay(large),
  yardstick: () => timeToPlay(small),
})

compare({
  name: 'from Enter to a moving decoder, for a card that never played beside one that has',
  atMost: 1.5,
  rounds: 15,
  ours: async () => {
    await large.press('ArrowRight')
    return timeToSound(large)
  },
  // The same card once more.
  yardstick: () => timeToSound(large),
})

test('a card that plays on causes no drawing by React', async () => {
  await small.press('Enter')
  await sleep(1000)
  const before = await small.page.evaluate(() => window.reactCommits)
  await sleep(5000)
  const commits = (await small.page.evaluate(() => window.reactCommits)) - before
  console.log(`${commits} React commits while a card played on for 5 s, at most 0`)
  expect(before).toBeGreaterThan(0)
  expect(commits).toBe(0)
})

/** Starts the selected card from silence. */
async function timeToSound(app: PlayerApp): Promise<number> {
  await sleep(400)
  await app.page.evaluate(() => {
    window.playedAt = 0
  })
  const took = await app.page.evaluate(async () => {
    const from = performance.now()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', code: 'Enter', bubbles: true }))
    while (!window.playedAt || window.decoder.currentTime === 0) {
      await new Promise((resolve) => setTimeout(resolve))
    }
    return performance.now() - from
  })
  await app.press('Escape')
  return took
}

async function timeToPlay(app: PlayerApp): Promise<number> {
  const took = await app.page.evaluate(async () => {
    const card = document.querySelector('[data-track-id=card]')!
    window.playedAt = 0
    const from = performance.now()
    card.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
    while (!window.playedAt) await new Promise((resolve) => setTimeout(resolve))
    return window.playedAt - from
  })
  await sleep(300)
  await app.press('Escape')
  return took
}
