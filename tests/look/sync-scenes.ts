import type { Page } from 'playwright-core'
import { until } from '../harness/processes'
import type { Scene } from './scenes'

/** Only one player of a computer can host at a time: the others wait for their turn. */
async function lead(page: Page): Promise<void> {
  const code = page.locator('.sync-own-code')
  await until('the port of a host', async () => {
    const begin = page.locator('.sync-columns > div > .primary:enabled')
    if (await begin.isVisible()) await begin.click()
    return code.isVisible()
  })
}

/** The tab of computer sync: before a session, or as a host. */
const syncTab =
  ({ leads = false, follows = false } = {}): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await page.locator('.settings-nav > div > .place').nth(3).click()
    await page.waitForSelector('.sync-settings')
    if (follows) await page.locator('.sync-roles > .button').last().click()
    if (leads) await lead(page)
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
