import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareShow, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  const cards = [
    { name: 'opening', hertz: 300, seconds: 60, fadeIn: 0.3, fadeOut: 0.3 },
    { name: 'entrance', hertz: 500, seconds: 60 },
    { name: 'finale', hertz: 800, seconds: 60, quickPlayKey: 'KeyF' },
    { name: 'first', hertz: 1000, seconds: 30, cueOut: 3, categoryId: 'pause' },
    { name: 'second', hertz: 1200, seconds: 30, categoryId: 'pause' },
  ]
  await prepareShow(app.folder, cards, {
    categories: [
      { id: 'category', name: 'Show', color: '#11a99a' },
      { id: 'pause', name: 'Break', color: '#ef8b48' },
    ],
    sequential: true,
    sequentialCategoryId: 'pause',
  })
  await writePreferences(app.folder, { locale: 'en', doubleClickPlay: true })
  await app.open()
  await app.sees('finale')
})
afterAll(() => app?.end())

const SILENCE = 0

async function after(keys: string[], hertz: number): Promise<void> {
  await app.press(...keys)
  await app.hears(hertz)
}

test('a locked show is run by keys alone, and none of them edits it', async () => {
  await app.click('Show Lock')
  await app.sees('Editing and importing are locked')
  await after(['ArrowRight', 'Enter'], 300)
  await after(['Space'], SILENCE)
  await after(['Space'], 300)
  await after(['PageDown'], 500)
  await after(['PageUp'], 300)
  await after(['f'], 800)
  await after(['Control+c', 'Control+v', 'Control+d', 'Delete', 'Escape'], SILENCE)
  expect(await app.page.locator('[data-track-id]').count()).toBe(5)
})

test('a sequence goes on in time while the operator looks at other cards and the window is minimised', async () => {
  await app.click('Break')
  const recording = app.heard('main', 8)
  await app.fire('first')
  await app.click('Show')
  await app.minimise()
  const heard = await recording
  const begin = heard.startsAt()!
  expect(heard.pitch(begin + 2, begin + 2.9)).toBeCloseTo(1000, -1)
  expect(heard.pitch(begin + 3.7, begin + 4.5)).toBeCloseTo(1200, -1)
})
