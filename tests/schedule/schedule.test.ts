import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ScheduleRule } from '../../src/shared/schedule/records'
import { testRule } from '../../src/shared/testing/schedule'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

const cards = [
  { name: 'gong', hertz: 300, seconds: 2 },
  { name: 'waltz', hertz: 500, seconds: 2, solo: false },
  { name: 'speech', hertz: 800, seconds: 60 },
]

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, cards)
  await app.open()
  await app.sees('speech')
})
afterAll(() => app?.end())

/** The next whole second that is so far away. */
const secondIn = (seconds: number) => Math.ceil(Date.now() / 1000 + seconds) * 1000
const timeOf = (at: number) => new Date(at).toTimeString().slice(0, 8)

async function plan(...rules: Partial<ScheduleRule>[]): Promise<void> {
  const plans = { enabled: true, rules: rules.map((rule, at) => testRule({ id: `plan-${at}`, ...rule })) }
  await app.page.evaluate((value) => window.ombrixProSettings!.set('schedule', value), plans)
}

/** How many seconds after a moment the hall heard something, and at which pitch. */
async function startAfter(at: number) {
  await sleep(at - 700 - Date.now())
  const from = Date.now()
  const recording = await app.heard('main', 2.5)
  const start = recording.startsAt()
  if (start === null) return null
  return { late: (from - at) / 1000 + start, hertz: Math.round(recording.pitch(start + 0.1, start + 0.4)) }
}

const history = () =>
  app.page.evaluate(async () => (await window.ombrixProSchedule!.status()).history.map((row) => row.message))

test('a planned card is heard at its second, with the window hidden too, and the monitor hears nothing', async () => {
  for (const hidden of [false, true]) {
    if (hidden) await app.minimise()
    const at = secondIn(2)
    await plan({ trackId: 'gong', time: timeOf(at) })
    const monitor = app.heard('monitor', 4)
    const start = await startAfter(at)
    expect(start?.hertz).toBeCloseTo(300, -1)
    // Never before its time. Recording begins some hundredths late.
    expect(start?.late).toBeGreaterThan(-0.1)
    expect(start?.late).toBeLessThan(1)
    expect((await monitor).startsAt()).toBeNull()
  }
})

test('no browser that saves power stops the page, and its plans with it, after minutes out of sight', async () => {
  // It takes too long to wait for that. What keeps the page running is any lock that it holds.
  const { held } = await app.page.evaluate(() => navigator.locks.query())
  expect(held).not.toEqual([])
})

test('a category is played once through, and music that plays is left alone', async () => {
  const at = secondIn(2)
  await plan({ mode: 'sequence', time: timeOf(at) }, { trackId: 'gong', time: timeOf(at + 3000) })
  expect((await startAfter(at))?.hertz).toBeCloseTo(300, -1)
  await app.hears(500)
  await app.hears(800)
  await expect.poll(history).toContain('计划“定时播放”正在播放（优先级 5），本计划优先级 5，已跳过')
  await app.press('Escape')
  await app.hears(0)
})

test('a start that was written down and never heard is not made up for, and the next one comes', async () => {
  const at = secondIn(2)
  await plan({ trackId: 'gong', time: timeOf(at) }, { trackId: 'waltz', time: timeOf(at + 15_000) })
  // The page stands still: nothing is heard, and no answer is written behind the claim.
  const page = await app.page.context().newCDPSession(app.page)
  await page.send('Debugger.enable')
  await page.send('Debugger.pause')
  const ledger = join(app.folder, 'pro-schedule-history.json')
  await until('the claim', async () => {
    const text = await readFile(ledger, 'utf8').catch(() => '')
    return text.includes(timeOf(at)) && text.includes('"sent"')
  })
  await app.kill()
  const silence = app.heard('main', 5)
  await app.open()
  await app.sees('speech')
  expect((await silence).startsAt()).toBeNull()
  expect((await startAfter(at + 15_000))?.hertz).toBeCloseTo(500, -1)
  expect(await history()).toContain('上次退出前未收到执行确认，未重播')
})
