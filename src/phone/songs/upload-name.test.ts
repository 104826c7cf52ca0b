import { expect, test } from 'vitest'
import { validName } from '#shared/songs/names'
import { utf8Length } from '#shared/text/utf8-length'
import { uploadName } from './upload-name'

const known = new Set(['.mp3', '.flac', '.mov', '.wav'])

test.each([
  ['歌.MP3', 'audio/mpeg', '歌.mp3'],
  ['IMG_0001', 'video/quicktime', 'IMG_0001.mov'],
  ['', 'audio/mpeg; codecs=mp3', '来歌.mp3'],
  ['.mov', 'video/quicktime', '相册视频.mov'],
  ['con.mp3', '', '_con.mp3'],
  ['com¹ .live.mp3', '', '_com¹ .live.mp3'],
  ['a/b:c\u202e\ud800.mp3', '', 'a_b_c__.mp3'],
  [' ..hidden .wav', '', 'hidden.wav'],
  [`${'歌😀'.repeat(60)}.mp3`, '', `${'歌😀'.repeat(26)}歌.mp3`],
])('"%s" of type "%s" is sent under a name that the inbox takes', (name, type, expected) => {
  const sent = uploadName({ name, type }, known)
  expect(sent).toBe(expected)
  expect(validName(sent, known)).toBe(true)
})

test('what is no song keeps its name, and a video leaves room for the ending of its sound', () => {
  expect(uploadName({ name: ' list.pdf', type: 'application/pdf' }, known)).toBe('list.pdf')
  const long = uploadName({ name: `${'a'.repeat(300)}.ts`, type: 'video/mp2t' }, new Set(['.ts']))
  expect(utf8Length(long.replace('.ts', '.m4a'))).toBe(190)
})
