/*
 * Checks how a song becomes queries: its file name is split into title and artist, its tags fill
 * in where the name says too little, and tags shared by different songs are ignored. The
 * expectations spell out both halves of a query pair, as what is searched and what a candidate
 * must fit.
 */
import { describe, expect, it } from 'vitest'
import type { SongTags } from '#shared/lyrics/online'
import { song } from '#shared/testing/cards'
import {
  fileLyrics,
  onlineLyricsQueries,
  repeatedOnlineLyricsTags,
  shouldReadOnlineLyricsTags,
} from './queries'

const card = (fileName: string, duration = 200) => song(fileName, { fileName, duration })

// "03. " is cut as a number, but "1.5" stays because a digit follows the dot. A lone dash parts
// only names with Han characters, and two lone dashes part nothing.
it.each([
  ['03. Artist - Song Title.mp3', 'Song Title', 'Artist'],
  ['C:\\songs\\歌手-歌名.flac', '歌名', '歌手'],
  ['Artist-Song.mp3', 'Artist-Song', ''],
  ['晴 天.wav', '晴天', ''],
  ['1.5 Hour Mix.mp3', '1.5 Hour Mix', ''],
  ['歌手-歌名-现场.mp3', '歌手-歌名-现场', ''],
])('the file %s is the song "%s" by "%s"', (name, title, artist) => {
  expect(fileLyrics(card(name))).toEqual({ title, artist, duration: 200 })
})

it('what no service could find is not asked for', () => {
  // 121 characters are one over the limit; below, an overlong duration is dropped while the title
  // still counts.
  expect(fileLyrics(card(`${'x'.repeat(121)}.mp3`))).toBeUndefined()
  expect(fileLyrics(card('a.mp3', 7201))).toEqual({ title: 'a', artist: '' })
  expect(
    ['Track 05.wav', '晴天.mp3', '歌手 - 晴天.mp3'].map((name) => shouldReadOnlineLyricsTags(card(name))),
  ).toEqual([true, true, false])
})

describe('a song is asked for', () => {
  // Nothing before the slash means that the artist is left out.
  const asked = (fileName: string, tags: SongTags, untrusted: string[] = []) =>
    onlineLyricsQueries(card(fileName), tags, new Set(untrusted)).map(
      ({ search, match }) => `${search.artist}/${search.title} for ${match.artist}/${match.title}`,
    )

  it.each<[string, string, SongTags, string[]]>([
    [
      'by its name, then without the artist',
      '周 - 晴天.mp3',
      {},
      ['周/晴天 for 周/晴天', '/晴天 for 周/晴天'],
    ],
    ['by its tags where the name says nothing', 'Track 05.wav', { title: '晴天' }, ['/晴天 for /晴天']],
    [
      'with the artist of its tags',
      '晴天.mp3',
      { title: '晴 天', artist: '周' },
      ['周/晴天 for 周/晴天', '/晴天 for 周/晴天'],
    ],
    [
      'by its name where the tags speak of another song',
      '晴天.mp3',
      { title: '雨天', artist: '周' },
      ['/晴天 for /晴天'],
    ],
    ['not at all where neither tells it', 'Track 05.wav', {}, []],
    ['not at all by the tags of another recording', '现场 05.wav', {}, ['/现场 05 for /现场 05']],
  ])('%s', (_, fileName, tags, expected) => {
    expect(asked(fileName, tags)).toEqual(expected)
  })

  it('never by tags that different songs share', () => {
    const tags = { title: 'Album', artist: 'Various' }
    const files = ['a', 'b'].map((mediaId) => song(mediaId, { fileName: `Song ${mediaId}.mp3`, mediaId }))
    const shared = repeatedOnlineLyricsTags(files.map((track) => ({ track, tags })))
    expect([...shared]).toEqual(['["album","various"]'])
    // "Track 1" says nothing by itself and its tags are untrusted, so no title is left to ask for.
    expect(asked('Track 1.mp3', tags, [...shared])).toEqual([])
    // Titles still differ, but one media id makes them one file, and sharing needs two of each.
    const copies = files.map((track) => ({ track: { ...track, mediaId: 'same' }, tags }))
    expect(repeatedOnlineLyricsTags(copies).size).toBe(0)
  })
})
