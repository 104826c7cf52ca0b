/*
 * Measures what the engine costs in a running app that both tests share: the delay from a start to
 * the first sample, and the processor time that five cards take. Each test prints its figure
 * before it checks the limit, so the figure is there even when the check fails. The second test
 * leaves its cards loaded, so a test added after it would not begin with an empty page.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { EngineApp } from '../harness/engine-app'

let app: EngineApp
beforeAll(async () => {
  app = await EngineApp.open()
})
afterAll(() => app?.end())

/**
 * Sorts the given array in place. Of 25 values it takes the one at index 12, so a few slow starts
 * don't count.
 */
const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

test('a card that waits is heard as soon as a bare media element', async () => {
  const { card, bare } = await app.run((page) => page.startDelays(25))
  const [own, other] = [middle(card), middle(bare)]
  console.log(
    `${own.toFixed(1)} ms from a start to the first sample, at most 30 (bare element: ${other.toFixed(1)} ms)`,
  )
  expect(own).toBeLessThanOrEqual(30)
})

test('five cards with all effects and meters leave the processor to others', async () => {
  await app.run(async (page) => {
    for (let index = 0; index < 5; index++) {
      const id = `card-${index}`
      await page.load(id, { hertz: 200 + 50 * index, seconds: 60, level: 0.1 })
      await page.start(id)
    }
    page.engine.setOutputFx({
      enabled: true,
      eq: { low: 3, high: -3 },
      tube: { enabled: true },
      compressor: { enabled: true },
    })
    page.engine.analysis.subscribe(() => {})
    page.engine.analysis.subscribeMeters(() => {})
  })
  // Keeps the loading and the starts out of the measured ten seconds.
  await sleep(2000)
  const before = await app.processorSeconds()
  const seconds = 10
  await sleep(seconds * 1000)
  const share = ((await app.processorSeconds()) - before) / seconds
  console.log(
    `${(share * 100).toFixed(0)} % of a core for five cards with all effects and meters, at most 25`,
  )
  expect(share).toBeLessThanOrEqual(0.25)
})
