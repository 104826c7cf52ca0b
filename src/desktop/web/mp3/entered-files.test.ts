/*
 * Makes short songs with ffmpeg, has them turned into MP4 files with a list of entries, and
 * compares the frames that ffmpeg finds in both. The songs are made once and shared by all tests
 * in one temporary folder. The last test damages one of them in place, so a test that needs it
 * whole has to run before.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { remuxForSeeking } from '../../media/copies/producers'
import { damage, ffmpegPath, makeTones } from '../../media/testing/tones'
import { EnteredFiles } from './entered-files'

const SONG = 'a'.repeat(64)
/** Loud and soft places need other rates. */
const WAVES = '-af tremolo=f=0.3:d=1'

let folder: string
const pathOf = (name: string) => join(folder, name)
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), '歌 '))
  const songs = {
    'constant.mp3': '-b:a 128k',
    'speech.mp3': '-ar 22050 -ac 1 -b:a 48k -id3v2_version 0 -write_xing 0',
    'varying.mp3': `${WAVES} -q:a 4`,
    'told by nobody.mp3': `${WAVES} -q:a 4 -write_xing 0`,
    'no song.wav': '',
  }
  await makeTones(folder, songs, { seconds: 13 })
  // The copy holds the frames of the varying song, which is why the tests compare it with that
  // one.
  const copy = await remuxForSeeking(pathOf('varying.mp3'), { ffmpegPath, tempRoot: folder })
  await writeFile(pathOf('copy.m4a'), await readFile(copy.path))
})
afterAll(() => rm(folder, { recursive: true }))

async function madeOf(name: string, form: string) {
  // A new instance for each call: nothing is remembered from an earlier one.
  const made = await new EnteredFiles({ resolve: () => ({ path: pathOf(name) }) }).find(SONG, form)
  if (!made) return null
  const parts: Buffer[] = []
  // As a browser asks: in pieces that fit nothing.
  for (let start = 0; start < made.size; start += 50_001) {
    // The end is part of the range, hence the 1 taken off; the next read starts right behind it.
    parts.push(await made.read({ start, end: Math.min(made.size, start + 50_001) - 1 }))
  }
  const path = pathOf(`${name} ${form}.mp4`)
  await writeFile(path, Buffer.concat(parts))
  expect((await stat(path)).size).toBe(made.size)
  return path
}

/** Times and bytes of the frames that a reader finds. */
async function framesIn(path: string) {
  // Copying the stream leaves the frames undecoded, so the hashes are those of their stored bytes.
  const args = ['-loglevel', 'error', '-i', path, '-c', 'copy', '-f', 'framemd5', '-']
  const { stdout } = await promisify(execFile)(ffmpegPath, args, { maxBuffer: 2 ** 24 })
  const lines = stdout.split('\n').filter((line) => line && !line.startsWith('#'))
  return lines.map((line) => {
    const [, , time, , size, hash] = line.split(',').map((field) => field.trim())
    return { time: Number(time), bytes: `${size} ${hash}` }
  })
}

/** The seconds at which a decoder may begin, as the file's list of pieces tells them. */
async function entries(path: string): Promise<number[]> {
  const file = await readFile(path)
  // Offsets count from the box's type, not from its size: flags at 4, rate at 12, number of pieces
  // at 26, and from 28 on 12 bytes for each piece, with its duration in the second four.
  const list = file.subarray(file.indexOf('sidx'))
  const rate = list.readUInt32BE(12)
  let time = 0
  return Array.from({ length: list.readUInt16BE(26) }, (_, piece) => {
    const begin = time
    time += list.readUInt32BE(28 + 12 * piece + 4)
    // A piece begins at the first frame not before its second, so its time is slightly late. At
    // 22050 Hz and 576 samples a frame, second 4 falls on frame 154, which begins at 4.02 s.
    return Math.floor(begin / rate)
  })
}

test.each([
  ['constant.mp3', 'constant.mp3'],
  ['speech.mp3', 'speech.mp3'],
  ['copy.m4a', 'varying.mp3'],
])('%s keeps its frames, and a decoder may begin at one in four seconds', async (name, song) => {
  const frames = (await framesIn(pathOf(song))).map(({ bytes }) => bytes)
  // In 13 seconds, the next entries would be at 16 and 14, behind the end.
  for (const [form, places] of Object.entries({ early: [0, 4, 8, 12], late: [0, 2, 6, 10] })) {
    const made = (await madeOf(name, form))!
    expect((await framesIn(made)).map(({ bytes }) => bytes)).toEqual(frames)
    expect(await entries(made)).toEqual(places)
  }
})

test('what isn’t a song of MP3 frames whose places are known is served as it is', async () => {
  const names = ['no song.wav', 'told by nobody.mp3', 'varying.mp3']
  // The varying song is refused itself, though its copy is accepted above.
  expect(await Promise.all(names.map((name) => madeOf(name, 'early')))).toEqual([null, null, null])
  expect(await madeOf('constant.mp3', 'whatever')).toBeNull()
})

test('a damaged place costs a moment, and the song goes on in time', async () => {
  const before = await framesIn((await madeOf('constant.mp3', 'early'))!)
  await damage(pathOf('constant.mp3'), [0.55], 1000)
  const after = await framesIn((await madeOf('constant.mp3', 'early'))!)
  // Time and bytes of the last frame are both compared: lost frames must still take up their time.
  // At most five may be missing.
  expect(after.at(-1)).toEqual(before.at(-1))
  expect(after.length).toBeGreaterThan(before.length - 6)
})
