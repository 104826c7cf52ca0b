/*
 * Tests the native-width checksum in two stages: the turning of single floats into the encoder's
 * whole numbers, then a full decode through ffmpeg, whose sum has to equal the one in the file's
 * own head.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { declaredAudioData } from '../checks/container-facts'
import { ffmpegPath, makeTone } from '../testing/tones'
import { nativeFlacMd5, toNativeSamples } from './native-md5'
import type { FlacFacts } from './stream-info'

test('float samples become whole numbers of their own width again, or are refused', () => {
  // A float times 2 ** (bits - 1) must be a whole number below that scale: -1 / 128 in 8 bits
  // gives -1, stored as ff, but 1 / 2 ** 24 in 24 bits gives 0.5. A float of 1 passes in 32 bits,
  // lowered to 2 ** 31 - 1, and fails in 24.
  const cases: [number, number, number[] | null][] = [
    [8, -1 / 128, [0xff]],
    [12, 1 / 2048, [1, 0]],
    [24, -1, [0, 0, 0x80]],
    [24, 1, null],
    [24, 1 / 2 ** 24, null],
    [32, 1, [0xff, 0xff, 0xff, 0x7f]],
  ]
  for (const [bits, float, expected] of cases) {
    // Not at a multiple of four, as it may come out of the pipe.
    const bytes = Buffer.alloc(5).subarray(1)
    bytes.writeFloatLE(float)
    if (expected) expect([...toNativeSamples(bytes, bits)], `${float} in ${bits} bits`).toEqual(expected)
    else expect(() => toNativeSamples(bytes, bits), `${float} in ${bits} bits`).toThrow('校验值')
  }
})

test('a 24-bit recording gives the checksum that its encoder wrote, and only in full', async () => {
  const output = '-af volume=0.3 -ac 2 -sample_fmt s32'
  const path = await makeTone(join(await temporaryFolder(), 'a.flac'), { output })
  const declared = (await declaredAudioData(path, (await stat(path)).size)) as FlacFacts
  const sum = (frames: number, facts = declared) => nativeFlacMd5(path, facts, frames, { ffmpegPath })
  // At 24 bits `nativeFlacMd5` returns its sum without comparing it, so it is compared here.
  expect(await sum(44_100)).toMatchObject({ bitsPerSample: 24, md5: declared.md5 })
  // The decode overruns the first count, falls short of the second, and contradicts the single
  // channel of the third.
  const wrong: [number, Partial<FlacFacts>][] = [
    [44_099, {}],
    [44_101, {}],
    [44_100, { channels: 1 }],
  ]
  for (const [frames, facts] of wrong) {
    await expect(sum(frames, { ...declared, ...facts })).rejects.toMatchObject({ code: 'invalid_audio' })
  }
})
