import type { Page } from 'playwright-core'
import type { Scene } from './scenes'

const NAME = '清晨广播：全校集合与升旗仪式前的进场音乐，逢节假日与寒暑假暂停，补课日照常播放'

/** The tab with two plans that meet; `last` brings the second one into view, with its dates unfolded. */
const scheduleTab =
  (last = false): Scene['arrange'] =>
  async (page) => {
    await page.click('.panel-foot .place')
    await page.locator('.settings-nav .place').last().scrollIntoViewIfNeeded()
    await page.locator('.settings-nav > div > .place').last().click()
    await page.waitForSelector('.schedule-settings .status-line')
    await addPlan(page, 'daily')
    await addPlan(page, 'weekly')
    await page.locator('.plan-title').first().fill(NAME)
    await page.locator('.schedule-settings header .choice').first().click()
    if (last) {
      const plan = page.locator('.plan').last()
      // Out of view, a plan has nothing but its name.
      await plan.scrollIntoViewIfNeeded()
      await plan.locator('.plan-exceptions summary').click()
      await plan.locator('.plan-ranges .button').last().click()
      await plan.evaluate((element) => element.scrollIntoView({ block: 'end' }))
    } else {
      await page.locator('.settings-panel').evaluate((panel) => panel.scrollTo(0, 0))
    }
    return async () => {
      await page.locator('.schedule-settings header .choice').first().click()
      for (const _ of [1, 2]) await page.locator('.plan > header .button').first().click()
      await page.click('.settings > header button')
    }
  }

async function addPlan(page: Page, repeat: string): Promise<void> {
  await page.locator('.schedule-add').last().click()
  const plan = page.locator('.plan').last()
  await plan.locator('select').first().selectOption(repeat)
  // A loop meets whatever comes behind it.
  await plan.locator('.plan-fields').last().locator('select').last().selectOption('loop')
  await plan.locator('header .choice').click()
}

const SMALL_200 = { width: 1040, height: 700, scale: 200 }

export const SCHEDULE_SCENES: readonly Scene[] = [
  { name: 'schedule', arrange: scheduleTab() },
  { name: 'schedule-plan', arrange: scheduleTab(true) },
  { name: 'schedule-scale-80', scale: 80, arrange: scheduleTab() },
  { name: 'schedule-small-200', ...SMALL_200, arrange: scheduleTab() },
  { name: 'schedule-plan-small-200', ...SMALL_200, arrange: scheduleTab(true) },
]
