import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { MAX_SCHEDULE_RULES } from '../../src/shared/schedule/records'
import { testRule } from '../../src/shared/testing/schedule'
import { compare } from '../harness/bench'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

const KEYS = 30

let many: PlayerApp
let one: PlayerApp
beforeAll(async () => {
  ;[many, one] = await Promise.all([openPlans(MAX_SCHEDULE_RULES), openPlans(1)])
})
afterAll(() => Promise.all([many?.end(), one?.end()]))

/** Each plan rests for years, so that its next start is far away. */
async function openPlans(count: number): Promise<PlayerApp> {
  const app = await PlayerApp.prepare()
  await prepareShow(app.folder, [{ name: 'song', hertz: 300, seconds: 60 }])
  const excludeDates = [{ start: '2020-01-01', end: '2049-12-31' }]
  const rules = Array.from({ length: count }, (_, at) => {
    const time = new Date(0, 0, 1, 0, at * 10).toTimeString().slice(0, 8)
    return testRule({ id: `plan-${at}`, title: `Plan ${at}`, time, repeat: 'workday', excludeDates })
  })
  await writeFile(join(app.folder, 'pro-settings-schedule.json'), JSON.stringify({ enabled: true, rules }))
  await app.open()
  const { page } = app
  await page.waitForSelector('[data-startup-splash]', { state: 'detached' })
  await page.click('.panel-foot .place')
  await page.locator('.settings-nav > div > .place').last().click()
  await page.waitForFunction((count) => document.querySelectorAll('.plan').length === count, count)
  return app
}

/** How long the page works for some letters in the name of the first plan, in milliseconds. */
async function typeName({ page }: PlayerApp): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const title = page.locator('.plan-title').first()
  await title.fill('')
  const before = await worked()
  await title.pressSequentially('x'.repeat(KEYS))
  const after = await worked()
  await session.detach()
  return after - before
}

compare({
  name: `${KEYS} letters typed into one of ${MAX_SCHEDULE_RULES} plans, beside a single plan`,
  atMost: 2,
  ours: () => typeName(many),
  yardstick: () => typeName(one),
})
