import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { mtcQuarterFramesAt } from '../../src/shared/timecode/mtc'
import { openLibrary } from '../harness/large-library'
import { MidiPorts } from '../harness/midi'
import type { PlayerApp } from '../harness/player-app'
import { workOf } from '../harness/work'
import { Cable } from './cable'

const CARDS = 3000
const SECONDS = 8

let folder: string
let cable: Cable
/** The second one has a library that is often changed and takes long to save. */
let app: PlayerApp
let large: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'cable-'))
  cable = new Cable(folder)
  await cable.build()
  app = await openLibrary(1, {}, cable.environment)
  large = await openLibrary(CARDS, {}, cable.environment)
})
afterAll(async () => {
  await Promise.all([app?.end(), large?.end()])
  await rm(folder, { recursive: true, force: true })
})

const work = () => workOf(app.process.child.pid!, SECONDS)
const commits = () => app.page.evaluate(() => window.reactCommits)

async function openTab(direction: number, { page } = app): Promise<void> {
  await page.click('.panel-foot .place')
  await page.click('.settings-nav .place:has-text("LTC / MTC")')
  const master = page.getByRole('switch', { name: '时间码总开关' })
  if ((await master.getAttribute('aria-checked')) !== 'true') await master.click()
  const button = page.locator('.timecode-directions button').nth(direction)
  if ((await button.getAttribute('aria-pressed')) !== 'true') await button.click()
}

/** The button that lets the chosen direction run. */
const run = ({ page } = app) => page.locator('.settings-panel section + section .switch-row .button').click()
const play = async (player = app) => {
  await player.press('Escape')
  await player.page.locator('[data-track-id=card]').dispatchEvent('dblclick')
  await settled(player)
}
/** The start is over: drawn, and its played mark saved. */
const settled = async ({ page } = app) => {
  await page.locator('.stage-state.playing').waitFor()
  await page.waitForTimeout(4000)
}

async function send(player = app): Promise<void> {
  await openTab(1, player)
  await player.page.getByLabel('MTC 输出设备').selectOption({ label: 'Desk' })
  await run(player)
  await player.page.locator('.timecode-panel').waitFor()
  await play(player)
}

test('an output adds little to a card that plays, and draws nothing', async () => {
  await play()
  const alone = await work()
  await app.press('Escape')
  await send()
  const before = await commits()
  const added = (await work()) - alone
  const drawn = (await commits()) - before
  console.log(
    `${(added / alone).toFixed(2)} times what the card itself takes, at most 0.5: sending MIDI timecode (${added.toFixed(0)} to ${alone.toFixed(0)} ms a second); ${drawn} React commits, at most 0`,
  )
  expect(drawn).toBe(0)
  expect(added / alone).toBeLessThanOrEqual(0.5)
  await app.press('Escape')
  await openTab(1)
  await run()
  await app.press('Escape')
})

test('an output goes on while a large library is changed and saved', async () => {
  await send(large)
  await cable.clear()
  const note = large.page.locator('.card-text-heading + * input, .inspector input.field:enabled').first()
  for (const text of ['a', 'ab', 'abc']) {
    await note.fill(text)
    await large.page.waitForTimeout(2500)
  }
  const sent = await cable.sent()
  console.log(`${sent.length} messages while ${CARDS} cards were changed and saved, at least 600`)
  expect(sent.length).toBeGreaterThan(600)
  expect(await large.page.locator('.timecode-panel').count()).toBe(1)
  await large.press('Escape')
})

test('a card that follows timecode takes little more than one that plays by itself', async () => {
  await play()
  const alone = await work()
  await app.press('Escape')
  const ports = await MidiPorts.plugInto(app.page, 'Desk')
  await openTab(0)
  await run()
  await app.page.locator('.timecode-panel').waitFor()
  await app.press('Escape')
  const sets = Array.from({ length: (SECONDS + 10) * 12.5 }, (_, set) => mtcQuarterFramesAt(set * 0.08, 25))
  await ports.play('Desk', sets.flat(), 10)
  await settled()
  const before = await commits()
  const added = (await work()) - alone
  const drawn = (await commits()) - before
  console.log(
    `${(added / alone).toFixed(2)} times what the card itself takes, at most 0.5: following MIDI timecode (${added.toFixed(0)} to ${alone.toFixed(0)} ms a second); ${drawn} React commits, at most 0`,
  )
  expect(drawn).toBe(0)
  expect(added / alone).toBeLessThanOrEqual(0.5)
})
