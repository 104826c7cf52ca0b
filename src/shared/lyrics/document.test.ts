import { describe, expect, it } from 'vitest'
import { frozen, note, show, song } from '../testing/cards'
import { normalizeProjectLyrics } from './card-lyrics'
import { normalizeLyrics } from './document'
import type { LyricsDocument } from './records'

const words = [
  { time: 1, text: 'Hel' },
  { time: 1.5, text: 'lo' },
]
const document: LyricsDocument = {
  version: 1,
  id: 'lrc-1',
  fileName: 'a.lrc',
  offsetMs: 0,
  lines: [
    { time: 1, text: 'Hello', words },
    { time: 2, text: '' },
  ],
  title: 'Song',
  match: 'auto',
}
const withLines = (...lines: object[]) => ({ ...document, lines })
const withWords = (given: unknown) =>
  withLines({ time: 1, text: 'Hello', words: given }, { time: 2, text: '' })

it('answers a canonical document itself', () => {
  const given = frozen(document)
  expect(normalizeLyrics(given)).toBe(given)
})

it.each<[string, object, object]>([
  ['a foreign field', { ...document, color: 'red' }, document],
  ['a folder in the file name', { ...document, fileName: 'C:\\songs\\ a.lrc' }, document],
  [
    'a blank title and an unknown match',
    { ...document, title: ' \n', match: 'maybe' },
    { ...document, title: undefined, match: undefined },
  ],
  [
    'control and direction marks',
    withLines({ time: 1, text: ' \u202eA\r\n\tB\u0007 ' }),
    withLines({ time: 1, text: 'A B' }),
  ],
  ['words that don’t give the line', withWords([words[0]]), withWords(undefined)],
  [
    'words out of order',
    withWords([
      { time: 1.5, text: 'Hel' },
      { time: 1, text: 'lo' },
    ]),
    withWords(undefined),
  ],
  ['words past the next line', withWords([words[0], { time: 2, text: 'lo' }]), withWords(undefined)],
  [
    'too many words',
    withLines({ time: 0, text: 'x'.repeat(500), words: Array(513).fill(words[0]) }),
    withLines({ time: 0, text: 'x'.repeat(500) }),
  ],
])('repairs %s, once and for all', (_, given, result) => {
  const clean = normalizeLyrics(frozen(given))
  expect(clean).toEqual(result)
  const stored = JSON.parse(JSON.stringify(clean))
  expect(normalizeLyrics(stored)).toBe(stored)
})

it.each<[string, unknown]>([
  ['no record', [document]],
  ['another version', { ...document, version: 2 }],
  ['an odd identifier', { ...document, id: 'a b' }],
  ['half a millisecond', { ...document, offsetMs: 0.5 }],
  ['no line', withLines()],
  ['no text', withLines({ time: 1, text: ' ' })],
  ['times that stand still', withLines({ time: 1, text: 'A' }, { time: 1, text: 'B' })],
  ['a line before the song', withLines({ time: -121, text: 'A' })],
  ['too long a line', withLines({ time: 1, text: 'x'.repeat(513) })],
])('refuses a document with %s', (_, given) => {
  expect(normalizeLyrics(given)).toBeUndefined()
})

describe('lyrics of a show', () => {
  it('are dropped where they are unreadable or on a text card', () => {
    const cards = [
      song('a', { lyrics: document }),
      song('b', { lyrics: 5 as never }),
      note('n', { lyrics: document }),
    ]
    const project = frozen(show(cards))
    const { tracks } = normalizeProjectLyrics(project)
    expect(tracks[0]).toBe(project.tracks[0])
    expect(tracks.map((card) => 'lyrics' in card)).toEqual([true, false, false])
  })

  it('leave a sound show the very record', () => {
    const project = frozen(show([song('a', { lyrics: document }), note('n')]))
    expect(normalizeProjectLyrics(project)).toBe(project)
  })
})
