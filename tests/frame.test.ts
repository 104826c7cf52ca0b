import { afterAll, beforeAll, expect, test } from 'vitest'
import { PlayerApp } from './harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.open()
})
afterAll(() => app.end())

test('the window shows the page with its bridge', async () => {
  await app.sees('Ombrixlive')
  expect(await app.page.evaluate(() => window.ombrixDesktop.getWindowVisibility())).toBe(true)
})
