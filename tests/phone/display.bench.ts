import type { Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { compare } from '../harness/bench'
import { prepareShow } from '../harness/library'
import { letPhonesIn, Phone } from '../harness/phone'
import { PlayerApp } from '../harness/player-app'

const SECONDS = 3

let app: PlayerApp
let phone: Phone
let idle: Page

beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'song', hertz: 440, seconds: 900 }])
  await app.open()
  await app.page.locator('[data-track-id=song]:not(.checking)').waitFor()
  await app.fire('song')
  phone = await Phone.open((await letPhonesIn(app)).display)
  await phone.sees('正在播放')
  idle = (await Phone.open('about:blank')).page
  // As slow as an old phone.
  for (const page of [phone.page, idle]) {
    const session = await page.context().newCDPSession(page)
    await session.send('Emulation.setCPUThrottlingRate', { rate: 6 })
  }
})
afterAll(async () => {
  await idle?.context().browser()?.close()
  await phone?.end()
  await app?.end()
})

/** Milliseconds from one painting to the next: each one clears the waveform, whose playhead has moved. */
const painting = () =>
  phone.page.evaluate(async (seconds) => {
    const canvas = document.querySelector<HTMLCanvasElement>('#waveform')!
    const context = canvas.getContext('2d')!
    let count = 0
    context.clearRect = (...box) => {
      count += 1
      CanvasRenderingContext2D.prototype.clearRect.apply(context, box)
    }
    await new Promise((done) => setTimeout(done, seconds * 1000))
    return (seconds * 1000) / count
  }, SECONDS)

/** The same for a loop of the same pace that paints nothing. */
const looping = () =>
  idle.evaluate(async (seconds) => {
    let count = 0
    let last = 0
    const end = performance.now() + seconds * 1000
    while (performance.now() < end) {
      const time = await new Promise<number>(requestAnimationFrame)
      if (time - last < 32) continue
      last = time
      count += 1
    }
    return (seconds * 1000) / count
  }, SECONDS)

compare({
  name: 'a slow phone paints the stage display as often as its screen allows',
  atMost: 1.25,
  ours: painting,
  yardstick: looping,
})
