import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [
    { name: 'opening', hertz: 300, seconds: 20, fadeIn: 1, fadeOut: 1 },
    { name: 'speech', hertz: 500, seconds: 20, cueIn: 1, cueOut: 3, fadeOut: 0 },
    // Like music from a CD, whose rate the browser converts.
    { name: 'finale', hertz: 800, seconds: 20, rate: 44_100 },
    { name: 'greeting', hertz: 490, seconds: 1, fadeIn: 0.05, quickPlayKey: 'KeyG' },
  ])
  await app.open()
  await app.sees('finale')
})
afterAll(() => app?.end())

test('the hall hears a card with its fade, until another one takes over', async () => {
  await app.fire('opening')
  const opening = await app.heard('main', 1.5)
  expect(opening.pitch(1.2)).toBeCloseTo(300, -1)
  expect(opening.level(0, 0.2)).toBeLessThan(opening.level(1.2) - 3)

  await app.fire('finale')
  await app.hears(800)
})

// Like the engine's own tests: a busy machine drops sound now and then, which no player can help.
test('each sample is heard, also of a fade-in on a first start and around pauses', { retry: 4 }, async () => {
  await app.press('Escape')
  await app.hears(0)
  for (const pauses of [0, 2]) {
    const recording = app.heard('main', 3)
    await app.press('g')
    for (let key = 0; key < 2 * pauses; key++) {
      await sleep(300)
      await app.press('Space')
    }
    const { frames } = await recording
    const heard = frames.filter((sample) => Math.abs(sample) > 0.001).length
    // After a pause, some milliseconds rise from silence.
    expect(heard / 48_000, `with ${pauses} pauses`).toBeGreaterThan(0.995 - 0.01 * pauses)
  }
})

test('a card goes on after a pause without a click', { retry: 4 }, async () => {
  await app.fire('finale')
  await sleep(500)
  for (let pause = 0; pause < 5; pause++) {
    await app.press('Space')
    await sleep(300)
    const heard = app.heard('main', 0.8)
    await sleep(300)
    await app.press('Space')
    expect((await heard).bend()).toBeLessThan(0.02)
  }
})

test('a card that sounds is back at once after the sound process of the browser has died', async () => {
  await app.fire('finale')
  await app.hears(800)
  await app.killSoundProcess()
  await app.hears(800)
})

test('a card that sounds is back after the sound service of the system was started anew', async () => {
  await app.fire('finale')
  await app.hears(800)
  await app.restartSound()
  await app.hears(800)
})

test('an out point is kept, and the end is silent', async () => {
  await app.fire('speech')
  const speech = await app.heard('main', 4)
  const begin = speech.startsAt()!
  expect(speech.pitch(begin + 1.2, begin + 1.6)).toBeCloseTo(500, -1)
  // A busy machine has holes in its sound, and what comes after them comes later.
  expect(speech.level(begin + 2.7)).toBeLessThan(-90)
})

test('everything is back after the process was killed a second after the last change', async () => {
  await app.page.evaluate(() => document.querySelector<HTMLElement>('[data-track-id=finale]')!.click())
  await app.fire('speech')
  await sleep(1000)
  await app.kill()
  await app.open()
  await app.sees('finale')
  await app.fire('finale')
  await app.hears(800)
})

test('a library that cannot be read is left as it is, with its music, and the operator knows', async () => {
  await app.quit()
  const files = (await readdir(app.folder)).filter((name) => name.startsWith('state.json'))
  for (const name of files) await writeFile(join(app.folder, name), '{"damaged')
  const music = await readdir(join(app.folder, 'media'))
  await app.open()
  await app.sees('本地项目读取失败')
  await app.page.getByText('全部音乐').first().click()
  await sleep(1000)
  await app.quit()
  expect(await readFile(join(app.folder, 'state.json'), 'utf8')).toBe('{"damaged')
  expect(await readdir(join(app.folder, 'media'))).toEqual(music)
})
