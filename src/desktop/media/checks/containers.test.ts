import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { makeTone } from '../testing/tones'
import { chunk, formatChunk, wavFile } from '../testing/wav'
import { canVerifyFlacPcm, declaredAudioData } from './container-facts'
import { mpegAudioInfo, mpegFrameAt } from './mpeg-frames'

const LARGE = 0xffffffff
const fmt = formatChunk()

/** Sizes of an RF64 file: of the container, the data, the samples, and of further large chunks. */
function ds64(data: number, samples = 0, table: [string, number][] = []) {
  const body = Buffer.alloc(28 + table.length * 12)
  body.writeBigUInt64LE(BigInt(data), 8)
  body.writeBigUInt64LE(BigInt(samples), 16)
  body.writeUInt32LE(table.length, 24)
  for (const [at, [id, size]] of table.entries()) {
    body.write(id, 28 + at * 12, 'latin1')
    body.writeBigUInt64LE(BigInt(size), 32 + at * 12)
  }
  return chunk('ds64', body)
}
const rf64 = { container: 'RF64', size: LARGE }

const BROKEN = 'WAV 音频数据不完整'
const SIZE_NOTE = 'wav_container_size_mismatch'
const CASES: [string, Buffer, { frames?: number; notes?: string[]; fails?: string }][] = [
  ['plain', wavFile([fmt, chunk('data', 400)]), { frames: 100 }],
  ['format after the data', wavFile([chunk('data', 400), fmt]), { frames: 100 }],
  ['odd chunk in front', wavFile([chunk('LIST', 7), fmt, chunk('data', 400)]), { frames: 100 }],
  [
    'half a block in each of two data chunks',
    wavFile([fmt, chunk('data', 402), chunk('data', 402)]),
    { fails: BROKEN },
  ],
  [
    'streamed',
    wavFile([fmt, chunk('data', 400, LARGE)], { size: LARGE }),
    { frames: 100, notes: ['wav_data_size_unspecified'] },
  ],
  [
    'wrong size of the container',
    wavFile([fmt, chunk('data', 400)], { size: 300 }),
    { frames: 100, notes: [SIZE_NOTE] },
  ],
  ['cut in the data', wavFile([fmt, chunk('data', 400, 800)]), { fails: BROKEN }],
  [
    'cut in a tag behind the data',
    wavFile([fmt, chunk('data', 400), chunk('LIST', 4, 99)]),
    { frames: 100, notes: ['wav_metadata_truncated'] },
  ],
  ['cut in a tag in front of the data', wavFile([fmt, chunk('LIST', 4, 99)]), { fails: BROKEN }],
  [
    'stray bytes at the end',
    Buffer.concat([wavFile([fmt, chunk('data', 400)]), Buffer.alloc(3)]),
    { frames: 100, notes: [SIZE_NOTE, 'wav_trailing_bytes'] },
  ],
  ['no samples', wavFile([fmt, chunk('data', 0)]), { fails: BROKEN }],
  ['not PCM', wavFile([formatChunk({ tag: 0x55 }), chunk('data', 401)]), {}],
  [
    'large form',
    wavFile([ds64(400, 100), fmt, chunk('data', 400, LARGE)], rf64),
    { frames: 100, notes: [SIZE_NOTE] },
  ],
  [
    'large form with a large tag',
    wavFile([ds64(400, 0, [['LIST', 6]]), fmt, chunk('LIST', 6, LARGE), chunk('data', 400, LARGE)], rf64),
    { frames: 100, notes: [SIZE_NOTE] },
  ],
  [
    'large form with another number of samples',
    wavFile([ds64(400, 99), fmt, chunk('data', 400, LARGE)], rf64),
    { fails: BROKEN },
  ],
  ['large form without its sizes', wavFile([fmt, chunk('data', 400, LARGE)], rf64), { fails: BROKEN }],
  [
    'more chunks than any real file has',
    wavFile([fmt, ...Array(8192).fill(chunk('junk', 0)), chunk('data', 400)]),
    { fails: 'WAV 文件头项目过多' },
  ],
]

test('a WAV tells its exact length, or is refused; harmless sloppiness is noted', async () => {
  const path = join(await temporaryFolder(), 'a.wav')
  for (const [name, bytes, { frames, notes = [], fails }] of CASES) {
    await writeFile(path, bytes)
    const reading = declaredAudioData(path, bytes.length)
    if (fails) {
      await expect(reading, name).rejects.toThrow(fails)
      continue
    }
    const facts = await reading
    expect(facts, name).toMatchObject({ kind: 'wav', sampleRate: 8000 })
    expect(facts?.kind === 'wav' && [facts.frames, facts.diagnostics.map(({ code }) => code)], name).toEqual([
      frames,
      notes,
    ])
  }
})

test('a FLAC tells what it was made from', async () => {
  const path = await makeTone(join(await temporaryFolder(), 'a.flac'), { output: '-ac 2' })
  const facts = await declaredAudioData(path, 1_000_000)
  expect(facts).toMatchObject({
    kind: 'flac',
    frames: 44100,
    sampleRate: 44100,
    channels: 2,
    bitsPerSample: 16,
  })
  expect(canVerifyFlacPcm(facts)).toBe(true)
})

test('MPEG frames are measured exactly, and a variable rate is seen behind a tag', async () => {
  const lengths = ['fffb9000', 'fffb9200', 'fff38400', 'fff38600', 'fffb0000', 'fffbf000', 'ffeb9000'].map(
    (header) => mpegFrameAt(Buffer.from(header, 'hex'), 0)?.length,
  )
  expect(lengths).toEqual([417, 418, 192, 193, 0, undefined, undefined])

  const folder = await temporaryFolder()
  const outputs = { 'constant.mp3': '-b:a 128k -write_xing 0', 'variable.mp3': '-q:a 2', 'other.ogg': '' }
  const found = []
  for (const [name, output] of Object.entries(outputs)) {
    found.push(await mpegAudioInfo(await makeTone(join(folder, name), { output }), 1_000_000))
  }
  expect(found).toEqual([{ layer: 3, vbr: false }, { layer: 3, vbr: true }, null])
})
