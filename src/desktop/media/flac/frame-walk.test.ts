import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { makeTone } from '../testing/tones'
import { BrokenFlac } from './broken-flac'
import { crc8, crc16 } from './crc'
import { walkFrames } from './frame-walk'
import { readFlacFacts } from './stream-info'

/** Bits as text, with spaces between the fields. */
function bytesOf(bits: string): number[] {
  const digits = bits.replaceAll(' ', '')
  const whole = digits.padEnd(8 * Math.ceil(digits.length / 8), '0')
  return (whole.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2))
}

const CONSTANT = '0 000000 0 00010010'
/** A linear predictor of order 1 over 16 samples that it meets exactly. */
const linear = (precision: string, shift: string) =>
  `0 100000 0 00000000 ${precision} ${shift} ${'0'.repeat(Number.parseInt(precision, 2) + 1)} 00 0000 0000 ${'1'.repeat(15)}`

interface Frame {
  size?: number
  /** The bytes of its number; by default the frame's place. */
  number?: number[]
  body?: string
}

/** A frame of one channel of 8 bits. */
function frame({ size = 4096, body = CONSTANT, number }: Frame, at: number, isVariable: boolean): Buffer {
  const head = [
    0xff,
    isVariable ? 0xf9 : 0xf8,
    0x70,
    0,
    ...(number ?? [at]),
    (size - 1) >> 8,
    (size - 1) & 255,
  ]
  const bytes = [...head, head.reduce(crc8, 0), ...bytesOf(body)]
  const crc = crc16(0, Uint8Array.from(bytes), 0, bytes.length)
  return Buffer.from([...bytes, crc >> 8, crc & 255])
}

interface Block {
  type: number
  body: Buffer
}

function seekTable(...points: [sample: bigint, offset?: number, size?: number][]): Block {
  const body = Buffer.alloc(points.length * 18)
  for (const [at, [sample, offset = 0, size = 4096]] of points.entries()) {
    body.writeBigUInt64BE(sample, at * 18)
    body.writeBigUInt64BE(BigInt(offset), at * 18 + 8)
    body.writeUInt16BE(size, at * 18 + 16)
  }
  return { type: 3, body }
}
const NO_POINT = 2n ** 64n - 1n

interface Flac {
  frames: Frame[]
  isVariable?: boolean
  /** How many samples more than it holds the file declares. */
  missing?: number
  blocks?: Block[]
  tail?: string
}

async function walk(path: string, { frames, isVariable = false, missing = 1, blocks = [], tail = '' }: Flac) {
  const held = frames.reduce((sum, { size = 4096 }) => sum + size, 0)
  const head = Buffer.alloc(42)
  head.write('fLaC')
  head.writeUInt8(blocks.length > 0 ? 0 : 0x80, 4)
  head.writeUIntBE(34, 5, 3)
  head.writeUInt16BE(16, 8)
  head.writeUInt16BE(4096, 10)
  head.writeUInt32BE((8000 << 12) | (7 << 4), 18)
  head.writeUInt32BE(held + missing, 22)
  const further = blocks.flatMap(({ type, body }, at) => {
    const blockHead = Buffer.alloc(4)
    blockHead.writeUInt32BE(body.length)
    blockHead.writeUInt8(type + (at === blocks.length - 1 ? 0x80 : 0))
    return [blockHead, body]
  })
  const sound = frames.map((each, at) => frame(each, at, isVariable))
  await writeFile(path, Buffer.concat([head, ...further, ...sound, Buffer.from(tail)]))
  return walkFrames({ path, declared: readFlacFacts(head, 0)!, decodedFrames: held })
}

const two = [{}, {}]
const CASES: { name: string; flac: Flac; within?: boolean; refused?: true }[] = [
  { name: 'less than a block too many declared', flac: { frames: two, missing: 1000 }, within: true },
  {
    name: 'more than a block, and no sign of the end',
    flac: { frames: two, missing: 10_000 },
    refused: true,
  },
  {
    name: 'more than a block, behind a short last one',
    flac: { frames: [...two, { size: 1000 }], missing: 10_000 },
    within: false,
  },
  { name: 'a tag at the end', flac: { frames: two, tail: 'TAG' }, refused: true },
  { name: 'a frame lost in the middle', flac: { frames: [{}, { number: [2] }] }, refused: true },
  { name: 'a short block in the middle', flac: { frames: [{}, { size: 1000 }, {}] }, refused: true },
  {
    name: 'blocks of any size, numbered by samples',
    flac: {
      isVariable: true,
      frames: [{ size: 100 }, { size: 300, number: [100] }, { number: [0xc6, 0x90] }],
    },
    within: true,
  },
  {
    name: 'a number in more bytes than it needs',
    flac: { isVariable: true, frames: [{ size: 16 }, { number: [0xc0, 0x90] }] },
    refused: true,
  },
  { name: 'a predictor', flac: { frames: [{ size: 16, body: linear('1110', '01111') }] }, within: true },
  {
    name: 'a negative shift',
    flac: { frames: [{ size: 16, body: linear('1110', '10000') }] },
    refused: true,
  },
  { name: 'no precision', flac: { frames: [{ size: 16, body: linear('1111', '01111') }] }, refused: true },
  {
    name: 'seek points, and places kept for more',
    flac: { frames: two, blocks: [seekTable([0n], [4096n, 12], [NO_POINT], [NO_POINT])] },
    within: true,
  },
  { name: 'a seek point in a frame', flac: { frames: two, blocks: [seekTable([9n])] }, refused: true },
  {
    name: 'a seek point behind an empty place',
    flac: { frames: two, blocks: [seekTable([NO_POINT], [0n])] },
    refused: true,
  },
  { name: 'two seek tables', flac: { frames: two, blocks: [seekTable(), seekTable()] }, refused: true },
  {
    name: 'a seek table with a part of a point',
    flac: { frames: two, blocks: [{ type: 3, body: Buffer.alloc(19) }] },
    refused: true,
  },
  {
    name: 'an unknown block',
    flac: { frames: two, blocks: [{ type: 7, body: Buffer.alloc(0) }] },
    refused: true,
  },
]

test('a file that declares too much is told from one that was cut', async () => {
  const path = join(await temporaryFolder(), 'a.flac')
  for (const { name, flac, within, refused } of CASES) {
    if (refused) await expect(walk(path, flac), name).rejects.toThrow(BrokenFlac)
    else expect(await walk(path, flac), name).toMatchObject({ withinOneFrame: within })
  }
})

test('real recordings are walked to their end, and one wrong bit anywhere is seen', async () => {
  const folder = await temporaryFolder()
  const noise = '-f lavfi -i anoisesrc=d=2:seed=1 -filter_complex [0][1]amix,pan=stereo|c0=c0|c1=0.8*c0'
  const outputs = [
    '-sample_fmt s16',
    '-sample_fmt s32 -frame_size 1000',
    '-sample_fmt s16 -frame_size 65535 -lpc_type fixed',
    '-sample_fmt s16 -ar 12345 -ac 1',
  ]
  for (const [at, output] of outputs.entries()) {
    const path = await makeTone(join(folder, `${at}.flac`), { seconds: 2, with: noise, output })
    const bytes = await readFile(path)
    const declared = readFlacFacts(bytes, 0)!
    const flac = { path, declared, decodedFrames: declared.frames }
    expect(walkFrames(flac).actualFrames, output).toBe(declared.frames)
    for (const share of [0.2, 0.5, 0.8, 1]) {
      const damaged = Buffer.from(bytes)
      damaged[Math.ceil(bytes.length * share) - 1]! ^= 4
      await writeFile(path, damaged)
      expect(() => walkFrames(flac), `${output}, damaged at ${share}`).toThrow(BrokenFlac)
    }
  }
})
