import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { openLibrary } from '../testing/library'
import { damage, makeTone, makeTones } from '../testing/tones'
import { id3Length } from './id3-tag'
import { mpegFrameAt } from './mpeg-frames'

const MUSIC = {
  'vorbis.ogg': '-c:a libvorbis',
  'joined-late.ogg': '-c:a libvorbis -output_ts_offset 100',
  'opus.opus': '',
  'constant.mp3': '',
  'variable.mp3': '-q:a 2',
  'aac.m4a': '-movflags +faststart',
  'paused.m4a': '-movflags +faststart -bsf:a setts=ts=TS+if(gte(N\\,100)\\,88200\\,0)',
  'pcm.aiff': '-c:a pcm_s24be',
  'pcm.caf': '',
  'old.wma': '',
  // Some sites give such files any name.
  'webm.mp3': '-c:a libopus -f webm',
}

/** Keeps two seconds of the sound in an MP4 file, as an editor does that copies nothing. */
async function shorten(path: string): Promise<void> {
  const bytes = await readFile(path)
  bytes.writeUInt32BE(2000, bytes.indexOf('elst') + 12)
  await writeFile(path, bytes)
}

/** Keeps the first frames of an MP3, with the count of them all, as an editor does that encodes nothing anew. */
async function cut(path: string, frames: number): Promise<void> {
  const bytes = await readFile(path)
  let end = id3Length(bytes)
  for (let frame = 0; frame < frames; frame++) end += mpegFrameAt(bytes, end)!.length
  await writeFile(path, bytes.subarray(0, end))
}

test('music that comes out shorter than it should be is damaged; unusual files are not', async () => {
  const folder = await temporaryFolder()
  const paths = await makeTones(folder, MUSIC, { seconds: 8 })
  await makeTones(folder, { 'edited.m4a': '', 'cut.mp3': '-q:a 2' }, { seconds: 8, frequency: 300 })
  await shorten(join(folder, 'edited.m4a'))
  await cut(join(folder, 'cut.mp3'), 80)
  const broken: string[] = []
  for (const [at, path] of paths.entries()) {
    const bytes = await readFile(path)
    broken.push(join(folder, `half ${Object.keys(MUSIC)[at]}`))
    await writeFile(broken.at(-1)!, bytes.subarray(0, bytes.length / 2))
  }
  await writeFile(join(folder, 'one byte.ogg'), await readFile(join(folder, 'vorbis.ogg')))
  await damage(join(folder, 'one byte.ogg'), [0.5], 1)
  broken.push(join(folder, 'one byte.ogg'))
  // Some downloads take the whole room of the file at their start.
  for (const name of ['opus.opus', 'webm.mp3']) {
    const reserved = await readFile(join(folder, name))
    broken.push(join(folder, `reserved ${name}`))
    await writeFile(broken.at(-1)!, reserved.fill(0, Math.floor(reserved.length / 2)))
  }

  const { library, bringIn } = await openLibrary()
  const outcomeOf = async (path: string) => {
    const { id } = await bringIn(path)
    return library.checks.inspectMediaAsset(id).then(
      ({ duration }) => Math.round(duration),
      (error) => error.code,
    )
  }
  for (const path of paths) expect([path, await outcomeOf(path)]).toEqual([path, 8])
  for (const name of ['edited.m4a', 'cut.mp3']) expect(await outcomeOf(join(folder, name))).toBe(2)
  for (const path of broken) expect([path, await outcomeOf(path)]).toEqual([path, 'invalid_audio'])
})

test('a film whose download broke off is refused; one whose sound ends before the picture is not', async () => {
  const folder = await temporaryFolder()
  const picture = { with: '-f lavfi -i color=size=64x64:rate=5:duration=12' }
  const films = { 'film.mkv': '-c:v mpeg4', 'film.mp4': '-c:v mpeg4 -movflags +faststart', 'film.avi': '' }
  const paths = await makeTones(folder, films, { ...picture, seconds: 8 })
  // In a short one, the packet that is cut in two would tell by itself.
  paths.push(await makeTone(join(folder, 'long.wmv'), { ...picture, seconds: 60 }))
  const { bringIn } = await openLibrary()
  expect((await bringIn(...paths)).errors).toEqual([])
  const whole = await readFile(paths[0]!)
  for (const path of paths) {
    const bytes = await readFile(path)
    await writeFile(path, bytes.subarray(0, bytes.length / 2))
  }
  // Some downloads come in pieces, and this one lacks a piece.
  paths.push(join(folder, 'hole.mkv'))
  await writeFile(paths.at(-1)!, whole.fill(0, 10_000, 12_000))
  const { errors } = await bringIn(...paths)
  const told = '无法完整解码此音频，请检查文件是否损坏或编码不受支持'
  expect(errors.map(({ message }) => message)).toEqual([told, told, told, told, told])
})
