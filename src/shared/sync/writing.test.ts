import { expect, test } from 'vitest'
import type { AudioTrack, Track } from '../show/records'
import { note, show, song } from '../testing/cards'
import { lyrics } from '../testing/lyrics'
import { losesWriting, writingMark } from './writing'

const written: Partial<AudioTrack> = {
  lyrics: lyrics('words'),
  waveformMarkers: [1, 5],
  waveformMarkerLinks: [{ time: 5, targetId: 'b' }],
}
const text = (id: string, noteText: string) => note(id, { noteText })
const own = show([song('a', written), text('n', 'one'), text('m', 'two')])

const notes = [text('n', 'one'), text('m', 'two')]
const withMusic = (fields: Partial<AudioTrack>) => [song('a', { ...written, ...fields }), ...notes]

test.each<[string, Track[], boolean]>([
  [
    'another order, and a note more',
    [text('x', 'two'), text('y', 'one'), text('z', '3'), song('a', written)],
    false,
  ],
  ['a marker more', withMusic({ waveformMarkers: [1, 3, 5] }), false],
  ['other settings', withMusic({ title: 'A', fadeIn: 3 }), false],
  ['a note less', [song('a', written), text('n', 'one')], true],
  ['another note', [song('a', written), text('n', 'one'), text('m', 'Two')], true],
  ['other lyrics', withMusic({ lyrics: lyrics('words', {}, ['Other']) }), true],
  ['a marker less', withMusic({ waveformMarkers: [5] }), true],
  ['a link to another card', withMusic({ waveformMarkerLinks: [{ time: 5, targetId: 'c' }] }), true],
])('with %s, something written here is lost: %s', (_, tracks, loses) => {
  const next = show(tracks)
  expect(losesWriting(own, next)).toBe(loses)
  // What stands somewhere else too may go, until somebody writes on.
  const kept = { ...own, keptWriting: writingMark(own) }
  expect(losesWriting({ ...kept, tracks: [...own.tracks].reverse() }, next)).toBe(false)
  expect(losesWriting({ ...kept, tracks: [...own.tracks, text('new', 'new')] }, next)).toBe(true)
})
