import { expect, it } from 'vitest'
import { frozen, note, show, song } from '../testing/cards'
import { lyrics } from '../testing/lyrics'
import { applyLyricBindings } from './bindings'

const words = lyrics('words')
const shows = frozen([
  show([song('a'), note('n'), song('b', { lyrics: words })], { id: 'one' }),
  show([song('c')], { id: 'two' }),
])
const bound = (changes: Parameters<typeof applyLyricBindings>[1]) =>
  applyLyricBindings(shows, changes).flatMap(({ tracks }) =>
    tracks.filter((card) => card.lyrics).map((card) => `${card.id} ${card.lyrics?.id}`),
  )

it('cards get lyrics and lose them; what a show says itself goes first', () => {
  const other = lyrics('other')
  expect(
    bound([
      { trackId: 'a', lyrics: words },
      { projectId: 'one', trackId: 'a', lyrics: other },
      { trackId: 'n', lyrics: words },
      { trackId: 'b' },
      { projectId: 'one', trackId: 'c', lyrics: words },
    ]),
  ).toEqual(['a other'])
  const [one, two] = applyLyricBindings(shows, [{ trackId: 'c', lyrics: words }])
  expect(one).toBe(shows[0])
  expect(two!.tracks[0]).toEqual(song('c', { lyrics: words }))
  expect(applyLyricBindings(shows, [{ trackId: 'b', lyrics: words }, { trackId: 'gone' }])).toBe(shows)
})

it('what was found while the card was checked reaches it', () => {
  const source = song('a', { mediaId: 'file', src: undefined, status: 'checking' })
  const checked = show([{ ...source, src: '/media/copy', mediaId: 'copy', originalMediaId: 'file' }])
  const [next] = applyLyricBindings([checked], [{ trackId: 'a', source, lyrics: words }])
  expect(next!.tracks[0]!.lyrics).toBe(words)
})

it('what was found for a card reaches only that card, as it was and without lyrics', () => {
  const found = (trackId: string, source: Partial<ReturnType<typeof song>>) => ({
    trackId,
    source: song(trackId, source),
    lyrics: lyrics('found'),
  })
  expect(bound([found('a', { color: 'red' }), found('b', {}), found('c', { title: 'renamed' })])).toEqual([
    'a found',
    'b words',
  ])
})
