import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PersistedStateDocument } from '../src/shared/show/records'
import { compare } from './harness/bench'
import { prepareShow } from './harness/library'
import { PlayerApp } from './harness/player-app'

const LARGE = 3000

let small: PlayerApp
let large: PlayerApp
beforeAll(async () => {
  ;[small, large] = await Promise.all([openLibrary(1), openLibrary(LARGE)])
})
afterAll(() => Promise.all([small?.end(), large?.end()]))

compare({
  name: `from the operator's gesture to play(), with ${LARGE} cards beside one`,
  atMost: 1.5,
  rounds: 15,
  ours: () => timeToPlay(large),
  yardstick: () => timeToPlay(small),
})

test('a card that plays on causes no drawing by React', async () => {
  await timeToPlay(small)
  await sleep(1000)
  const before = await small.page.evaluate(() => window.reactCommits)
  await sleep(5000)
  const commits = (await small.page.evaluate(() => window.reactCommits)) - before
  console.log(`${commits} React commits while a card played on for 5 s, at most 0`)
  expect(before).toBeGreaterThan(0)
  expect(commits).toBe(0)
})

declare global {
  interface Window {
    reactCommits: number
    playedAt: number
  }
}

/** A player whose library has that many cards, all with the same music. */
async function openLibrary(count: number): Promise<PlayerApp> {
  const app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'card', hertz: 300, seconds: 60 }])
  const file = join(app.folder, 'state.json')
  const document: PersistedStateDocument = JSON.parse(await readFile(file, 'utf8'))
  const [project] = document.data.projects
  const tracks = Array.from({ length: count }, (_, slot) => ({
    ...project!.tracks[0]!,
    ...(slot > 0 && { id: `card-${slot}`, title: `card ${slot}` }),
    slot,
  }))
  const data = { ...document.data, projects: [{ ...project!, tracks }] }
  await writeFile(file, JSON.stringify({ ...document, data }))
  await app.open()
  // React reports to this hook whatever it draws; it has to stand there before React does.
  await app.page.addInitScript(() => {
    window.reactCommits = 0
    const onCommitFiberRoot = () => {
      window.reactCommits += 1
    }
    Object.assign(window, {
      __REACT_DEVTOOLS_GLOBAL_HOOK__: {
        supportsFiber: true,
        inject: () => 1,
        onCommitFiberRoot,
        onCommitFiberUnmount() {},
        onPostCommitFiberRoot() {},
      },
    })
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      window.playedAt = performance.now()
      return play.call(this)
    }
  })
  await app.page.reload()
  await app.page.locator('[data-track-id=card]').click()
  await sleep(3000)
  return app
}

function timeToPlay(app: PlayerApp): Promise<number> {
  return app.page.evaluate(async () => {
    const card = document.querySelector('[data-track-id=card]')!
    window.playedAt = 0
    const from = performance.now()
    card.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
    while (!window.playedAt) await new Promise((resolve) => setTimeout(resolve))
    const took = window.playedAt - from
    await new Promise((resolve) => setTimeout(resolve, 300))
    return took
  })
}
