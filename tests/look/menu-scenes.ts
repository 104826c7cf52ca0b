import type { Page } from 'playwright-core'
import type { Scene } from './scenes'

const open =
  (then: (page: Page) => Promise<unknown> = async () => {}): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await then(page)
    return () => page.click('.settings > header button')
  }
const tab = (name: string, then: (page: Page) => Promise<unknown> = async () => {}) =>
  open(async (page) => {
    await page.click(`#general-tab-${name}`)
    await then(page)
  })
const unfold = (selector: string) => async (page: Page) => {
  await page.click(selector)
  await page.locator(selector).evaluate((element) => element.scrollIntoView({ block: 'start' }))
}

const SMALL_150 = { width: 1040, height: 700, scale: 150 }

/** The function menu with each of its own tabs. */
export const MENU_SCENES: readonly Scene[] = [
  { name: 'function-menu', arrange: open() },
  { name: 'function-menu-small-150', ...SMALL_150, arrange: open() },
  { name: 'menu-palettes', arrange: open(unfold('.palettes summary')) },
  ...['playback', 'utilities', 'shortcuts', 'monitor'].flatMap((name) => [
    { name: `menu-${name}`, arrange: tab(name) },
    { name: `menu-${name}-small-150`, ...SMALL_150, arrange: tab(name) },
  ]),
  { name: 'menu-help', arrange: tab('help', unfold('.guide-button')) },
  { name: 'menu-help-small-150', ...SMALL_150, arrange: tab('help') },
  { name: 'menu-contact', arrange: open((page) => page.click('.settings-nav > .place')) },
]
