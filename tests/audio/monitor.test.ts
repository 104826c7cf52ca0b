import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { OUTPUT_LABELS } from '../harness/sound'

const cards = [
  { name: 'hall', hertz: 300, seconds: 60, solo: false },
  { name: 'ears', hertz: 800, seconds: 60, monitorOutput: true },
]

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, cards)
  await app.open()
  await app.sees('ears')
})
afterAll(() => app?.end())

test('after a restart, a card for the ears is heard there and nowhere else', async () => {
  const chosen = await app.page.evaluate(async (label) => {
    const devices = await navigator.mediaDevices.enumerateDevices()
    const device = devices.find((one) => one.kind === 'audiooutput' && one.label === label)
    if (!device) return devices.map((one) => `${one.kind} ${one.label}`).join(', ')
    const { ok } = await window.ombrixProSettings!.set('monitor', {
      enabled: true,
      deviceId: device.deviceId,
    })
    return ok
  }, OUTPUT_LABELS.monitor)
  expect(chosen).toBe(true)
  await app.quit()
  // Switched off until then, the monitor has let go of its card.
  await prepareShow(app.folder, cards)
  await app.open()
  await app.sees('ears')
  await app.fire('hall')
  await app.fire('ears')
  await Promise.all([app.hears(300), app.hears(800, 'monitor')])
  const [main, monitor] = await Promise.all([app.heard('main', 1), app.heard('monitor', 1)])
  expect(main.pitch()).toBeCloseTo(300, -1)
  expect(monitor.pitch()).toBeCloseTo(800, -1)
})

test('a card for the ears that is paused says so on the board, and the bar tells what the hall hears', async () => {
  await app.press('Space')
  await app.page.locator('.track-card.paused[data-track-id="ears"]').waitFor()
  await app.page.locator('.hall-line', { hasText: 'hall' }).waitFor()
  await app.press('Space')
  await app.hears(800, 'monitor')
})

test('a monitor that is pulled leaves the hall alone, and the operator knows', async () => {
  await app.unplug('monitor')
  await app.page.getByRole('alert').filter({ hasText: '监听' }).waitFor()
  await sleep(500)
  expect((await app.heard('main', 1)).pitch()).toBeCloseTo(300, 0)
})
