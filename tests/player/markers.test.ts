import { afterAll, beforeAll, expect, test } from 'vitest'
import { EngineApp } from '../harness/engine-app'

let app: EngineApp
beforeAll(async () => {
  app = await EngineApp.open()
})
afterAll(() => app?.end())

const firedOf = async (id: string) => (await app.run((page) => page.fired))[id]!
const timesOf = async (id: string) => (await firedOf(id)).map(({ time }) => time)

test.each([0.5, 1, 2])('markers fire as the sound passes them, at speed %d', async (playbackRate) => {
  const id = `speed ${playbackRate}`
  await app.run(
    async (page, [card, rate]) => {
      await page.load(card, { hertz: 200, seconds: 3 })
      page.edit(card, { playbackRate: rate })
      page.watchMarkers(card, [0, 0.5, 0.51, 1.2])
      await page.start(card)
    },
    [id, playbackRate] as const,
  )
  await expect.poll(() => timesOf(id)).toEqual([0, 0.5, 0.51, 1.2])
  // A media element reports its time only so exactly, and the machine may be busy.
  for (const { time, position } of await firedOf(id))
    expect(position - time).toBeLessThan(0.15 * playbackRate)
})

test('a card that loops fires its markers once for each pass', async () => {
  await app.run(async (page) => {
    await page.load('loop', { hertz: 200, seconds: 1 }, { loop: true })
    // As in the program, the deck hears of an end before its markers do.
    page.loop('loop')
    page.watchMarkers('loop', [0.1, 0.95])
    await page.start('loop')
  })
  const firstPasses = async () => (await timesOf('loop')).slice(0, 5)
  await expect.poll(firstPasses).toEqual([0.1, 0.95, 0.1, 0.95, 0.1])
})

test('a seek fires nothing, and neither does a card that fades out', async () => {
  await app.run(async (page) => {
    await page.load('seek', { hertz: 200, seconds: 10 })
    page.watchMarkers('seek', [1, 2, 5, 5.5, 6.7])
    await page.start('seek')
    await page.seek('seek', 5)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    await page.stop('seek', 1.5)
  })
  expect(await timesOf('seek')).toEqual([5.5])
})
