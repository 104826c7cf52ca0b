/*
 * Runs small generated tones and films through import, check and copy with a real FFmpeg, so that
 * the table of formats is held against what the tool really does. Further tests ask the tool for
 * its demuxers, imitate the output of an older FFmpeg with a wrapper script, and damage an MP3
 * lightly and heavily to see which one can still be mended.
 */
import { execFile } from 'node:child_process'
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { VIDEO_DEMUXERS } from '#shared/media/formats'
import { temporaryFolder } from '../testing/folder'
import { openLibrary } from './testing/library'
import { damage, fakeTool, ffmpegPath, makeTone, makeTones } from './testing/tones'

/** What the operator may choose, how it is stored, and the copy by which the page plays it. */
const CASES: Record<string, { output?: string; stored: string; copy?: string }> = {
  'a.aac': { stored: '.aac' },
  'b.aiff': { stored: '.aiff', copy: '.wav' },
  'c.caf': { stored: '.caf' },
  'd.m4a': { output: '-c:a alac', stored: '.m4a' },
  'e.mp3': { output: '-q:a 2', stored: '.mp3', copy: '.m4a' },
  'f.opus': { stored: '.opus' },
  'g.wma': { stored: '.wma' },
  'h.ts': { output: '-map 1:v', stored: '.m4a' },
  'j.ogg': { output: '-c:a libvorbis', stored: '.ogg', copy: '.flac' },
  'k.oga': { output: '-c:a libopus', stored: '.oga' },
  'i.MKV': { output: '-map 1:v -c:a flac', stored: '.m4a' },
}

test('every kind of file is stored, plays to its end, and gets a copy where the page needs one', async () => {
  // The audio comes from the first input. Cases with a picture also map the video of the second
  // one, the black colour source given below.
  const outputs = Object.entries(CASES).map(([name, { output = '' }]) => [name, `-map 0:a ${output}`])
  const paths = await makeTones(await temporaryFolder(), Object.fromEntries(outputs), {
    with: '-f lavfi -i color=c=black:s=64x64:r=10:d=1',
  })
  const { library, bringIn } = await openLibrary()
  const { files, errors } = await bringIn(...paths)
  expect(errors).toEqual([])
  // Results are matched to the cases by position, so files must come back in the order of the
  // table.
  for (const [at, { stored, copy }] of Object.values(CASES).entries()) {
    const { id, fileName, extension } = files[at]!
    expect(extension, fileName).toBe(stored)
    const { duration, needsSeekIndex } = await library.checks.inspectMediaAsset(id)
    // With a precision of 0 the duration may be off by less than half a second, which leaves room
    // for the padding of lossy encoders.
    expect(duration, fileName).toBeCloseTo(1, 0)
    // Not each copy is made for seeking: the AIFF gets a WAV, yet must not ask for a seek index.
    expect(needsSeekIndex, fileName).toBe(copy === '.m4a' || copy === '.flac')
    if (copy) expect((await library.copies.prepare(id)).extension, fileName).toBe(copy)
  }
})

test('the tool can open every kind of video', async () => {
  const { stdout } = await promisify(execFile)(ffmpegPath, ['-hide_banner', '-demuxers'])
  // One demuxer can be listed under several names joined by commas, so the text is split at commas
  // as well as at blanks.
  const known = new Set(stdout.split(/[\s,]+/))
  expect(Object.values(VIDEO_DEMUXERS).filter((demuxer) => !known.has(demuxer))).toEqual([])
})

test('films come in also with an FFmpeg of 2018, which indents its words further', async () => {
  const film = await makeTone(join(await temporaryFolder(), 'film.mov'))
  // Only the error output passes through sed. Standard output goes around it by descriptor 3, so
  // that sound written there is not altered.
  const ffmpeg = await fakeTool(`exec 3>&1; ${ffmpegPath} "$@" 2>&1 >&3 | sed 's/^  Stream/    Stream/' >&2`)
  const { bringIn } = await openLibrary({ ffmpeg })
  expect(await bringIn(film)).toMatchObject({ errors: [], files: [{ fileName: 'film.m4a' }] })
})

test('damage in the middle never passes as intact, and a little of it can be mended', async () => {
  const folder = await temporaryFolder()
  const { library, bringIn } = await openLibrary()
  const sparse = await makeTone(join(folder, 'sparse.mp3'), { seconds: 30 })
  const dense = join(folder, 'dense.mp3')
  // The copy is taken before any damage, so both files differ only in the number of damaged
  // places: one against eight.
  await copyFile(sparse, dense)
  await damage(sparse, [0.5], 3000)
  await damage(dense, [0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9], 3000)

  const { id } = await bringIn(sparse)
  expect((await library.checks.inspectMediaAsset(id)).needsPreparation).toBe(true)
  const copy = await library.copies.prepare(id)
  expect(copy).toMatchObject({ fileName: 'sparse.wav' })
  expect((await library.checks.inspectMediaAsset(copy.id)).needsPreparation).toBe(false)

  const { id: lost } = await bringIn(dense)
  // The heavily damaged file is still taken in; it is the check that refuses it.
  await expect(library.checks.inspectMediaAsset(lost)).rejects.toMatchObject({ code: 'invalid_audio' })
})
