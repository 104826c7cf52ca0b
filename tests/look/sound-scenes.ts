import type { Page } from 'playwright-core'
import type { Scene } from './scenes'
import { select } from './transport-scenes'

/** The loudness page over a library that is measured and levelled, scrolled to one of its sections. */
const showLoudness =
  (section: number): Scene['arrange'] =>
  async (page) => {
    await page.locator('.feature', { hasText: /响度统一|Loudness/ }).click()
    const part = (number: number) => page.locator('.loudness-page > section').nth(number)
    const level = part(2).locator('.button').first()
    // Cards that were still being checked take part the next time.
    while (await level.isDisabled()) {
      await part(1).locator('.button').click()
      await page
        .locator('.loudness-page [data-state="running"]')
        .waitFor({ state: 'detached', timeout: 120_000 })
    }
    await level.click()
    await part(section).evaluate((element) => element.scrollIntoView({ block: 'start' }))
    // The rows of the table are drawn once they are in view.
    await page.waitForTimeout(200)
    return () => page.keyboard.press('Escape')
  }

const scrollInspector = (page: Page, to: number) =>
  page.locator('.inspector .panel-scroll').evaluate((panel, top) => {
    panel.scrollTop = top
  }, to)

const choosePitch: Scene['arrange'] = async (page) => {
  await select(page, '灯光转场')
  await scrollInspector(page, 10_000)
  const higher = page.locator('.pitch-steps .button').last()
  await higher.click()
  await higher.click()
  return () => scrollInspector(page, 0)
}

/** Loudness of the library, speed and pitch of a card. */
export const SOUND_SCENES: readonly Scene[] = [
  { name: 'loudness', arrange: showLoudness(0) },
  { name: 'loudness-level', arrange: showLoudness(2) },
  { name: 'loudness-results', arrange: showLoudness(4) },
  { name: 'loudness-scale-150', scale: 150, arrange: showLoudness(2) },
  { name: 'loudness-small', width: 1040, height: 700, arrange: showLoudness(4) },
  { name: 'pitch', arrange: choosePitch },
  { name: 'pitch-scale-150', scale: 150, arrange: choosePitch },
]
