/*
 * Measures how long the page works on 40 keystrokes in the middle of a long note with a colour for
 * each line, beside the same keystrokes in a plain textarea laid over the same page. Both fields
 * hold the same text and share one app and one DevTools session, so the difference lies in the
 * note editor. Each measurement deletes what it typed, so the next one meets the same text.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { CDPSession } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import type { TextTrack } from '../../src/shared/show/records'
import { note } from '../../src/shared/testing/cards'
import { compare } from '../harness/bench'
import { writeLibrary, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

const LINES = 500
const KEYS = 40

/** Almost as long as a card can be, with a colour for each line; no line break is left over for the last run. */
const runs = Array.from({ length: LINES }, (_, at) => ({
  text: `${'灯光 cue '.repeat(6).slice(0, 38)}${at < LINES - 1 ? '\n' : ''}`,
  color: at % 2 ? '#a34348' : '#355d9b',
}))
const text = runs.map((run) => run.text).join('')
const card = note('note', { noteText: text, noteRuns: runs, categoryId: 'category' }) as TextTrack

let app: PlayerApp
let session: CDPSession
beforeAll(async () => {
  app = await PlayerApp.prepare()
  const categories = [{ id: 'category', name: '开场', color: '#11a99a' }]
  await writeLibrary(app.folder, [{ id: 'show', name: '演出', categories, tracks: [card] }], {
    selectedId: 'note',
  })
  await writePreferences(app.folder, {})
  await app.open()
  await app.page.locator('[data-startup-splash]').waitFor({ state: 'detached' })
  session = await app.page.context().newCDPSession(app.page)
  await session.send('Performance.enable')
  await app.page.evaluate((text) => {
    const bare = document.createElement('textarea')
    bare.id = 'bare'
    bare.value = text
    bare.style.cssText =
      'position: fixed; inset: 100px auto auto 100px; width: 330px; height: 400px; z-index: 99; font-size: 22px'
    document.body.append(bare)
  }, text)
})
afterAll(() => app?.end())

compare({
  name: `a keystroke in a text of ${text.length} characters and ${LINES} colours, beside a bare text area`,
  atMost: 5,
  ours: () => typeInto('[data-note-editor]'),
  yardstick: () => typeInto('#bare'),
})

/** Answers how long the page worked for some letters in the middle of the text, in milliseconds. */
async function typeInto(selector: string): Promise<number> {
  const { page } = app
  await page.evaluate((selector) => {
    const field = document.querySelector<HTMLTextAreaElement>(selector)!
    field.focus()
    // The text has 500 × 38 + 499 = 19499 characters. Half of that is 9749.5, which the browser
    // cuts to 9749, so the caret stands at the end of a line half-way down.
    field.setSelectionRange(field.value.length / 2, field.value.length / 2)
  }, selector)
  // Work set off by the focus and the new caret has to be over before the first reading, or it
  // would count as typing.
  await sleep(600)
  const before = await worked()
  for (let key = 0; key < KEYS; key += 1) await page.keyboard.press('x')
  // Gives work that the last key put off the time to run before the second reading.
  await sleep(50)
  const took = (await worked()) - before
  for (let key = 0; key < KEYS; key += 1) await page.keyboard.press('Backspace')
  return took
}

async function worked(): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  // TaskDuration is a running total in seconds, so only the difference of two readings means
  // anything: 1.25 and 1.5 give 250 ms.
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
}
