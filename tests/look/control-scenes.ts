import type { Page } from 'playwright-core'
import { MidiPorts } from '../harness/midi'
import type { Scene } from './scenes'

const NAME = 'Launchpad Pro MK3 · LPProMK3 MIDI · Programmer Mode · USB Port 3 (Stage Left Rack)'

/** The tab with some controls learned; `last` brings the knobs into view. */
const midiTab =
  (last = false): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await page.click('.settings-nav .place:has-text("MIDI")')
    const enable = page.locator('.settings-panel .switch-row .button')
    if ((await enable.getAttribute('aria-pressed')) !== 'true') {
      const ports = await MidiPorts.plugInto(page, NAME)
      await enable.click()
      await page.waitForSelector('.status-line .dot:not(.hollow)')
      await learn(page, ports)
    }
    if (last) await page.locator('.midi-options').last().scrollIntoViewIfNeeded()
    return () => page.click('.settings > header button')
  }

async function learn(page: Page, ports: MidiPorts): Promise<void> {
  const controls = [[0x90, 36, 127], [0x9f, 127, 127], [0xb0, 20, 127], [], [0xe0, 127, 127]]
  const rows = await page.locator('.midi-binding').all()
  for (const [at, bytes] of controls.entries()) {
    const row = rows[at === 4 ? 11 : at]!
    await row.locator('button').first().click()
    if (bytes.length > 0) await ports.send(NAME, bytes)
  }
}

export const CONTROL_SCENES: readonly Scene[] = [
  { name: 'midi', arrange: midiTab() },
  { name: 'midi-knobs', arrange: midiTab(true) },
  { name: 'midi-scale-80', scale: 80, arrange: midiTab() },
  { name: 'midi-small-200', width: 1040, height: 700, scale: 200, arrange: midiTab() },
  { name: 'midi-knobs-small-200', width: 1040, height: 700, scale: 200, arrange: midiTab(true) },
]
