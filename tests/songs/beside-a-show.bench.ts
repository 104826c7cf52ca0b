/*
 * Listens to the player's main output for four seconds alone and for four seconds while two
 * uploads run, and compares how far the tone bends. A gap would show as a bend far above `SMOOTH`.
 * The test is skipped without a network.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hasNetwork } from '../harness/has-network'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { invitationOf, sendSong, songStatus } from '../harness/song-phone'

const MB = 1024 ** 2
/** A tone of this pitch bends by 0.001; the smallest gap by a hundred times as much. */
const SMOOTH = 0.004

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'first', hertz: 400, seconds: 90 }])
  await app.open()
  await app.page.locator('[data-track-id=first]:not(.checking)').waitFor()
})
afterAll(() => app?.end())

test.skipIf(!hasNetwork)('music has no gap while phones send 800 MB', async () => {
  await app.page.evaluate(() => window.ombrixSongTransfer!.receive())
  const link = await invitationOf(app.page, 'receive')
  await app.fire('first')
  await app.hears(400)
  // Both uploads send this one array, which makes 800 MB in all.
  const song = new Uint8Array(400 * MB)
  const alone = await app.heard('main', 4)
  const sending = Promise.all([sendSong(link, 'a.mp3', song), sendSong(link, 'b.mp3', song)])
  // The uploads aren't awaited until this recording is done, so both run side by side.
  const beside = await app.heard('main', 4)
  await sending
  expect((await songStatus(app.page)).inbox).toHaveLength(2)
  console.log(
    `a bend of ${beside.bend().toFixed(4)} beside the transfer, ${alone.bend().toFixed(4)} without it, at most ${SMOOTH}`,
  )
  expect(beside.bend()).toBeLessThan(SMOOTH)
})
