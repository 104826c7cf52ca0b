import { chmod, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PlayerApp } from '../harness/player-app'
import { Cable, heardFrames } from './cable'
import { closeTab, openDesk, openTab } from './desk'

let folder: string
let cable: Cable
let app: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'cable-'))
  cable = new Cable(folder)
  await cable.build()
  // Tells the player that its computer goes to sleep as soon as the file is there.
  const announcer = `#!/bin/sh\nuntil [ -e "${folder}/sleeps" ]; do sleep 0.1; done\necho "PrepareForSleep (true,)"\nexec sleep 60\n`
  await writeFile(join(folder, 'gdbus'), announcer)
  await chmod(join(folder, 'gdbus'), 0o755)
  app = await openDesk([{ name: 'song', cueIn: 10 }], {
    sound: { oneClock: true },
    environment: { ...cable.environment, PATH: `${folder}${delimiter}${process.env.PATH}` },
  })
  await openTab(app)
  await app.click('Output · Drive external devices')
  await app.page.getByLabel('MTC output device').selectOption({ label: 'Desk' })
})
afterAll(async () => {
  await app?.end()
  await rm(folder, { recursive: true, force: true })
})

async function enable(): Promise<void> {
  await app.click('Enable output')
  await app.sees('Disable output')
}

const problem = () => app.page.getByRole('alert').first().innerText()

test('the cable carries even quarter frames of the place in the song, and nothing old after a seek or a pause', async () => {
  await enable()
  await closeTab(app)
  await app.fire('song')
  await sleep(3000)
  const { x, y, width, height } = (await app.page.locator('.stage-wave-shell').boundingBox())!
  await app.page.mouse.dblclick(x + width / 2, y + height * 0.3)
  await sleep(2000)
  await app.press('Space')
  await sleep(300)
  const sent = await cable.sent()
  const frames = heardFrames(sent)
  const running = frames.filter((frame) => frame.running)
  const [before, after] = [1, 40].map((second) => running.filter(({ position }) => position > 3600 + second))
  expect(before!.length).toBeGreaterThan(20)
  // Each stretch runs with the clock on the wall.
  for (const stretch of [before!.filter((frame) => !after!.includes(frame)), after!]) {
    const offsets = stretch.map(({ at, position }) => (position - at) * 1000).sort((a, b) => a - b)
    expect(offsets.at(-3)! - offsets[2]!).toBeLessThan(40)
  }
  const quarters = sent.filter(({ bytes }) => bytes.length === 2)
  const gaps = quarters.slice(1).map(({ at }, index) => (at - quarters[index]!.at) * 1000)
  expect(gaps.sort((a, b) => a - b)[gaps.length >> 1]).toBeCloseTo(10, 0)

  const seek = sent.findIndex(({ bytes }, at) => bytes.length === 10 && at > 50 && bytes[7]! > 30)
  expect(heardFrames(sent.slice(seek)).every(({ position }) => position > 3630)).toBe(true)
  // The last word is where it waits.
  expect(frames.at(-1)!.running).toBe(false)
  await cable.clear()
  await sleep(300)
  expect(await cable.sent()).toEqual([])
})

test.each<[string, RegExp, () => Promise<unknown>]>([
  ['a pulled port', /disconnected/, () => cable.pull()],
  ['a killed program', /exited|interrupted/, () => signal('SIGKILL')],
  ['a frozen program', /stalled|timed out/, () => signal('SIGSTOP')],
  ['a computer that sleeps', /went to sleep/, () => writeFile(join(folder, 'sleeps'), '')],
])(
  'after %s the output ends in words, the cable is silent, and one click starts it again',
  async (_, words, harm) => {
    await app.press('Space')
    await sleep(500)
    await harm()
    await openTab(app)
    await expect.poll(problem, { timeout: 20_000 }).toMatch(words)
    await app.sees('Enable output')
    await cable.clear()
    await sleep(300)
    expect(await cable.sent()).toEqual([])
    await cable.plug()
    await enable()
    await closeTab(app)
    await expect.poll(async () => (await cable.sent()).length).toBeGreaterThan(20)
    await app.press('Space')
  },
)

test('without its program the output says so, and a page that is loaded anew leaves the cable silent', async () => {
  await app.press('Escape')
  await app.page.reload()
  await app.sees('song')
  await cable.clear()
  await app.fire('song')
  await sleep(1000)
  expect(await cable.sent()).toEqual([])

  await rename(cable.program, `${cable.program}.away`)
  await signal('SIGKILL')
  await openTab(app)
  await app.click('Enable output')
  await expect.poll(problem).toMatch(/exited|interrupted|could not start/)
  await rename(`${cable.program}.away`, cable.program)
  await enable()
})

/** To the program that sends; there is only one. */
async function signal(name: 'SIGKILL' | 'SIGSTOP'): Promise<void> {
  const programs = await app.processes(cable.program)
  expect(programs).toHaveLength(1)
  process.kill(programs[0]!, name)
}
