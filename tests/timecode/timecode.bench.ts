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
let app: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'cable-'))
  cable = new Cable(folder)
  await cable.build()
  app = await openLibrary(CARDS, { loop: false }, cable.environment)
})
afterAll(async () => {
  await app?.end()
  await rm(folder, { recursive: true, force: true })
})

const work = () => workOf(app.process.child.pid!, SECONDS)
const commits = () => app.page.evaluate(() => window.reactCommits)

async function openTab(direction: number): Promise<void> {
  const { page } = app
  await page.click('.panel-foot .place')
  await page.click('.settings-nav .place:has-text("LTC / MTC")')
  const master = page.getByRole('switch', { name: '时间码总开关' })
  if ((await master.getAttribute('aria-checked')) !== 'true') await master.click()
  await page.locator('.timecode-directions button').nth(direction).click()
}

/** The button that lets the chosen direction run. */
const run = () => app.page.locator('.settings-panel section + section .switch-row .button').click()
const play = async () => {
  await app.press('Escape')
  await app.page.locator('[data-track-id=card]').dispatchEvent('dblclick')
  await app.page.locator('.stage-state.playing').waitFor()
}

test('an output adds little to a card that plays, draws nothing, and outlives changes of the library', async () => {
  await play()
  const alone = await work()
  await app.press('Escape')
  await openTab(1)
  await app.page.getByLabel('MTC 输出设备').selectOption({ label: 'Desk' })
  await run()
  await app.page.locator('.timecode-panel').waitFor()
  await app.press('Escape')
  await play()
  const before = await commits()
  const added = (await work()) - alone
  const drawn = (await commits()) - before
  console.log(
    `${(added / alone).toFixed(2)} times what the card itself takes, at most 0.5: sending MIDI timecode (${added.toFixed(0)} to ${alone.toFixed(0)} ms a second); ${drawn} React commits, at most 0`,
  )
  expect(drawn).toBe(0)
  expect(added / alone).toBeLessThanOrEqual(0.5)

  await cable.clear()
  const note = app.page.locator('.inspector input.field').first()
  for (const text of ['a', 'ab', 'abc']) {
    await note.fill(text)
    await app.page.waitForTimeout(2500)
  }
  const sent = await cable.sent()
  console.log(`${sent.length} messages while ${CARDS} cards were changed and saved, at least 600`)
  expect(sent.length).toBeGreaterThan(600)
  expect(await app.page.locator('.timecode-panel').count()).toBe(1)
  await openTab(1)
  await run()
  await app.press('Escape')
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
  const sets = Array.from({ length: (SECONDS + 6) * 12.5 }, (_, set) => mtcQuarterFramesAt(set * 0.08, 25))
  await ports.play('Desk', sets.flat(), 10)
  await app.page.locator('.stage-state.playing').waitFor()
  await app.page.waitForTimeout(1000)
  const before = await commits()
  const added = (await work()) - alone
  const drawn = (await commits()) - before
  console.log(
    `${(added / alone).toFixed(2)} times what the card itself takes, at most 0.5: following MIDI timecode (${added.toFixed(0)} to ${alone.toFixed(0)} ms a second); ${drawn} React commits, at most 0`,
  )
  expect(drawn).toBe(0)
  expect(added / alone).toBeLessThanOrEqual(0.5)
})
