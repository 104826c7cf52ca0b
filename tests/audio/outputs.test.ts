import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findOnPath } from '../../src/desktop/system/find-program.mjs'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'
import { OUTPUT_LABELS } from '../harness/sound'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'song', hertz: 300, seconds: 60 }])
  await app.open()
  await app.sees('song')
})
afterAll(() => app?.end())

test('the programme plays on the output that the operator chooses, and on no other', async () => {
  await app.page.getByRole('button', { name: '音频输出' }).click()
  await app.page.getByRole('option', { name: OUTPUT_LABELS.monitor }).click()
  await app.fire('song')
  await app.hears(300, 'monitor')
  expect((await app.heard('main', 0.5)).level()).toBeLessThan(-90)
})

test('it plays there again after the system’s sound service was started anew between two songs', async () => {
  await app.press('Escape')
  await app.hears(0, 'monitor')
  await app.restartSound()
  // A card that is started before the browser has noticed it would only hold the output.
  await sleep(4000)
  await app.fire('song')
  await app.hears(300, 'monitor')
  await app.press('Escape')
})

test.skipIf(!findOnPath(['xdotool']))(
  'a player that was started as users do, and that nobody looks at, plays there by a real key',
  async () => {
    const file = join(app.folder, 'logs', 'playback.log')
    const log = () => readFile(file, 'utf8').catch(() => '')
    await app.quit()
    const before = await log()
    const player = app.startUnseen()
    try {
      const plays = async () => {
        await app.pressUnseen('Return')
        return Math.round((await app.heard('monitor', 1.5)).pitch(1)) === 300
      }
      await until('the music', plays, 40_000)
      // What works on the audio thread tells when nobody has let it go; a busy computer may only be slow.
      const states = (await log()).slice(before.length).match(/"state":"(ready|fallback)"/g) ?? []
      expect(states.at(-1)).not.toBe('"state":"fallback"')
    } finally {
      await player.stop()
      await app.open()
    }
  },
)
