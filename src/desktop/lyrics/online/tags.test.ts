import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ffmpegPath, makeTones } from '../../media/testing/tones'
import { temporaryFolder } from '../../testing/folder'
import { readTags, tagsIn } from './tags'

test('title and artist of a file are read, whatever its container', async () => {
  const folder = await temporaryFolder()
  const tags = '-metadata title=晴天 -metadata artist=Choir'
  const names = ['a.mp3', 'a.flac', 'a.m4a', 'a.wav']
  await makeTones(folder, Object.fromEntries(names.map((name) => [name, tags])))
  const { signal } = new AbortController()
  for (const name of names) {
    expect(await readTags(ffmpegPath, join(folder, name), signal)).toEqual({ title: '晴天', artist: 'Choir' })
  }
  await expect(readTags(ffmpegPath, join(folder, 'a.mp3'), AbortSignal.abort())).rejects.toThrow()
})

test('the first usable tag of the file itself counts', () => {
  const report = [
    '    title           : a\u0007b',
    `    TITLE           : ${'x'.repeat(121)}`,
    '    Title           : Song : Two ',
    '    title           : later',
    '      artist        : of a stream',
    "Output #0, null, to 'pipe:1':",
    '    artist          : of the output',
  ]
  expect(tagsIn(report.join('\r\n'))).toEqual({ title: 'Song : Two' })
})
