import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

/** More than the browser has connections, and each longer than what it reads ahead. */
const SONGS = Array.from({ length: 12 }, (_, at) => ({
  ...{ name: `song-${at}`, hertz: 300 + 50 * at, seconds: 90, fadeOut: 8 },
  quickPlayKey: `Key${'ABCDEFGHIJKL'[at]}`,
}))

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, SONGS)
  await app.open()
  await app.sees('song-0')
})
afterAll(() => app?.end())

test('long songs that are fired one after the other are each heard at once', async () => {
  // The first one shows that the checks of the start are over.
  const first = async () => {
    await app.press('l')
    return (await app.heard('main', 0.3)).levelOf(SONGS[11]!.hertz)
  }
  await expect.poll(first, { timeout: 20_000 }).toBeGreaterThan(-20)
  await app.press('Escape')

  const recording = app.heard('main', 8)
  await sleep(300)
  const began = performance.now()
  const fired: number[] = []
  for (const at of SONGS.keys()) {
    fired.push(0.3 + (performance.now() - began) / 1000)
    await app.press('abcdefghijkl'[at]!)
    // The next one would call off a start that a busy machine has not managed yet.
    await app.page.locator(`.track-card.playing[data-track-id="song-${at}"]`).waitFor()
    await sleep(100)
  }
  const heard = await recording
  for (const [at, { hertz }] of SONGS.entries()) {
    expect(heard.levelOf(hertz, fired[at]! + 1, fired[at]! + 2), `song ${at}`).toBeGreaterThan(-25)
  }
})
