import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PlayerApp } from '../harness/player-app'
import { RATE } from '../harness/sound'
import { resizeWindow } from '../harness/window-size'
import { closeTab, openDesk, openTab, sendLtc } from './desk'
import { lag, type Reading, readLtc } from './signal'

const FRAME_MS = 40

let app: PlayerApp
beforeAll(async () => {
  app = await openDesk([
    { name: 'song', cueIn: 10 },
    { name: 'own', timecode: { mode: 'custom', start: '02:00:00:00' } },
    { name: 'loop', cueIn: 20, cueOut: 22, loop: true },
    { name: 'silent', volumeRatio: 0 },
    { name: 'without', timecode: { mode: 'off' } },
  ])
  await sendLtc(app)
  await app.sees('Disable output')
  await closeTab(app)
})
afterAll(() => app?.end())

/** Records the hall and the line while something happens. */
async function record(seconds: number, happen: () => Promise<unknown>) {
  const recording = app.sound.recordBoth(seconds)
  await happen()
  const { main, monitor } = await recording
  return { song: readLtc(main), line: readLtc(monitor) }
}

/** A double click on the waveform. */
async function seek(part: number): Promise<void> {
  const { x, y, width, height } = (await app.page.locator('.stage-wave-shell').boundingBox())!
  await app.page.mouse.dblclick(x + width * part, y + height * 0.3)
}

/** The line's timecode as a place in the song. */
const places = (line: readonly Reading[], start: number, cueIn = 0): Reading[] =>
  line.map(({ at, position }) => ({ at, position: position - start + cueIn }))

/** Nearly all frames are right: around a jump, either side may be the first. */
function expectTogether(song: readonly Reading[], line: readonly Reading[], least: number): void {
  const late = lag(line, song)
  expect(late.length).toBeGreaterThan(least)
  const right = late.filter((ms) => Math.abs(ms) <= FRAME_MS)
  expect(right.length / late.length, `late by ${[...new Set(late)].join(', ')} ms`).toBeGreaterThan(0.9)
}

test('the line names the place in the song that the hall hears, after a seek and a pause too', async () => {
  const { song, line } = await record(6, async () => {
    await app.fire('song')
    await app.page.waitForTimeout(2000)
    await seek(0.5)
    await app.page.waitForTimeout(1500)
    await app.press('Space')
  })
  expectTogether(song, places(line, 3600, 10), 60)
  expect(Math.max(...song.map(({ position }) => position))).toBeGreaterThan(20)
  // Silent with the music.
  expect(line.at(-1)!.at - song.at(-1)!.at).toBeLessThan(0.1)
})

test('each card has its own start, a loop turns back, and a card that takes no part leaves the line silent', async () => {
  const own = await record(3, () => app.fire('own'))
  expectTogether(own.song, places(own.line, 7200), 40)
  const loop = await record(6, () => app.fire('loop'))
  expectTogether(loop.song, places(loop.line, 3600, 20), 80)
  const turns = loop.line.filter(({ position }) => position < 7000)
  expect(Math.max(...turns.map(({ position }) => position))).toBeLessThan(3602.1)
  await app.fire('without')
  await app.page.waitForTimeout(300)
  const without = await record(1, async () => {})
  expect([without.song.length > 15, without.line.length]).toEqual([true, 0])
})

test('the panel leaves the transport and the function menu free, however low the window is', async () => {
  const { page } = app
  const room = () =>
    page.evaluate(() => {
      const edges = (part: string) => document.querySelector(part)!.getBoundingClientRect()
      const panel = edges('.timecode-panel')
      return Math.min(panel.top - edges('.transport').bottom, edges('.sidebar-foot').top - panel.bottom)
    })
  const leavesRoom = () => expect.poll(room).toBeGreaterThan(0)
  await leavesRoom()
  await resizeWindow(page, 1040, 700)
  await leavesRoom()
  for (const name of ['200%', '100%']) {
    await app.click('Interface scale')
    await page.getByRole('option', { name }).click()
    await leavesRoom()
  }
})

test('a line that is pulled out is silenced before the hall knows what it hears', async () => {
  await app.fire('silent')
  await app.page.waitForTimeout(1000)
  const recording = app.sound.recordBoth(3)
  await app.page.waitForTimeout(500)
  await app.sound.unplug('monitor')
  const { main } = await recording
  // The system moves the signal into its own output, which here is the hall.
  const heard = main.filter((sample) => Math.abs(sample) > 0.001).length / RATE
  expect(heard).toBeLessThan(0.4)
  await openTab(app)
  await expect.poll(() => app.page.getByRole('alert').first().innerText()).toMatch(/disconnected|interrupted/)
  await app.sees('Enable output')
})
