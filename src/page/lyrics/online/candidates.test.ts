/*
 * Checks which of the service's candidates is accepted for a wanted song, and when a further
 * search with an artist is worth making. `want` and `found` build a query and a candidate that fit
 * each other, so each case patches just what it is about.
 */
import { expect, it } from 'vitest'
import { alternateOnlineLyricsQuery, matchedOnlineLyric } from './candidates'

/**
 * Two lines with text are the fewest that are accepted, so dropping one makes a candidate
 * unusable.
 */
const raw = '[00:10]One\n[00:20]Two'
const found = (patch: object = {}) => ({
  title: 'Song',
  artist: 'Ann',
  duration: 200,
  hasTimestamps: true,
  raw,
  ...patch,
})
const want = (patch: object = {}) => ({ title: 'Song', artist: 'Ann', duration: 200, ...patch })
const artistOf = (wanted: ReturnType<typeof want>, ...candidates: unknown[]) =>
  matchedOnlineLyric(wanted, candidates)?.artist

it('lyrics carry the wanted title, the service’s artist and where they are from', () => {
  // Title and artist are compared in normalized form. The file name is built from the wanted
  // spelling, 'ann', while `artist` takes the candidate's, 'Ann'.
  expect(matchedOnlineLyric(want({ artist: 'ann' }), [found({ title: 'SONG!' })])).toMatchObject({
    id: expect.stringMatching(/^lrc-/),
    fileName: 'ann - Song.lrc',
    title: 'Song',
    artist: 'Ann',
    match: 'auto',
    lines: [{ text: 'One' }, { text: 'Two' }],
  })
})

// Each row gives the expected artist, the query and the candidates; 'ANN' equals 'Ann' once
// normalized and so shows which candidate won. For 200 seconds the tolerance is 0.025 * 200 = 5,
// so 205 passes and 205.1 does not; without a wanted artist it is 2.5. Words may start up to 204,
// and [03:24.1] is 204.1. In the last row five unusable entries take up the five places that are
// looked at.
it.each<[string, string | undefined, ReturnType<typeof want>, unknown[]]>([
  ['the nearest length', 'ANN', want(), [found({ duration: 203 }), found({ duration: 201, artist: 'ANN' })]],
  ['a length within 2.5 %', 'Ann', want(), [found({ duration: 205 })]],
  ['a length beyond it', undefined, want(), [found({ duration: 205.1 })]],
  ['another artist', undefined, want(), [found({ artist: 'Bob' })]],
  ['another recording', undefined, want(), [found({ title: 'Song (Live)' })]],
  [
    'another spelling of a recording',
    undefined,
    want({ title: 'Song (Sped Up)' }),
    [found({ title: 'Song (SpedUp)' })],
  ],
  ['no length, for a plain song', 'Ann', want(), [found({ duration: undefined })]],
  [
    'no length, for a recording',
    undefined,
    want({ title: 'Song Live' }),
    [found({ title: 'Song Live', duration: 0 })],
  ],
  ['no artist wanted, and one found', 'Ann', want({ artist: '' }), [found({ duration: 202.5 })]],
  ['no artist wanted, and a doubtful length', undefined, want({ artist: '' }), [found({ duration: 203 })]],
  ['no artist wanted, and two found', undefined, want({ artist: '' }), [found(), found({ artist: 'Bob' })]],
  [
    'unusable words before usable ones',
    'ANN',
    want(),
    [found({ raw: '[00:10]One' }), found({ artist: 'ANN' })],
  ],
  ['words after the end', undefined, want(), [found({ raw: `${raw}\n[03:24.1]Late` })]],
  ['words without times', undefined, want(), [found({ hasTimestamps: false })]],
  ['a sixth song', undefined, want(), [1, null, 'x', {}, [], found()]],
])('%s', (_, expected, wanted, candidates) => {
  expect(artistOf(wanted, ...candidates)).toBe(expected)
})

it('an artist on whom all candidates agree is asked for', () => {
  const match = want({ artist: '' })
  const alternate = (...candidates: unknown[]) =>
    alternateOnlineLyricsQuery({ search: match, match }, candidates)
  // Both spellings share one normalized key, under which the later one, 'ANN', replaces the
  // earlier. `match` stays without an artist, so the answers to the new search are still judged by
  // the stricter rule.
  expect(alternate(found({ duration: 204 }), found({ artist: 'ANN' }))).toEqual({
    search: want({ artist: 'ANN' }),
    match,
  })
  expect(alternate(found(), found({ artist: 'Bob' }))).toBeUndefined()
  // A candidate of unknown length has an infinite difference, so its artist is not counted.
  expect(alternate(found({ duration: undefined }))).toBeUndefined()
})
