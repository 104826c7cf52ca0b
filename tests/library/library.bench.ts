import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compare } from '../harness/bench'
import { openLibrary } from '../harness/large-library'
import type { PlayerApp } from '../harness/player-app'

const LARGE = 3000

let app: PlayerApp
beforeAll(async () => {
  app = await openLibrary(LARGE)
})
afterAll(() => app?.end())

compare({
  name: `95th percentile of the frame times while ${LARGE} cards scroll, beside an empty page`,
  atMost: 1.25,
  ours: () => scroll('.tracks-viewport'),
  yardstick: () => scroll('#empty'),
})

test('only the cards on screen and two rows beside them are drawn in full', async () => {
  const { page } = app
  await page.locator('.tracks-viewport').evaluate((viewport) => {
    viewport.scrollTop = viewport.scrollHeight / 2
  })
  await sleep(500)
  const columns = 3
  const onScreen = 4 * columns
  const drawn = await page.locator('.track-card').count()
  console.log(`${drawn} of ${LARGE} cards are drawn in full, at most ${onScreen + 4 * columns}`)
  expect(drawn).toBeLessThanOrEqual(onScreen + 4 * columns)
})

test('while cards play, nothing changes in the library but how far they have come', async () => {
  const { page } = app
  await page.locator('.tracks-viewport').evaluate((viewport) => {
    viewport.scrollTop = 0
  })
  await app.fire('card')
  await sleep(2000)
  const changes = await page.evaluate(async () => {
    const seen: Record<string, number> = {}
    const observer = new MutationObserver((records) => {
      for (const { type, target, attributeName } of records) {
        const what = `${type} ${target.nodeName} ${attributeName ?? ''}`.trim()
        seen[what] = (seen[what] ?? 0) + 1
      }
    })
    const library = document.querySelector('.library')!
    observer.observe(library, { subtree: true, childList: true, characterData: true, attributes: true })
    const commits = window.reactCommits
    await new Promise((resolve) => setTimeout(resolve, 5000))
    return { ...seen, 'React commits': window.reactCommits - commits }
  })
  console.log(`while a card played for 5 s: ${JSON.stringify(changes)}`)
  expect(changes).toEqual({ 'attributes rect width': expect.any(Number), 'React commits': 0 })
})

/** Scrolls at the speed of a hand for two seconds; the empty page lies over the whole window. */
function scroll(selector: string): Promise<number> {
  return app.page.evaluate(async (selector) => {
    const empty = document.createElement('div')
    empty.id = 'empty'
    empty.style.cssText = 'position: fixed; inset: 0; z-index: 999; overflow: auto; background: white'
    empty.innerHTML = '<div style="height: 200000px"></div>'
    if (selector === '#empty') document.body.append(empty)
    const viewport = document.querySelector(selector)!
    viewport.scrollTop = 0
    const times: number[] = []
    const end = performance.now() + 2000
    let last = 0
    await new Promise<void>((done) => {
      const step = (now: number) => {
        if (last > 0) times.push(now - last)
        last = now
        viewport.scrollTop += 40
        if (now < end) requestAnimationFrame(step)
        else done()
      }
      requestAnimationFrame(step)
    })
    empty.remove()
    times.sort((a, b) => a - b)
    return times[Math.floor(times.length * 0.95)]!
  }, selector)
}
