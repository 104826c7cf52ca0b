import type { Scene } from './scenes'

/** The tab of computer sync: before a session, or as a host. */
const syncTab =
  ({ leads = false, follows = false } = {}): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await page.locator('.settings-nav > div > .place').nth(3).click()
    await page.waitForSelector('.sync-settings')
    const primary = page.locator('.sync-columns > div > .primary')
    if (follows) await page.locator('.sync-roles > .button').last().click()
    if (leads) {
      await primary.click()
      await page.waitForSelector('.sync-own-code')
    }
    return async () => {
      if (leads) await page.locator('.sync-columns > :first-child > .button').last().click()
      await page.click('.settings > header button')
    }
  }

export const SYNC_SCENES: readonly Scene[] = [
  { name: 'sync', arrange: syncTab() },
  { name: 'sync-follower', arrange: syncTab({ follows: true }) },
  { name: 'sync-host', arrange: syncTab({ leads: true }) },
  { name: 'sync-small-200', width: 1040, height: 700, scale: 200, arrange: syncTab() },
]
