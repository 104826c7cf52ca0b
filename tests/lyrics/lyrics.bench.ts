/*
 * Measures what lyrics cost: finding them for songs, taking in a whole library, and looking up the
 * current line and word. In the first two, `ours` and `yardstick` each return the milliseconds of
 * just the part that counts, and prepare the other's next round outside that time, through
 * `imported` and `saving`. The last is a plain test on the growth of the heap.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { lyricsArea } from '../../src/desktop/lyrics/library-area'
import { Settings } from '../../src/desktop/settings/areas'
import { StateStorage } from '../../src/desktop/storage/state-storage'
import { normalizeLyricsCatalog } from '../../src/shared/lyrics/catalog'
import { matchLyrics } from '../../src/shared/lyrics/matching'
import { lyricLineIndex, lyricWordIndex } from '../../src/shared/lyrics/position'
import type { LyricsCatalog, LyricsDocument } from '../../src/shared/lyrics/records'
import { song } from '../../src/shared/testing/cards'
import { compare } from '../harness/bench'

const document = (at: number, lines: number): LyricsDocument => ({
  version: 1,
  id: `lrc-${at}`,
  fileName: `${at} 第 ${at} 首.lrc`,
  offsetMs: 0,
  lines: Array.from({ length: lines }, (_, line) => ({
    time: line * 3.25,
    text: `第 ${line} 句 of song ${at}`,
  })),
  title: `Song ${at}`,
  artist: 'Choir',
})
const library = (songs: number, lines: number): LyricsCatalog => ({
  version: 1,
  enabled: true,
  entries: Array.from({ length: songs }, (_, at) => document(at, lines)),
})

/**
 * Kept as text, so that every parse makes new records: 200,000 lines in all.
 */
const full = JSON.stringify(library(5000, 40))
/**
 * The names run from `Song 0` to `Song 2997` in steps of three, so each card has its title among
 * the 5,000.
 */
const cards = Array.from({ length: 1000 }, (_, at) => song(`${at}`, { fileName: `Song ${at * 3}.mp3` }))

/** As a start of the player reads them: fresh each time, since what was worked out is remembered by its record. */
let imported: readonly LyricsDocument[]
compare({
  name: 'finding 1,000 songs among 5,000 lyrics that were just read, beside reading these',
  atMost: 1,
  ours() {
    const start = performance.now()
    for (const card of cards) matchLyrics(card, imported)
    return performance.now() - start
  },
  yardstick() {
    const start = performance.now()
    const read = JSON.parse(full)
    const time = performance.now() - start
    // After the clock has stopped: this gives the next `ours` records for which nothing has been
    // worked out yet.
    imported = normalizeLyricsCatalog(read, { measured: true }).entries
    return time
  },
})

let folder: string
let settings: Settings
beforeAll(async () => {
  // Fills the records for a first `ours` that runs before any `yardstick`.
  imported = normalizeLyricsCatalog(JSON.parse(full), { measured: true }).entries
  folder = await mkdtemp(join(tmpdir(), 'lyrics-'))
  const log = () => {}
  settings = new Settings({ folder, storage: new StateStorage({ platform: 'linux', log }) })
  settings.addAreas([lyricsArea({ log })])
})
afterAll(() => rm(folder, { recursive: true }))

const usual = JSON.stringify(library(1000, 60))
let saving: Promise<unknown>
/** Writing goes on in pieces, between which the music is fed. */
compare({
  name: 'taking in the library of a thousand songs to switch the display on, beside reading it',
  atMost: 3,
  rounds: 15,
  ours() {
    const start = performance.now()
    // Not awaited: only the work done before `set` hands back its promise is timed. The parse is
    // timed as well, so about one of the three parts allowed is the reading itself.
    saving = settings.set('lyrics', JSON.parse(usual))
    return performance.now() - start
  },
  async yardstick() {
    // Lets the writing that `ours` began come to its end before the clock starts, so it disturbs
    // neither this parse nor the next round.
    await saving
    const start = performance.now()
    JSON.parse(usual)
    return performance.now() - start
  },
})

test('looking up line and word makes nothing that has to be cleared away', () => {
  const words = [0.1, 0.5, 1].map((time) => ({ time, text: 'la' }))
  // Only the first line has words, so the lookups meet lines with and without them.
  const lyrics = {
    ...document(1, 60),
    lines: [{ time: 0, text: 'lalala', words }, ...document(1, 60).lines.slice(1)],
  }
  let found = 0
  const look = (times: number) => {
    for (let at = 0; at < times; at += 1) {
      // Runs from 0 to 199.99 in hundredths and then starts over, 50 times in a million. The last
      // line begins at 59 × 3.25 = 191.75, so positions beyond it are covered too.
      const position = (at % 20_000) / 100
      const line = lyricLineIndex(lyrics, position)
      found += lyricWordIndex(lyrics, position, line)
    }
  }
  // A first round lets the engine compile the lookups; only the second is measured. The limit
  // comes to less than one byte for each lookup, which leaves no room for even a small object
  // every time.
  look(1_000_000)
  const before = process.memoryUsage().heapUsed
  look(1_000_000)
  const bytes = process.memoryUsage().heapUsed - before
  console.log(`${bytes} bytes for 1,000,000 lookups`)
  expect(found).not.toBe(0)
  expect(bytes).toBeLessThan(1_000_000)
})
