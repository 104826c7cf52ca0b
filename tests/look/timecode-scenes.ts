/*
 * Arranges the settings tab for timecode, and cards that follow timecode or have their own.
 * `openTab` is the common start: it clicks only what isn't yet in the wanted state, so it works
 * whatever an earlier scene has left switched on. `form` and `chase` each build an `arrange` from
 * their arguments, and what that returns puts the settings back after the picture.
 */
import type { Page } from 'playwright-core'
import { mtcQuarterFramesAt } from '../../src/shared/timecode/mtc'
import { MidiPorts } from '../harness/midi'
import type { Scene } from './scenes'
import { select } from './transport-scenes'

const DESK = 'grandMA3 light CRV · MIDI In'

/** The tab with timecode switched on, in one of its directions. */
async function openTab(page: Page, direction: 'receive' | 'send'): Promise<void> {
  await page.click('.panel-foot .place')
  await page.click('.settings-nav .place:has-text("LTC / MTC")')
  const master = page.locator('.settings-panel [role="switch"]').first()
  if ((await master.getAttribute('aria-checked')) !== 'true') await master.click()
  const button = page.locator('.timecode-directions button').nth(direction === 'receive' ? 0 : 1)
  if ((await button.getAttribute('aria-pressed')) !== 'true') await button.click()
}

const format = (page: Page, value: string) =>
  page.locator('.timecode-fields select').first().selectOption(value)

const form =
  (direction: 'receive' | 'send', source: 'mtc' | 'ltc'): Scene['arrange'] =>
  async (page) => {
    await openTab(page, direction)
    await format(page, source)
    return async () => {
      // `chase` sends MTC without choosing a format itself, so the list must be back on it before
      // another scene runs.
      await format(page, 'mtc')
      await page.keyboard.press('Escape')
    }
  }

/** A card follows timecode, and the panel tells it. */
const chase =
  (arrange: (page: Page) => Promise<unknown>): Scene['arrange'] =>
  async (page) => {
    // The card is chosen before the settings open over the list.
    await select(page, '灯光转场')
    const ports = await MidiPorts.plugInto(page, DESK)
    await openTab(page, 'receive')
    const button = page.locator('.settings-panel section + section .switch-row .button')
    await button.click()
    await page.waitForSelector('.timecode-panel')
    // Eight quarter frames carry one full time and last two frames, which is 0.08 s at 25 frames a
    // second. The four sets therefore follow each other without a gap, from 7, 7.08, 7.16 and
    // 7.24.
    for (let set = 0; set < 4; set++) {
      await ports.send(DESK, ...mtcQuarterFramesAt(7 + set * 0.08, 25))
    }
    await arrange(page)
    return async () => {
      // One of the scenes has closed the tab with Escape for its picture, the other still has it
      // open. Opening it a second time is needed only for the first.
      if (!(await button.isVisible())) await openTab(page, 'receive')
      await button.click()
      await page.keyboard.press('Escape')
    }
  }

const editCard: Scene['arrange'] = async (page) => {
  // Opened just to have timecode switched on, and closed again before the card is chosen.
  await openTab(page, 'receive')
  await page.keyboard.press('Escape')
  await select(page, '灯光转场')
  await page.locator('.track-timecode select').selectOption('custom')
  // Frame 31 doesn't exist at 30 frames a second or fewer, where the count ends at 29.
  await page.locator('.track-timecode input').fill('01:00:00:31')
  await page.locator('.help-bubble button').click()
  return () => page.locator('.track-timecode select').selectOption('inherit')
}

export const TIMECODE_SCENES: readonly Scene[] = [
  { name: 'timecode-ltc-in', arrange: form('receive', 'ltc') },
  { name: 'timecode-ltc-out', arrange: form('send', 'ltc') },
  { name: 'timecode-out-small-200', width: 1040, height: 700, scale: 200, arrange: form('send', 'mtc') },
  { name: 'timecode-chase', arrange: chase(async () => {}) },
  { name: 'timecode-panel', arrange: chase((page) => page.keyboard.press('Escape')) },
  { name: 'timecode-card', arrange: editCard },
]
