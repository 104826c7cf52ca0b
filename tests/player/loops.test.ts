import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { decoded, EXACT, m4a, mp3, noise, RATE, seekable } from '../harness/noise'
import { PlayerApp } from '../harness/player-app'
import type { Recording } from '../harness/sound'

/** Of an MP3, the browser counts the silence in front of the music when it seeks. */
const MP3_LEAD = 1105
const NONE = { frames: 0, from: -1 / RATE }

const steady = noise(2, false)
const drums = noise(4, true)

const varying = mp3(steady, ['-q:a', '2'])

const range = { cueIn: 1.2345, cueOut: 2.3333 }
const CARDS = [
  { name: 'a whole WAV', file: steady, kind: 'wav', duration: 2 },
  { name: 'a part of a WAV', file: drums, kind: 'wav', duration: 4, ...range },
  { name: 'a whole MP3', file: mp3(steady), kind: 'mp3', duration: 2 },
  { name: 'a part of an MP3', file: mp3(drums), kind: 'mp3', duration: 4, ...range },
  { name: 'a whole M4A', file: m4a(steady), kind: 'm4a', duration: 2 },
  // Followers have no proof that one is a copy of the other.
  { name: 'a copy that a host has sent', file: varying, copy: seekable(varying), kind: 'mp3', duration: 2 },
] as const

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  const music = new StoredMusic(app.folder)
  const tracks = []
  for (const [slot, { name, file, kind, ...card }] of CARDS.entries()) {
    const { copy, ...more } = { copy: undefined, ...card }
    const originalMediaId = await music.add(name, file, kind)
    const mediaId = copy ? await music.add(name, copy, 'm4a') : originalMediaId
    tracks.push(musicCard(name, { slot, loop: true, mediaId, originalMediaId, ...more }))
  }
  const categories = [{ id: 'category', name: 'Show', color: '#11a99a' }]
  await writeLibrary(app.folder, [{ id: 'show', name: 'Show', categories, tracks }])
  await music.writeIndex()
  await writePreferences(app.folder, { locale: 'en' })
  await app.open()
  await app.sees('a whole WAV')
})
afterAll(() => app?.end())

/** How much of it differs from a source that repeats, and from which second on. */
function differences(heard: Recording, source: Float32Array, first: number, length: number) {
  const { frames } = heard
  const at = (frame: number) => source[first + (frame % length)]!
  const begin = frames.findIndex((sample) => sample !== 0)
  const fits = (lead: number) =>
    frames.subarray(begin, begin + 200).every((sample, k) => Math.abs(sample - at(k + lead)) <= EXACT)
  // The first samples of an MP3 may be too soft for 16 bits.
  const lead = Array.from({ length: 2000 }, (_, k) => k).find(fits) ?? 0
  const rest = frames.subarray(begin)
  const isWrong = (sample: number, frame: number) => Math.abs(sample - at(frame + lead)) > EXACT
  return { frames: rest.filter(isWrong).length, from: rest.findIndex(isWrong) / RATE }
}

// A busy machine drops sound now and then, which no player can help.
test.each(CARDS)('$name loops to the sample, while the page is busy', { retry: 4 }, async (card) => {
  const { name, file, kind, duration } = card
  const { cueIn, cueOut } = { cueIn: 0, cueOut: duration, ...card }
  await app.page.locator(`[data-track-id="${name}"]`).click()
  // As long as the decoded copy of an MP3 takes.
  await sleep(1000)
  const recording = app.heard('main', 4)
  await sleep(200)
  await app.press('Enter')
  for (let turn = 0; turn < 3; turn++) {
    await app.page.evaluate(() => {
      const until = performance.now() + 500
      while (performance.now() < until);
    })
    await sleep(550)
  }
  const heard = await recording
  await app.press('Escape')
  const lead = kind === 'mp3' && cueIn > 0 ? MP3_LEAD : 0
  const first = Math.round(cueIn * RATE) - lead
  const length = Math.round(cueOut * RATE) - lead - first
  expect(heard.frames.filter((sample) => sample !== 0).length).toBeGreaterThan(2.5 * RATE)
  expect(differences(heard, decoded(file), first, length)).toEqual(NONE)
})
