import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { note } from '../../src/shared/testing/cards'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { resizeWindow } from '../harness/window-size'

const NAMES = ['a', 'b', 'c', 'd', 'e']

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare()
  const near = NAMES.map((name, at) => ({ name, hertz: 300 + 50 * at, seconds: 60 }))
  Object.assign(near.at(-1)!, { title: 'One of those names that fill two lines' })
  const far = { name: 'far', hertz: 200, seconds: 60, categoryId: 'second', slot: 600 }
  const categories = [
    { id: 'category', name: '开场', color: '#11a99a' },
    { id: 'second', name: '返场', color: '#aa5511' },
  ]
  const tracks = [
    note('hint', { categoryId: 'second', slot: 0, noteText: 'Lights down', noteRuns: undefined }),
  ]
  await prepareShow(app.folder, [...near, far], { categories, tracks })
  await app.open()
  await app.click('开场')
  await card('a').waitFor()
})
afterAll(() => app?.end())

const card = (name: string) => app.page.locator(`.track-card[data-track-id="${name}"]`)
const cell = (slot: number) => app.page.locator(`[data-empty-slot="${slot}"]`)
const sounding = () => app.page.locator('.track-card.playing').count()

/** What lies in the cells of the board, from the first one on; "+" is a copy. */
const board = async () => {
  const ids = await app.page
    .locator('.slot-grid > *')
    .evaluateAll((cells) => cells.map((one) => one.getAttribute('data-track-id')))
  return ids.map((id) => (id === null ? '-' : NAMES.includes(id) ? id : '+')).join('')
}

const selected = () =>
  app.page
    .locator('.track-card.selected')
    .evaluateAll((cards) => cards.map((one) => one.getAttribute('data-track-id')).join(''))

/** By hand: a press, a way and a release; `x` says where on the target, in parts of its width. */
async function drag(from: Locator, to: Locator, { x = 0.5, key = '' } = {}): Promise<void> {
  const { mouse, keyboard } = app.page
  const [start, end] = [(await from.boundingBox())!, (await to.boundingBox())!]
  const grip = { x: start.x + start.width / 2, y: start.y + start.height / 2 }
  await mouse.move(grip.x, grip.y)
  await mouse.down()
  await mouse.move(grip.x + 12, grip.y + 6, { steps: 3 })
  if (key) await keyboard.down(key)
  await mouse.move(end.x + end.width * x, end.y + end.height / 2, { steps: 5 })
  await mouse.up()
  if (key) await keyboard.up(key)
}

test('cards are arranged by hand: onto gaps, between others, and copied', async () => {
  await drag(card('a'), cell(8))
  await expect.poll(board).toBe('-bcde---a---')
  await drag(card('e'), card('c'), { x: 0.2 })
  await expect.poll(board).toBe('-becd---a---')
  await drag(card('b'), cell(0), { key: 'Control' })
  await expect.poll(board).toBe('+becd---a---')
})

test('a hand in a hurry, which moves on while it clicks, selects the card and not the one before', async () => {
  const { mouse } = app.page
  await card('a').click()
  const { x, y, width, height } = (await card('c').boundingBox())!
  const [left, top] = [x + width / 2, y + height / 2]
  await mouse.move(left, top)
  await mouse.down()
  await mouse.move(left + 8, top + 5, { steps: 3 })
  await mouse.up()
  await expect.poll(selected).toBe('c')
})

test('a sweep selects, with Control it turns the selection round, and a click on a gap ends it', async () => {
  const { mouse, keyboard } = app.page
  const [from, to] = [(await card('b').boundingBox())!, (await card('d').boundingBox())!]
  // The edge of a card belongs to the sweep.
  const sweep = async () => {
    await mouse.move(from.x + 4, from.y + 4)
    await mouse.down()
    await mouse.move(to.x + to.width / 2, to.y + to.height / 2, { steps: 5 })
    await mouse.up()
  }
  await app.page.getByRole('searchbox').click()
  await sweep()
  await expect.poll(selected).toBe('bd')
  // Not the search field: the next Space has to play.
  expect(await app.page.locator('.track-card:focus').count()).toBe(1)
  await card('c').click({ modifiers: ['Control'] })
  await expect.poll(selected).toBe('bcd')
  await keyboard.down('Control')
  await sweep()
  await keyboard.up('Control')
  await expect.poll(selected).toBe('c')
  await cell(6).click()
  await expect.poll(selected).toBe('')
})

test('keys that come faster than the screen is drawn all count', async () => {
  await card('b').click()
  await app.page.evaluate(() => {
    for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight', 'Enter']) {
      const press = new KeyboardEvent('keydown', { key, code: key, bubbles: true, cancelable: true })
      document.activeElement!.dispatchEvent(press)
    }
  })
  await app.page.locator('.playing[data-track-id="d"]').waitFor()
  await app.press('Escape')
})

test('a notice moves no card, and a click goes through it', async () => {
  await card('c').click()
  const before = (await card('b').boundingBox())!
  await app.press('Control+c')
  const notice = app.page.locator('.notice')
  await notice.waitFor()
  expect(await card('b').boundingBox()).toEqual(before)
  const { x, y, height } = (await notice.boundingBox())!
  await app.page.mouse.click(Math.max(x, before.x) + 20, y + height / 2)
  await expect.poll(selected).toBe('b')
  // A dialog doesn't cover it.
  await app.click('功能菜单')
  await notice.getByRole('button').click()
  await app.press('Escape')
})

test('a bar lies over the foot of the cards: none moves as it comes and goes, and the last one is reached', async () => {
  const { page } = app
  const viewport = page.locator('.tracks-viewport')
  const bar = page.locator('.assistant-feedback')
  const tops = () =>
    page.locator('.track-card').evaluateAll((cards) => cards.map((one) => one.getBoundingClientRect().top))
  const before = await tops()

  await page.locator('.sidebar .place', { hasText: '返场' }).click()
  await page.locator('[data-track-id="hint"]').click({ button: 'right' })
  await app.click('发送给台助')
  await bar.waitFor()
  await app.click('开场')
  await card('b').waitFor()
  expect(await tops()).toEqual(before)
  const { x, y, width, height } = (await bar.boundingBox())!
  const below = await page.evaluate(
    (point) => document.elementFromPoint(...point)?.closest('.slot-grid') !== null,
    [x + width / 3, y + height / 2] as const,
  )
  expect(below).toBe(true)

  await viewport.evaluate((cards) => cards.scrollTo(0, cards.scrollHeight))
  const end = await page.locator('.slot-grid').evaluate((grid) => grid.getBoundingClientRect().bottom)
  expect(end).toBeLessThanOrEqual(y)
  const scrolled = await tops()
  await bar.getByRole('button', { name: '撤回' }).click()
  await bar.waitFor({ state: 'detached' })
  await page.waitForTimeout(100)
  expect(await tops()).toEqual(scrolled)
  await viewport.evaluate((cards) => cards.scrollTo(0, 0))
})

test('no selection or lock moves the board, in a small window with large letters either', async () => {
  const { page } = app
  const lock = page.locator('.app-header [aria-pressed]')
  const room = async () => JSON.stringify(await page.locator('.tracks-viewport').boundingBox())
  await resizeWindow(page, 1040, 700)
  for (const scale of [100, 150]) {
    await page.getByRole('button', { name: '界面缩放大小' }).click()
    await page.getByRole('option', { name: `${scale}%` }).click()
    await cell(5).click()
    await expect.poll(selected).toBe('')
    const places = [await room()]
    const steps = [() => card('b').click(), () => card('e').click(), () => lock.click(), () => lock.click()]
    for (const step of steps) {
      await step()
      await page.waitForTimeout(100)
      places.push(await room())
    }
    expect([...new Set(places)], `at ${scale}%`).toHaveLength(1)
  }
  await page.getByRole('button', { name: '界面缩放大小' }).click()
  await page.getByRole('option', { name: '100%' }).click()
  await resizeWindow(page, 1280, 720)
})

test('arrow keys bring the columns into view that a small window hides', async () => {
  const { page } = app
  const columns = async (count: number) => {
    await page.locator('.library-topbar .pair').getByRole('button').first().click()
    await page.getByRole('option', { name: `${count}`, exact: true }).click()
  }
  const rightEdge = async (one: Locator) => {
    const { x, width } = (await one.boundingBox())!
    return x + width
  }
  await drag(card('d'), cell(7))
  await resizeWindow(page, 1040, 700)
  await columns(8)
  await card('b').click()
  for (const _ of ['c', 'e', 'd']) await app.press('ArrowRight')
  await expect.poll(selected).toBe('d')
  expect(await rightEdge(card('d'))).toBeLessThanOrEqual(await rightEdge(page.locator('.tracks-viewport')))
  await columns(3)
  await resizeWindow(page, 1280, 720)
})

test('menus and pickers come and go by Escape, and the music plays on', async () => {
  await card('c').click()
  await app.press('Enter')
  await expect.poll(sounding).toBe(1)
  await card('d').click({ button: 'right' })
  const menu = app.page.getByRole('dialog', { name: '卡片操作' })
  await menu.waitFor()
  await app.press('Escape')
  await menu.waitFor({ state: 'detached' })
  await app.page.getByRole('button', { name: '音乐列表排序' }).click()
  await app.press('Escape')
  expect(await sounding()).toBe(1)
  await app.press('Space')
  await expect.poll(sounding).toBe(0)
  await app.press('Space')
  await expect.poll(sounding).toBe(1)
  await app.page.getByRole('button', { name: '音乐列表排序' }).click()
  await app.press('Escape')
  await app.press('Escape')
  await expect.poll(sounding).toBe(0)
})

test('lights travel along the frame of a card that sounds', async () => {
  await card('c').click()
  await app.press('Enter')
  const light = card('c').locator('.light').first()
  const places = await light.evaluate((element) => {
    const [run] = element.getAnimations()
    run!.pause()
    return [1000, 1500, 2000].map((time) => {
      run!.currentTime = time
      return getComputedStyle(element).strokeDashoffset
    })
  })
  expect(new Set(places).size).toBe(3)
  await app.press('Escape')
  await expect.poll(sounding).toBe(0)
})

test('the playing card is found again, however far away, and takes the keys', async () => {
  const { page } = app
  const search = page.getByRole('searchbox')
  await search.fill('far')
  await card('far').click()
  await app.press('Enter')
  await expect.poll(sounding).toBe(1)
  await page.locator('.sidebar .place', { hasText: '返场' }).click()
  await page.locator('.tracks-viewport').evaluate((viewport) => {
    viewport.scrollTop = 0
  })
  await page.locator('.stage-track-locate').click()
  await expect.poll(() => card('far').evaluate((found) => found === document.activeElement)).toBe(true)
  await app.press('Escape')
  await page.locator('.sidebar .place', { hasText: '开场' }).click()
})

test('after a restart every card is where it was, the gaps too', async () => {
  await card('a').waitFor()
  const before = await board()
  await app.quit()
  await app.open()
  await card('a').waitFor()
  await expect.poll(board).toBe(before)
})
