/*
 * Checks what two computers must agree on while one follows the other: the order and identity of a
 * show's cards, the frames that may be acted on, the position worked out from a run, and the
 * lifetime of a notice. Frames name cards by place, so the order of the scope is the ground on
 * which the frame checks stand. Those checks change one valid frame a field at a time.
 */
import { expect, test } from 'vitest'
import type { Project } from '../show/records'
import { note, show, song } from '../testing/cards'
import { type SyncMeta, type SyncRun, syncPosition, validSyncFrame } from './frames'
import { SyncNoticeReplica } from './notices'
import { syncContentIdentity, syncScope } from './scope'

const music = (id: string, mediaId: string) => song(id, { mediaId, originalMediaId: mediaId })

test('two shows match by their music alone', () => {
  const one = syncScope(show([music('b', 'x'), note('n'), music('a', 'x'), music('c', 'w')]))!
  const other = syncScope(show([music('1', 'x'), music('2', 'w'), music('3', 'x')], { name: 'Other' }))!
  // Cards stand by their music first, then by identifier, with the note last: `w` puts c in front,
  // and a precedes b although the show lists b first.
  expect(one.tracks.map(({ id }) => id)).toEqual(['c', 'a', 'b', 'n'])
  expect(one.canonical).toBe(other.canonical)
  expect(syncContentIdentity(one)).not.toBe(syncContentIdentity(other))
  // One `x` fewer makes another show: music that occurs twice counts twice.
  const more = syncScope(show([music('1', 'x'), music('2', 'w')]))!
  expect(more.canonical).not.toBe(other.canonical)
  expect(syncScope({ ...show([song('a', { categoryId: 'gone' })]), categories: [] } as Project)).toBeNull()
})

const run: SyncRun = { index: 0, serial: 1, position: 10, playing: true, rate: 1 }
const meta: SyncMeta = {
  primary: 0,
  selected: 2,
  selections: [],
  category: null,
  program: null,
  volume: 80,
  ducked: false,
  duckPercent: 25,
  sequential: false,
  sequentialCategory: null,
}

test('a frame that speaks of something else is refused', () => {
  // Places are 0 and 1 for the music and 2 for the note. So 2 may be selected, but can neither
  // run, be primary, nor be the open programme.
  const scope = syncScope(show([music('a', 'a'), music('b', 'b'), note('n')]))!
  const accepts = (fields: object) =>
    validSyncFrame(
      { version: 1, fingerprint: 'f', seekRevision: 0, runs: [run], meta, ...fields },
      scope,
      'f',
    )
  const withRun = (fields: object) => ({ runs: [{ ...run, ...fields }] })
  const withMeta = (fields: object) => ({ meta: { ...meta, ...fields } })
  const good = [
    {},
    { meta: undefined },
    withRun({ position: 60.25, rate: 2, stop: { mode: 'pause', remaining: 60 } }),
    withMeta({ selectionRanges: [[0, 1], [2, 2]], notice: null }), // biome-ignore format: pairs
  ]
  for (const fields of good) expect(accepts(fields), JSON.stringify(fields)).toBe(true)
  // Several rows lie just past a limit: 60.26 exceeds the 60-second card plus its 0.25 tolerance,
  // and the ranges 0–1 and 1–2 share place 1.
  const bad = [
    { fingerprint: 'g' },
    { meta: null },
    { runs: [run, run] },
    withRun({ index: 2 }),
    withRun({ position: 60.26 }),
    withRun({ rate: 2.01 }),
    withRun({ stop: { mode: 'now', remaining: 1 } }),
    withMeta({ primary: 2 }),
    withMeta({ program: 2 }),
    withMeta({ category: 0 }),
    withMeta({ selections: [3] }),
    withMeta({ selectionRanges: [[0, 1], [1, 2]] }), // biome-ignore format: pairs
    withMeta({ selections: [0], selectionRanges: [[1, 1]] }),
    withMeta({ outputFx: { long: 'x'.repeat(8192) } }),
    withMeta({ notice: { id: 'x', text: ' ', sentAt: 1, expiresAt: null } }),
  ]
  for (const fields of bad) expect(accepts(fields), JSON.stringify(fields)).toBe(false)
})

// The loop row reaches 16.9 + 0.1 = 17, which is 12 past the in point; 12 % 10 leaves 2, hence 7.
// At 4.95 the run is within 0.1 of its in point and is lifted to 5, while 2.1 lies too far before
// it and stays.
test.each([
  ['plays on for at most 750 ms', { rate: 2 }, 2000, {}, 11.5],
  ['rests', { playing: false }, 500, {}, 10],
  ['begins at its in point', { position: 4.95 }, 10, { cueIn: 5 }, 5],
  ['plays before an in point that was moved', { position: 2 }, 100, { cueIn: 5 }, 2.1],
  ['turns at its out point', { position: 16.9, loop: true }, 100, { cueIn: 5, cueOut: 15 }, 7],
  ['ends there', { position: 14.9 }, 500, { cueOut: 15 }, 15],
])('a run %s', (_, fields, age, card, expected) => {
  expect(syncPosition({ ...run, ...fields }, song('a', card), age)).toBeCloseTo(expected)
})

test('a notice ends when it ends on the host, whatever the clocks say', () => {
  const shown: unknown[] = []
  const replica = new SyncNoticeReplica((notice) => shown.push(notice))
  const notice = { id: 'n', text: 'Hurry', sentAt: 1000, expiresAt: 61_000 }
  // Captured at 502,010 − 10 = 502,000 here and 2000 there, so the clocks differ by 500,000, which
  // moves both times of the notice. The next frame gives 500,040, yet the notice is not shown
  // again.
  replica.receive(notice, { sourceAt: 2000, receivedAt: 502_010, ageMs: 10 })
  replica.receive(notice, { sourceAt: 3000, receivedAt: 503_050, ageMs: 10 })
  replica.receive(null, { sourceAt: 4000, receivedAt: 504_010, ageMs: 10 })
  expect(shown).toEqual([{ ...notice, sentAt: 501_000, expiresAt: 561_000 }, null])
})
