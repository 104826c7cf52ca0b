/*
 * Compares how long two players take to show their restored library, one with a service that keeps
 * its answers back and one without any. Both get the same show, so the service is the only
 * difference prepared here. Each round opens a player, waits for the card and kills it again.
 */
import { afterAll, beforeAll } from 'vitest'
import { compare } from '../harness/bench'
import { prepareShow } from '../harness/library'
import { OnlineNewsRoutes } from '../harness/online-news'
import { OnlineService } from '../harness/online-service'
import { PlayerApp } from '../harness/player-app'

let service: OnlineService
let connected: PlayerApp
let alone: PlayerApp
beforeAll(async () => {
  const { routes } = new OnlineNewsRoutes()
  // Wraps each route so that its real answer stays the same but is held for 20 seconds, far longer
  // than a start should take.
  const slow = Object.entries(routes).map(([route, answer]) => [
    route,
    (request: Parameters<typeof answer>[0]) => ({ ...answer(request), delayMs: 20_000 }),
  ])
  service = await OnlineService.open(Object.fromEntries(slow))
  const environment = { OMBRIX_SERVICE: service.address, OMBRIX_ONLINE_ENABLE: '1' }
  connected = await PlayerApp.prepare({ environment })
  alone = await PlayerApp.prepare()
  for (const { folder } of [connected, alone]) {
    await prepareShow(folder, [{ name: 'one', hertz: 400, seconds: 10 }])
  }
})
afterAll(async () => {
  await Promise.all([connected?.end(), alone?.end()])
  await service?.end()
})

/** Until the library stands behind the splash, which always stays for its two seconds. */
async function start(app: PlayerApp): Promise<number> {
  const began = performance.now()
  await app.open()
  await app.page.waitForSelector('[data-track-id=one]', { state: 'attached' })
  // Taken before the kill, so the end of the player doesn't count.
  const time = performance.now() - began
  await app.kill()
  return time
}

compare({
  name: 'from the start to the restored library with a service that doesn’t answer, beside none',
  atMost: 1.15,
  ours: () => start(connected),
  yardstick: () => start(alone),
})
