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

test('a card that plays on causes no drawing by React', async () => {
  await timeToPlay(small)
  await sleep(1000)
  const before = await small.page.evaluate(() => window.reactCommits)
  await sleep(5000)
  const commits = (await small.page.evaluate(() => window.reactCommits)) - before
  console.log(`${commits} React commits while a card played on for 5 s, at most 0`)
  expect(before).toBeGreaterThan(0)
  expect(commits).toBe(0)
})

function timeToPlay(app: PlayerApp): Promise<number> {
  return app.page.evaluate(async () => {
    const card = document.querySelector('[data-track-id=card]')!
    window.playedAt = 0
    const from = performance.now()
    card.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
    while (!window.playedAt) await new Promise((resolve) => setTimeout(resolve))
    const took = window.playedAt - from
    await new Promise((resolve) => setTimeout(resolve, 300))
    return took
  })
}
