import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { decoded, EXACT, mp3, noise, RATE, vorbis } from '../harness/noise'
import { PlayerApp } from '../harness/player-app'

const SECONDS = 20
const wav = noise(SECONDS, false)
/** `lead`: the browser counts the silence of the encoder, but not in the copies that the others need. */
const SONGS = [
  { name: 'a constant MP3', file: mp3(wav), kind: 'mp3', lead: 1105 },
  { name: 'a variable MP3', file: mp3(wav, ['-q:a', '2']), kind: 'mp3', lead: 0 },
  { name: 'Vorbis', file: vorbis(wav), kind: 'ogg', lead: 0 },
] as const
/** In the middle of the places at which a decoder may begin, just behind one, and before them all. */
const IN_POINTS = [7.1234, 8.05, 0.1]
const CARDS = SONGS.flatMap((song) => IN_POINTS.map((cueIn) => ({ ...song, cueIn })))
const keyOf = (card: number) => 'abcdefghi'[card]!

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  const music = new StoredMusic(app.folder)
  const tracks = []
  for (const [slot, { name, file, kind, cueIn }] of CARDS.entries()) {
    const fields = { slot, cueIn, duration: SECONDS, quickPlayKey: `Key${keyOf(slot).toUpperCase()}` }
    tracks.push(musicCard(`${name} ${cueIn}`, { ...fields, mediaId: await music.add(name, file, kind) }))
  }
  const categories = [{ id: 'category', name: 'Show', color: '#11a99a' }]
  await writeLibrary(app.folder, [{ id: 'show', name: 'Show', categories, tracks }])
  await music.writeIndex()
  await writePreferences(app.folder, { locale: 'en' })
  await app.open()
  await app.sees('a constant MP3')
  // In quiet times, the player makes the copies.
  const copied = async () => {
    const saved = await readFile(join(app.folder, 'state.json'), 'utf8')
    return new Set(saved.match(/"originalMediaId":"\w+"/g)).size
  }
  await vi.waitFor(async () => expect(await copied()).toBe(2), { timeout: 50_000 })
})
afterAll(() => app?.end())

// A busy machine drops sound now and then, which no player can help.
test.each(CARDS)('$name begins at $cueIn s with the right sample', { retry: 4 }, async (card) => {
  const { file, cueIn, lead } = card
  const recording = app.heard('main', 1.5)
  await sleep(300)
  await app.press(keyOf(CARDS.indexOf(card)))
  const { frames } = await recording
  await app.press('Escape')
  const begin = frames.findIndex((sample) => sample !== 0)
  const source = decoded(file).subarray(Math.round(cueIn * RATE) - lead)
  const heard = frames.subarray(begin, begin + RATE / 4)
  expect(heard).toHaveLength(RATE / 4)
  expect(heard.findIndex((sample, at) => Math.abs(sample - source[at]!) > EXACT)).toBe(-1)
})
