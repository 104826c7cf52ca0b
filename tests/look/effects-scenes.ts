import type { Page } from 'playwright-core'
import type { Scene } from './scenes'
import { play, stop } from './transport-scenes'

const EFFECTS = ['eq', 'tube', 'compressor', 'spectrum'] as const
type Effect = (typeof EFFECTS)[number]

async function openPicker(page: Page) {
  await page.click('.feature-row button:has-text("FX")')
  await page.locator('.fx-picker').waitFor()
  return () => page.keyboard.press('Escape')
}

/** Plays, opens panels and switches them on. */
const open =
  (...effects: Effect[]): Scene['arrange'] =>
  async (page) => {
    await play(page, '主持人上场', 0.42)
    for (const effect of effects) {
      await openPicker(page)
      const card = page.locator('.effect-card').nth(EFFECTS.indexOf(effect))
      const power = card.locator('.effect-power')
      if ((await power.getAttribute('aria-pressed')) === 'false') await power.click()
      await card.locator('button').first().click()
    }
    await page.waitForTimeout(400)
    return async () => {
      for (const panel of await page
        .locator('.pro-floating-window')
        .all()
        .then((all) => all.reverse())) {
        await panel.locator('> header button').last().click()
      }
      await stop(page)()
    }
  }

export const EFFECTS_SCENES: readonly Scene[] = [
  {
    name: 'fx-picker',
    arrange: openPicker,
  },
  {
    name: 'fx-picker-small-scale-150',
    width: 1040,
    height: 700,
    scale: 150,
    arrange: openPicker,
  },
  ...EFFECTS.map((effect) => ({ name: `fx-${effect}`, arrange: open(effect) })),
  {
    name: 'fx-eq-shaped',
    async arrange(page) {
      const close = await open('eq')!(page)
      const panel = page.locator('.effect-panel')
      await panel.locator('select').first().selectOption('highpass')
      for (const [band, gain] of [
        [1, '-5'],
        [2, '4'],
        [3, '9'],
      ] as const) {
        await panel.locator('.eq-band').nth(band).locator('.knob input').fill(gain)
        await page.keyboard.press('Enter')
      }
      return async () => {
        await panel.locator('> header button').first().click()
        await close?.()
      }
    },
  },
  { name: 'fx-all', arrange: open(...EFFECTS) },
  { name: 'fx-scale-150', scale: 150, arrange: open('eq') },
  { name: 'fx-small', width: 1040, height: 700, arrange: open('eq') },
  { name: 'fx-small-scale-150', width: 1040, height: 700, scale: 150, arrange: open('compressor') },
]
