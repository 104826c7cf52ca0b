import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { resizeWindow } from '../harness/window-size'

const names = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight']

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(
    app.folder,
    names.map((name, at) => ({ name, hertz: 300 + 100 * at, seconds: 60 })),
  )
  await app.open()
  await app.page.waitForFunction(() => {
    const cards = document.querySelectorAll('.track-card')
    return cards.length > 0 && ![...cards].some((card) => card.classList.contains('checking'))
  })
  await app.page.locator('[data-track-id=one]').click()
})
afterAll(() => app?.end())

const shown = () => app.page.locator('.stage-track-locate').textContent()
const state = () => app.page.locator('.stage-state').getAttribute('class')
const wave = () => app.page.locator('.stage-wave-shell')

/** A place on the stage waveform, as part of its width. */
async function place(ratio: number, fromTop = 0.3): Promise<readonly [x: number, y: number]> {
  const box = (await wave().boundingBox())!
  return [box.x + ratio * box.width, box.y + fromTop * box.height]
}

test('whatever the mouse has touched last, the next key belongs to the show', async () => {
  const { page } = app
  await app.press('Enter')
  await expect.poll(state).toContain('playing')
  const touches = [
    () => page.locator('.stage-output .slider').click(),
    () => page.locator('.stage-clock').click(),
    () => page.locator('.stage-track-locate').click(),
    () => wave().click({ position: { x: 300, y: 30 } }),
    () => page.locator('.cue-grip.out > span').click(),
  ]
  for (const [at, touch] of touches.entries()) {
    await touch()
    await app.press('PageDown')
    await expect.poll(shown).toBe(names[at + 1])
  }
})

test('keys of the browser do nothing, in a field letters do, and Escape leaves it before it stops the music', async () => {
  const { page } = app
  let loads = 0
  page.on('load', () => {
    loads += 1
  })
  for (const key of ['F5', 'Control+r', 'Control+p', 'Control+f', 'Alt+ArrowLeft', 'Control+Equal'])
    await app.press(key)
  await page.locator('.search input').click()
  await page.keyboard.type('a b')
  await app.press('PageDown', 'Escape')
  expect(await page.locator('.search input').inputValue()).toBe('a b')
  expect([loads, app.pages.length, await state()]).toEqual([0, 1, 'stage-state playing'])
  await app.press('Escape')
  await expect.poll(state).not.toContain('playing')
  await page.locator('.search input').click()
  await app.press('Control+a', 'Delete', 'Escape', 'Control+z')
  expect(await page.locator('.search input').inputValue()).toBe('')
})

test('the hand seeks only when it means it, and the sound follows a point that moves', async () => {
  const { page } = app
  await app.fire('two')
  await expect.poll(state).toContain('playing')
  await sleep(600)
  const seconds = async () => {
    const [minutes, rest] = (await wave().getAttribute('data-current-time'))!.split(':').map(Number)
    return minutes! * 60 + rest!
  }
  await page.mouse.click(...(await place(0.5)))
  await sleep(600)
  expect(await seconds()).toBeLessThan(10)
  await page.mouse.dblclick(...(await place(0.5)))
  await expect.poll(seconds).toBeGreaterThanOrEqual(30)
  await app.hears(400)

  const grip = (await page.locator('.cue-grip.out > span').boundingBox())!
  await page.mouse.move(grip.x + 10, grip.y + 8)
  await page.mouse.down()
  const [end] = await place(0.25)
  await page.mouse.move(end, grip.y + 8, { steps: 6 })
  await page.mouse.up()
  await app.hears(0)
})

test('in the smallest window, at a large scale, no bar breaks and nothing lies over another thing', async () => {
  const { page } = app
  await resizeWindow(page, 1040, 700)
  await page.evaluate(() => document.documentElement.style.setProperty('--scale', '1.5'))
  await page.keyboard.down('Alt')
  await page.mouse.click(...(await place(0.1)))
  await page.keyboard.up('Alt')
  await page.getByText('清空标记 1').waitFor()
  /** What is drawn of each part, also outside its own box, begins where the one before has ended. */
  const inOneLine = (bar: string) =>
    page.locator(`${bar} > *`).evaluateAll((parts) => {
      const places = parts
        .filter((part) => part.checkVisibility({ visibilityProperty: true }))
        .map((part) => {
          const drawn = document.createRange()
          drawn.selectNodeContents(part)
          return drawn.getBoundingClientRect()
        })
      return places.every(({ left }, at) => at === 0 || left >= places[at - 1]!.right)
    })
  await expect.poll(() => inOneLine('.wave-ruler')).toBe(true)
  await expect.poll(() => inOneLine('.library-topbar')).toBe(true)

  await page.evaluate(() => document.documentElement.style.setProperty('--scale', '2'))
  await page.locator('.track-card').first().click({ button: 'right' })
  const beside = page.locator('.card-menu').evaluate((menu) => menu.scrollWidth - menu.clientWidth)
  expect(await beside, 'what stands beside the menu').toBe(0)
})
