import type { Page } from 'playwright-core'
import type { Scene } from './scenes'

const open: Scene['arrange'] = async (page) => {
  await page.locator('.feature-row button', { hasText: /歌词|Lyrics/ }).click()
  await page.locator('.lyrics-settings').waitFor()
  return () => page.keyboard.press('Escape')
}

const then =
  (more: (page: Page) => Promise<unknown>, presses = 2): Scene['arrange'] =>
  async (page) => {
    await open(page)
    await more(page)
    return async () => {
      for (let press = 0; press < presses; press += 1) await page.keyboard.press('Escape')
    }
  }

const browse = then(async (page) => {
  await page.getByRole('button', { name: /导入 LRC|Import LRC/ }).click()
  const box = page.locator('.lyrics-browser')
  await box.getByRole('checkbox').nth(1).check()
  await box.getByRole('checkbox').nth(3).check()
})

const clear = then((page) => page.getByRole('button', { name: /清除所有关联|Clear all links/ }).click())

/** The lyrics page, its folder browser and its question. */
export const LYRICS_SCENES: readonly Scene[] = [
  { name: 'lyrics-page', arrange: open },
  { name: 'lyrics-page-scale-80', scale: 80, arrange: open },
  { name: 'lyrics-page-scale-200', scale: 200, arrange: open },
  { name: 'lyrics-import', arrange: browse },
  { name: 'lyrics-import-scale-80', scale: 80, arrange: browse },
  { name: 'lyrics-import-scale-200', scale: 200, arrange: browse },
  { name: 'lyrics-clear', arrange: clear },
]
