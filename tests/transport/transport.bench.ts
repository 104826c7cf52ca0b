import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'
import { musicCard, StoredMusic, writeLibrary } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

const SECONDS = 1200
const RATE = 8000
const CARDS = 5

/** Twenty minutes of beats: much to draw at every zoom. */
function longPiece(hertz: number): Buffer {
  const samples = Buffer.alloc(SECONDS * RATE * 2)
  for (let at = 0; at < SECONDS * RATE; at += 1) {
    const beat = 1 - ((at * 2) % RATE) / RATE
    samples.writeInt16LE(Math.round(Math.sin((at * hertz * 2 * Math.PI) / RATE) * beat * 8000), at * 2)
  }
  return wavFile([formatChunk({ channels: 1, rate: RATE }), chunk('data', samples)])
}

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  const music = new StoredMusic(app.folder)
  const tracks = []
  for (let slot = 0; slot < CARDS; slot += 1) {
    const name = `long ${slot}`
    const mediaId = await music.add(name, longPiece(200 + 50 * slot))
    tracks.push(musicCard(name, { duration: SECONDS, solo: false, mediaId, slot, importedAt: slot }))
  }
  const categories = [{ id: 'category', name: 'long', color: '#11a99a' }]
  await writeLibrary(app.folder, [{ id: 'show', name: 'show', categories, tracks }])
  await music.writeIndex()
  await app.open()
  const { page } = app
  await page.waitForFunction(
    (count) => document.querySelectorAll('.track-card:not(.checking)[data-track-id]').length === count,
    CARDS,
  )
  await page.locator('[data-track-id="long 0"]').click()
  // The finest levels are worked out while nothing sounds.
  await page.mouse.move(...(await place(0.5)))
  await page.waitForSelector('.wave-lens[data-quality=fine]')
  await app.press('Control+a', 'Enter')
  await page.waitForFunction(
    (count) => document.querySelectorAll('.track-card.playing').length === count,
    CARDS,
  )
  await sleep(2000)
})
afterAll(() => app?.end())

async function place(ratio: number, fromTop = 0.5): Promise<readonly [x: number, y: number]> {
  const box = (await app.page.locator('.stage-wave-shell').boundingBox())!
  return [box.x + ratio * box.width, box.y + fromTop * box.height]
}

interface Seen {
  /** The longest time between two frames. */
  longest: number
  /** The most drawings of the waveform in one frame. */
  drawings: number
}

/** Looks at every frame while the hand is at work. */
async function watch(work: (page: Page) => Promise<void>): Promise<Seen> {
  const { page } = app
  const seen = page.evaluate(async () => {
    const gaps: number[] = []
    let drawings = 0
    let most = 0
    const observer = new MutationObserver(() => {
      drawings += 1
    })
    const wave = document.querySelector('.stage-wave-shell > svg')!
    observer.observe(wave, { subtree: true, attributes: true, attributeFilter: ['d', 'transform'] })
    let last = 0
    await new Promise<void>((done) => {
      const step = (now: number) => {
        if (last > 0) gaps.push(now - last)
        last = now
        most = Math.max(most, drawings)
        drawings = 0
        if (document.body.dataset.watched === 'done') done()
        else requestAnimationFrame(step)
      }
      requestAnimationFrame(step)
    })
    observer.disconnect()
    delete document.body.dataset.watched
    return { longest: Math.max(...gaps), drawings: most }
  })
  await work(page)
  await page.evaluate(() => {
    document.body.dataset.watched = 'done'
  })
  return seen
}

const STEPS = 160

/** Gestures, each as fast as the player takes its events. */
const GESTURES: Record<string, (page: Page) => Promise<void>> = {
  async 'the lens moves'(page) {
    const [x, y] = await place(0.1)
    for (let step = 0; step < STEPS; step += 1) await page.mouse.move(x + 4 * step, y)
  },
  async 'the wheel zooms'(page) {
    await page.mouse.move(...(await place(0.4)))
    await page.keyboard.down('Shift')
    for (let step = 0; step < STEPS; step += 1) await page.mouse.wheel(0, step % 40 < 20 ? -60 : 60)
    await page.keyboard.up('Shift')
  },
  async 'keys zoom'() {
    for (let step = 0; step < STEPS; step += 1) {
      await app.press(step % 20 < 10 ? 'Shift+ArrowRight' : 'Shift+ArrowLeft')
    }
  },
  async 'a grip is dragged'(page) {
    const grip = (await page.locator('.cue-grip.out > span').boundingBox())!
    await page.mouse.move(grip.x + 10, grip.y + 8)
    await page.mouse.down()
    for (let step = 0; step < STEPS; step += 1) await page.mouse.move(grip.x - 2 * step, grip.y + 8)
    await page.mouse.up()
  },
}

test('while five cards sound, the hand on the waveform never costs two frames in a row', async () => {
  const { longest: own } = await watch(() => sleep(3000))
  for (const [what, gesture] of Object.entries(GESTURES)) {
    const { longest, drawings } = await watch(gesture)
    const ratio = longest / own
    console.log(
      `${ratio.toFixed(1)} times the longest frame without a hand, below 3; ${drawings} drawings in one frame, at most 1: ${what}`,
    )
    expect(ratio, what).toBeLessThan(3)
    expect(drawings, what).toBeLessThanOrEqual(1)
  }
})
