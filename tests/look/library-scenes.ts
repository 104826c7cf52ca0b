import type { Page } from 'playwright-core'
import type { Scene } from './scenes'
import { card, play, select, stop } from './transport-scenes'

const PLAYING = '主持人上场'
const CHOSEN = '颁奖背景乐'

const playBesideSelection: Scene['arrange'] = async (page) => {
  await play(page, PLAYING, 0.42)
  await card(page, CHOSEN).click()
  return stop(page)
}

const view = (page: Page, name: RegExp) => page.locator('.segments').getByRole('button', { name }).click()
const searchFor = (page: Page, text: string) => page.getByRole('searchbox').fill(text)

/** Columns and rows of the board. */
async function board(page: Page, ...sizes: number[]): Promise<void> {
  for (const [at, size] of sizes.entries()) {
    await page.locator('.library-topbar .pair').getByRole('button').nth(at).click()
    await page.getByRole('option', { name: `${size}`, exact: true }).click()
  }
}

const boardOf =
  (...sizes: number[]): Scene['arrange'] =>
  async (page) => {
    await select(page, CHOSEN)
    await board(page, ...sizes)
    return () => board(page, 3, 3)
  }

const openList: Scene['arrange'] = async (page) => {
  await select(page, CHOSEN)
  await view(page, /横条列表|Track list/)
  return () => view(page, /卡片阵列|Card grid/)
}

/** The library in its views, and every state of a card. */
export const LIBRARY_SCENES: readonly Scene[] = [
  { name: 'library', arrange: playBesideSelection },
  { name: 'library-scale-150', scale: 150, arrange: playBesideSelection },
  {
    name: 'library-paused',
    async arrange(page) {
      const stopAll = await playBesideSelection(page)
      await page.keyboard.press('Space')
      await page.locator('.stage-state.paused').waitFor()
      return async () => {
        await page.keyboard.press('Space')
        await stopAll?.()
      }
    },
  },
  {
    name: 'library-small-without-panel',
    width: 1040,
    height: 700,
    async arrange(page) {
      const stopAll = await playBesideSelection(page)
      await page.hover('.sidebar')
      await page.click('.panel-tab')
      return async () => {
        await page.click('.panel-strip')
        await stopAll?.()
      }
    },
  },
  {
    name: 'library-list',
    async arrange(page) {
      await play(page, PLAYING, 0.42)
      await card(page, '灯光转场').click()
      await view(page, /横条列表|Track list/)
      await searchFor(page, '场')
      await page.getByRole('searchbox').blur()
      return async () => {
        await searchFor(page, '')
        await view(page, /卡片阵列|Card grid/)
        await stop(page)()
      }
    },
  },
  { name: 'library-list-scale-150', scale: 150, arrange: openList },
  { name: 'library-list-scale-200', scale: 200, arrange: openList },
  { name: 'library-list-small-scale-200', width: 1040, height: 700, scale: 200, arrange: openList },
  { name: 'library-large', width: 2560, height: 1440 },
  { name: 'library-many-cards', arrange: boardOf(7, 7) },
  {
    name: 'library-locked',
    async arrange(page) {
      await select(page, CHOSEN)
      const lock = page.locator('.app-header [aria-pressed]')
      await lock.click()
      const notice = page.locator('.library-news .notice')
      await notice.waitFor()
      return async () => {
        await lock.click()
        await notice.getByRole('button').click()
      }
    },
  },
  {
    name: 'library-card-menu',
    async arrange(page) {
      await select(page, CHOSEN)
      await card(page, CHOSEN).click({ button: 'right' })
      return () => page.keyboard.press('Escape')
    },
  },
  {
    name: 'library-duration',
    async arrange(page) {
      await page.locator('.workspace-footer [aria-expanded]').first().click()
      return () => page.keyboard.press('Escape')
    },
  },
  { name: 'cards', path: '/sheet.html?cards', width: 1240 },
  { name: 'cards-filled', path: '/sheet.html?cards=filled', width: 1240 },
]
