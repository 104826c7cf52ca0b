import { expect, it } from 'vitest'
import { note, song } from '../testing/cards'
import { lyrics } from '../testing/lyrics'
import { matchLyrics, versionKey } from './matching'

const library = [
  lyrics('sunny', { fileName: '晴天.lrc' }),
  lyrics('live', { fileName: '晴天（现场）.lrc' }),
  lyrics('named', { fileName: 'download 7.lrc', artist: 'Artist', title: 'Song' }),
  lyrics('twin', { fileName: 'Twin.lrc' }),
  lyrics('twin2', { fileName: '02 - twin.LRC' }),
  lyrics('broken', { fileName: 'Broken.lrc', lines: [] }),
]

it.each<[string, string, string[]]>([
  ['03. 晴天.mp3', 'matched', ['sunny']],
  ['C:\\music\\ 晴 天 .FLAC', 'matched', ['sunny']],
  ['晴天 (Live).mp3', 'none', []],
  ['晴天 (现场).mp3', 'matched', ['live']],
  ['Artist - Song.mp3', 'matched', ['named']],
  ['Song – Artist.wav', 'matched', ['named']],
  ['TWIN.m4a', 'ambiguous', ['twin', 'twin2']],
  ['Broken.mp3', 'none', []],
  ['.mp3', 'none', []],
])('the card %s is %s', (fileName, status, candidates) => {
  expect(matchLyrics(song('card', { fileName, title: '' }), library)).toMatchObject({ status, candidates })
})

it('a card keeps what it has, and text cards get none', () => {
  const own = lyrics('own')
  expect(matchLyrics(song('晴天', { lyrics: own }), library)).toEqual({
    status: 'bound',
    lyric: own,
    candidates: ['own'],
  })
  expect(matchLyrics(note('n', { title: '晴天' }), library).status).toBe('none')
})

it.each([
  ['Song.mp3', ''],
  ['Song (Live).mp3', 'live'],
  ['Song [Live Remix].mp3', 'live|liveremix|remix'],
  ['Alive Song 伴奏.mp3', '伴奏'],
])('%s is the recording "%s"', (name, key) => {
  expect(versionKey(name)).toBe(key)
})
