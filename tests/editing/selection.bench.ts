import { afterAll, beforeAll } from 'vitest'
import { compare } from '../harness/bench'
import { openLibrary } from '../harness/large-library'
import type { PlayerApp } from '../harness/player-app'

const LARGE = 3000
/** Points of the overview that the window keeps for each card. */
const LEVELS = 512

let app: PlayerApp
beforeAll(async () => {
  app = await openLibrary(LARGE)
  await app.press('Control+KeyA')
})
afterAll(() => app?.end())

compare({
  name: `one step of a slider with ${LARGE} cards selected, drawing included, beside one copy of the library`,
  atMost: 1,
  rounds: 15,
  ours: () => app.page.evaluate(stepOfSlider),
  yardstick: () => app.page.evaluate(copyOfLibrary, LEVELS),
})

/** The time that scripts take, in the event and in the frame that follows. */
async function stepOfSlider(): Promise<number> {
  const slider = document.querySelector<HTMLInputElement>('[aria-label="淡入时间"]')!
  const frame = () => new Promise<number>((done) => requestAnimationFrame(() => done(performance.now())))
  const frameBegins = frame()
  const before = performance.now()
  slider.stepUp()
  slider.dispatchEvent(new Event('input', { bubbles: true }))
  const inEvent = performance.now() - before
  const frameEnds = frame()
  return inEvent + (await frameEnds) - (await frameBegins)
}

async function copyOfLibrary(levels: number): Promise<number> {
  const { data } = await window.ombrixDesktop!.loadState()
  const tracks = data!.projects.flatMap((project) => project.tracks)
  const library = tracks.map((track) => ({ ...track, waveform: Array.from({ length: levels }, Math.random) }))
  const before = performance.now()
  structuredClone(library)
  return performance.now() - before
}
