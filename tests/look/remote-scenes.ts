import type { Scene } from './scenes'

/** The tab of the remote, which is switched on for the picture and off again. */
const remoteTab =
  ({ on = true, internet = false } = {}): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await page.locator('.settings-nav > div > .place').nth(1).click()
    await page.waitForSelector('.remote-settings')
    const running = page.locator('.remote-settings header .dot:not(.hollow)')
    const turnOff = async () => {
      await page.locator('.remote-entry .button').last().click()
      await running.waitFor({ state: 'detached' })
    }
    // Phones that had their pictures taken have left it on.
    if ((await running.count()) > 0) await turnOff()
    if (internet) await page.locator('.way-choice .button').last().click()
    if (on) {
      await page.locator('.remote-entry .primary').click()
      await running.waitFor()
    }
    return async () => {
      if (on) await turnOff()
      await page.click('.settings > header button')
    }
  }

export const REMOTE_SCENES: readonly Scene[] = [
  { name: 'remote', arrange: remoteTab() },
  { name: 'remote-off', arrange: remoteTab({ on: false }) },
  { name: 'remote-internet', arrange: remoteTab({ internet: true }) },
  { name: 'remote-small-200', width: 1040, height: 700, scale: 200, arrange: remoteTab() },
]
