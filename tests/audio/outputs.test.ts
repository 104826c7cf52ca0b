import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PersistedStateDocument } from '../../src/shared/show/records'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { OUTPUT_LABELS } from '../harness/sound'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'song', hertz: 300, seconds: 60 }])
  await app.open()
  await app.sees('song')
})
afterAll(() => app?.end())

test('after a restart, the programme plays on the output that was chosen before', async () => {
  const deviceId = await app.page.evaluate(async (label) => {
    const devices = await navigator.mediaDevices.enumerateDevices()
    return devices.find((one) => one.kind === 'audiooutput' && one.label === label)?.deviceId
  }, OUTPUT_LABELS.monitor)
  await app.quit()
  const file = join(app.folder, 'state.json')
  const document: PersistedStateDocument = JSON.parse(await readFile(file, 'utf8'))
  const data = { ...document.data, outputDeviceId: deviceId! }
  await writeFile(file, JSON.stringify({ ...document, data }))

  await app.open()
  await app.sees('song')
  await app.fire('song')
  await app.hears(300, 'monitor')
  const [hall, chosen] = await Promise.all([app.heard('main', 0.5), app.heard('monitor', 0.5)])
  expect(hall.level()).toBeLessThan(-90)
  expect(chosen.pitch()).toBeCloseTo(300, -1)
})

test('it plays there again after the system’s sound service was started anew between two songs', async () => {
  await app.press('Escape')
  await app.hears(0, 'monitor')
  await app.restartSound()
  // A card that is started before the browser has noticed it would only hold the output.
  await sleep(4000)
  await app.fire('song')
  await app.hears(300, 'monitor')
})

test('what works on the audio thread runs though nobody but the player holds its browser', async () => {
  const file = join(app.folder, 'logs', 'playback.log')
  const log = () => readFile(file, 'utf8').catch(() => '')
  await app.quit()
  const before = await log()
  const player = app.launch()
  // After a second and a half the page says that it waits no longer.
  await sleep(6000)
  await player.stop()
  const states = (await log()).slice(before.length).match(/"state":"(ready|fallback)"/g) ?? []
  expect(states.at(-1)).not.toBe('"state":"fallback"')
})
