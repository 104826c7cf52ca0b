/*
 * Runs real FLAC bytes through the library from import to playback copy, with the walking thread
 * built as the program builds it. A few recordings of the same noise are made once, then cut,
 * damaged or given other heads in memory, and every variant is written to the same path and
 * brought in anew. The helpers return new buffers, so one recording can serve several cases.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'vite'
import { expect, test } from 'vitest'
import { bundles } from '../../../../tools/bundles'
import { temporaryFolder } from '../../testing/folder'
import { behindTag, overstated } from '../testing/flac'
import { openLibrary } from '../testing/library'
import { makeTones } from '../testing/tones'
import { FLAC_HEAD_BYTES } from './stream-info'

/** The thread as the program has it. */
async function buildWorker(): Promise<string> {
  const folder = await temporaryFolder()
  const { config } = bundles(process.cwd()).find(({ name }) => name === 'FLAC worker')!
  // The program's own build settings are kept; only the output folder is replaced.
  await build({ configFile: false, logLevel: 'error', ...config, build: { ...config.build, outDir: folder } })
  // Node takes a `.js` file as an ES module only if the nearest package.json says so.
  await writeFile(join(folder, 'package.json'), '{"type":"module"}')
  return join(folder, 'flac-worker.js')
}

/** Recordings of the same noise, whose blocks end with their seconds. */
async function record(folder: string, ...outputs: string[]): Promise<Buffer[]> {
  // Blocks of 4410 samples put ten frames in a second at 44_100 Hz, so a one-second recording ends
  // on a whole frame. The options of a case come last and override the common ones, as `-t 1`
  // does.
  const named = outputs.map((output, at) => [
    `${at}.flac`,
    `-map 1 -t 2 -sample_fmt s16 -frame_size 4410 ${output}`,
  ])
  // The fixed seed makes the noise repeatable, so that the short recording can pass for the first
  // second of the long one.
  const noise = { with: '-f lavfi -i anoisesrc=d=2:seed=1:r=44100' }
  const paths = await makeTones(folder, Object.fromEntries(named), noise)
  return Promise.all(paths.map((path) => readFile(path)))
}

/**
 * Bytes 26 to 41 hold the checksum. Sevens make it a wrong one, while zeros, as below, mean that
 * none was declared.
 */
const wrongMd5 = (bytes: Buffer) => Buffer.from(bytes).fill(7, 26, FLAC_HEAD_BYTES)
const noMd5 = (bytes: Buffer) => Buffer.from(bytes).fill(0, 26, FLAC_HEAD_BYTES)

/** Its second half is missing, and nothing looks broken where it ends. */
const cutBetweenFrames = (whole: Buffer, half: Buffer) =>
  Buffer.concat([whole.subarray(0, FLAC_HEAD_BYTES), half.subarray(FLAC_HEAD_BYTES)])

function oneWrongBit(bytes: Buffer): Buffer {
  const copy = Buffer.from(bytes)
  // Flips the lowest bit of the byte in the middle of the file.
  copy[bytes.length >> 1]! ^= 1
  return copy
}

function withPicture(bytes: Buffer): Buffer {
  const picture = Buffer.alloc(3_000_000, 'picture')
  // Writes each number as four bytes, highest first; `Buffer.from` keeps the low eight bits of
  // each shift.
  const numbers = (...values: number[]) =>
    Buffer.concat(values.map((value) => Buffer.from([value >> 24, value >> 16, value >> 8, value])))
  const body = Buffer.concat([
    numbers(3, 9),
    Buffer.from('image/png'),
    numbers(0, 100, 100, 24, 0, picture.length),
    picture,
  ])
  // The length stays below 2 ** 24, so the top one of its four bytes is 0 and can be overwritten
  // with the block type 6. That leaves the mark of the last block unset, so the recording's own
  // blocks must follow, and its first block must not carry that mark.
  const head = numbers(body.length)
  head.writeUInt8(6)
  return Buffer.concat([bytes.subarray(0, FLAC_HEAD_BYTES), head, body, bytes.subarray(FLAC_HEAD_BYTES)])
}

test('a FLAC is played, corrected or refused for what it holds, whatever it declares', async () => {
  const folder = await temporaryFolder()
  const [whole, half, deep, manyFrames] = (await record(
    folder,
    '',
    '-t 1',
    '-sample_fmt s32',
    '-frame_size 150',
  )) as [Buffer, Buffer, Buffer, Buffer]
  // `as it is` needs no copy and `refused` means `invalid_audio`; the other two are the endings of
  // the playback fingerprint. The cut file without a checksum lacks 44_100 of 88_200 samples, far
  // more than one block of 4410, so its end cannot be explained as a small miscount.
  const cases: [string, Buffer, 'as it is' | 'flac-header' | 'flac-verified-pcm' | 'refused'][] = [
    [
      'whole behind a tag, with a large picture and a wrong checksum',
      behindTag(withPicture(wrongMd5(whole))),
      'as it is',
    ],
    ['one wrong bit', oneWrongBit(whole), 'refused'],
    ['cut between frames', cutBetweenFrames(whole, half), 'refused'],
    ['cut between frames, without a checksum', noMd5(cutBetweenFrames(whole, half)), 'refused'],
    ['declares too much in 24 bits', overstated(deep), 'flac-header'],
    [
      'declares too much behind a tag, with a large picture',
      behindTag(overstated(withPicture(whole))),
      'flac-header',
    ],
    ['declares a little too much, without a checksum', overstated(noMd5(whole), 99), 'flac-header'],
    ['declares too much in 24 bits, with a wrong checksum', overstated(wrongMd5(deep)), 'refused'],
    [
      'whole, with a tag at its end',
      Buffer.concat([manyFrames, Buffer.alloc(128, 'TAG')]),
      'flac-verified-pcm',
    ],
  ]
  const { library, bringIn } = await openLibrary({ flacWorker: await buildWorker() })
  const path = join(folder, 'song.flac')
  for (const [name, bytes, expected] of cases) {
    await writeFile(path, bytes)
    const { id } = await bringIn(path)
    const checking = library.checks.inspectMediaAsset(id)
    if (expected === 'refused') {
      await expect(checking, name).rejects.toMatchObject({ code: 'invalid_audio' })
      continue
    }
    // Only a wrong header makes a copy necessary in advance. The file with a tag at its end
    // reports no such need, yet a copy of it is prepared below.
    expect(await checking, name).toMatchObject({ duration: 2, needsPreparation: expected === 'flac-header' })
    if (expected === 'as it is') continue
    const copy = await library.copies.prepare(id)
    expect(library.store.entry(id)?.playbackFingerprint?.split(':').at(-1), name).toBe(expected)
    // The copy has to pass the same inspection and keep the full two seconds.
    expect(await library.checks.inspectMediaAsset(copy.id), name).toMatchObject({ duration: 2 })
  }
})
