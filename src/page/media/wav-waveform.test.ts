import { expect, test } from 'vitest'
import { ManualClock } from '../testing/clock'
import { readWavWaveform } from './wav-waveform'

interface Wav {
  container?: string
  tag?: number
  bits?: number
  channels?: number
  /** -1 to 1, the channels of a frame behind each other. */
  samples?: readonly number[]
  /** Replaces the size that the sound says of itself. */
  size?: number
  before?: readonly [id: string, body: Uint8Array][]
  /** Bytes after the 16 of every format. */
  extension?: Uint8Array
}

const GUID_REST = [0, 0, 0, 0, 16, 0, 128, 0, 0, 170, 0, 56, 155, 113]

function extensible(tag: number, validBits: number): Uint8Array {
  const bytes = new Uint8Array(24)
  const view = new DataView(bytes.buffer)
  view.setUint16(0, 22, true)
  view.setUint16(2, validBits, true)
  view.setUint16(8, tag, true)
  bytes.set(GUID_REST, 10)
  return bytes
}

function wav({
  container = 'RIFF',
  tag = 1,
  bits = 16,
  channels = 1,
  samples = [],
  ...rest
}: Wav): Uint8Array<ArrayBuffer> {
  const little = container !== 'RIFX'
  const number = (value: number, width: number, float = false) => {
    const view = new DataView(new ArrayBuffer(8))
    if (float) width === 4 ? view.setFloat32(0, value, little) : view.setFloat64(0, value, little)
    else if (width === 1) view.setUint8(0, value)
    else if (width === 2) view.setUint16(0, value, little)
    else if (width === 4) view.setUint32(0, value, little)
    else {
      view.setInt32(0, little ? value : value << 8, little)
    }
    return [...new Uint8Array(view.buffer, 0, width)]
  }
  const text = (id: string) => [...id].map((letter) => letter.charCodeAt(0))
  const chunk = (id: string, body: Iterable<number>, size?: number) => {
    const bytes = [...body]
    return [...text(id), ...number(size ?? bytes.length, 4), ...bytes, ...(bytes.length % 2 ? [0] : [])]
  }
  const width = bits / 8
  const isFloat = tag === 3 || (tag === 0xfffe && rest.extension?.[8] === 3)
  const sound = samples.flatMap((sample) => {
    if (isFloat) return number(sample, width, true)
    return number(bits === 8 ? 128 + sample * 128 : Math.round(sample * 2 ** (bits - 1)), width)
  })
  const format = [tag, channels].flatMap((value) => number(value, 2))
  format.push(...number(8000, 4), ...number(8000 * channels * width, 4))
  format.push(...number(channels * width, 2), ...number(bits, 2), ...(rest.extension ?? []))
  return Uint8Array.from([
    ...text(container),
    ...number(0, 4),
    ...text('WAVE'),
    ...(rest.before ?? []).flatMap(([id, body]) => chunk(id, body)),
    ...chunk('fmt ', format),
    ...chunk('data', sound, rest.size),
  ])
}

/** In pieces that break wherever they like. */
function streamed(bytes: Uint8Array<ArrayBuffer>, declared = bytes.length) {
  let at = 0
  const seen = { canceled: false }
  const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(controller) {
      const piece = bytes.slice(at, at + 7)
      at += 7
      if (piece.length > 0) controller.enqueue(piece)
      else controller.close()
    },
    cancel() {
      seen.canceled = true
    },
  })
  return { response: { body, headers: new Headers({ 'content-length': String(declared) }) }, seen }
}

const read = (bytes: Uint8Array<ArrayBuffer>, bins = 4, declared?: number) =>
  readWavWaveform(streamed(bytes, declared).response, new ManualClock(), bins)

const HALF_THEN_FULL = [0.25, -0.25, 0.5, -1]
const PEAKS = [0.25, 0.25, 0.5, 1]

function ds64(bytes: number): [string, Uint8Array] {
  const body = new Uint8Array(28)
  new DataView(body.buffer).setUint32(8, bytes, true)
  return ['ds64', body]
}

test.each<[string, Wav]>([
  ['8 bits', { bits: 8 }],
  ['16 bits', { bits: 16 }],
  ['24 bits', { bits: 24 }],
  ['24 bits, big end first', { bits: 24, container: 'RIFX' }],
  ['32 bits', { bits: 32 }],
  ['floating point', { bits: 32, tag: 3 }],
  ['extensible floating point of 64 bits', { bits: 64, tag: 0xfffe, extension: extensible(3, 64) }],
  ['a chunk of odd size in front', { before: [['LIST', new Uint8Array(3)]] }],
  ['a long form', { container: 'RF64', size: 0xffffffff, before: [ds64(8)] }],
])('the waveform of a WAV with %s', async (_name, wave) => {
  expect(await read(wav({ samples: HALF_THEN_FULL, ...wave }))).toEqual(PEAKS)
})

test.each<[string, Wav]>([
  ['a stream that does not know its size', { size: 0xffffffff }],
  ['a compressed format', { tag: 85 }],
  ['more valid bits than there are', { tag: 0xfffe, extension: extensible(1, 24) }],
  ['a format of somebody else', { tag: 0xfffe, extension: extensible(1, 16).fill(1, 20) }],
])('%s is left to others', async (_name, wave) => {
  expect(await read(wav({ samples: HALF_THEN_FULL, ...wave }))).toBeNull()
})

test('a damaged file fails, and its response is let go of', async () => {
  const whole = wav({ samples: HALF_THEN_FULL })
  await expect(read(whole.slice(0, -3), 4, whole.length)).rejects.toThrow('WAV 文件不完整')
  await expect(read(whole, 4, whole.length - 3)).rejects.toThrow('WAV 音频数据不完整')
  await expect(read(wav({ samples: HALF_THEN_FULL, size: 7 }))).rejects.toThrow('WAV 音频数据不完整')
  const { response, seen } = streamed(wav({ tag: 85, samples: HALF_THEN_FULL }))
  await readWavWaveform(response, new ManualClock())
  expect(seen.canceled).toBe(true)
})

test('silence, nothing at all, and samples that are no numbers', async () => {
  expect(await read(wav({}))).toEqual([])
  expect(await read(wav({ samples: [0] }), 3)).toEqual([0, 0, 0])
  expect(await read(wav({ tag: 3, bits: 32, samples: [Number.POSITIVE_INFINITY, 0.5] }), 2)).toEqual([0, 1])
})

test('bins keep their frames across the blocks in which a long file is read', async () => {
  const frames = 70_000
  const samples = Array.from({ length: frames }, (_, at) => (at === 40_000 ? 1 : 0.5))
  const levels = await read(wav({ samples }), 7)
  expect(levels).toEqual([0.5, 0.5, 0.5, 0.5, 1, 0.5, 0.5])
})
