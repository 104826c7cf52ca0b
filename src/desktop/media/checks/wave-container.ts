import { audioError } from '../../jobs/errors'
import type { CheckNote } from '../store/records'
import type { WavFacts } from './container-facts'
import type { RangeReader } from './positioned-reads'

const MAX_CHUNKS = 8192
const MAX_TABLE_ENTRIES = 8192
/** Stands for a size that is told elsewhere, or not at all. */
const UNSPECIFIED = 0xffffffff
const SUBFORMAT_REST = Buffer.from('00001000800000aa00389b71', 'hex')

const incomplete = () => audioError('WAV 音频数据不完整，请重新获取原文件', 'invalid_audio')
const tooMany = () => audioError('WAV 文件头项目过多，暂时无法完成检查', 'preparation_unavailable')

const text = (bytes: Buffer, at: number) => bytes.toString('latin1', at, at + 4)

export function isWave(head: Buffer): boolean {
  return ['RIFF', 'RF64'].includes(text(head, 0)) && text(head, 8) === 'WAVE'
}

/** The 64-bit sizes of an RF64 file. */
interface LargeSizes {
  data: number
  samples: number
  /** Sizes of further large chunks, by identifier, in their order. */
  table: Map<string, number[]>
}

interface Format {
  sampleRate: number
  blockAlign: number
  isPcm: boolean
  /** As the file has it. */
  body: Buffer
}

/** The samples of a WAV that lie in one piece and can be used as they are. */
export interface WaveSamples {
  /** The body of the format chunk. */
  format: Buffer
  sampleRate: number
  /** Where the first one lies in the file. */
  at: number
  frames: number
  frameBytes: number
}

/**
 * Walks the chunks of a WAV, strictly: what a cut or inconsistent file declares can't be trusted.
 * Only the sloppiness that harms no sample is let pass, with a note.
 */
export async function readWaveFacts(file: RangeReader, head: Buffer): Promise<WavFacts> {
  const container = text(head, 0) as 'RIFF' | 'RF64'
  const isLarge = container === 'RF64'
  const notes = new Map<CheckNote['code'], CheckNote>()
  const note = (entry: CheckNote) => void (notes.has(entry.code) || notes.set(entry.code, entry))
  const compareSize = (declared: bigint) => {
    if (declared + 8n === BigInt(file.size)) return
    const declaredBytes = String(declared + 8n)
    note({ code: 'wav_container_size_mismatch', container, declaredBytes, actualBytes: file.size })
  }

  let sizes: LargeSizes | undefined
  let format: Format | undefined
  const dataLengths: number[] = []
  let firstData = 0
  const declaredSize = head.readUInt32LE(4)
  if (!isLarge && declaredSize !== UNSPECIFIED) compareSize(BigInt(declaredSize))

  const lengthOf = (id: string, field: number, rest: number): number => {
    if (field !== UNSPECIFIED) return field
    if (isLarge) {
      if (!sizes) throw incomplete()
      const length = id === 'data' && dataLengths.length === 0 ? sizes.data : sizes.table.get(id)?.shift()
      if (length === undefined) throw incomplete()
      return length
    }
    if (id !== 'data') throw incomplete()
    note({ code: 'wav_data_size_unspecified' })
    return rest
  }

  let chunks = 0
  for (let at = 12; at < file.size; ) {
    chunks += 1
    if (chunks > MAX_CHUNKS) throw tooMany()
    const chunk = await file.read(at, 8)
    if (chunk.length < 8) {
      if (dataLengths.length === 0) throw incomplete()
      note({ code: 'wav_trailing_bytes' })
      break
    }
    const id = text(chunk, 0)
    const body = at + 8
    const length = lengthOf(id, chunk.readUInt32LE(4), file.size - body)
    if (body + length > file.size) {
      if (dataLengths.length === 0 || ['data', 'fmt ', 'ds64'].includes(id)) throw incomplete()
      note({ code: 'wav_metadata_truncated' })
      break
    }
    if (id === 'ds64' && isLarge) {
      if (sizes) throw incomplete()
      const large = await readLargeSizes(file, body, length)
      compareSize(large.container)
      sizes = large
    } else if (id === 'fmt ') {
      format ??= await readFormat(file, body, length)
    } else if (id === 'data') {
      if (isLarge && !sizes) throw incomplete()
      if (dataLengths.length === 0) firstData = body
      dataLengths.push(length)
    }
    if (length % 2 === 1 && body + length === file.size) note({ code: 'wav_missing_padding' })
    at = body + length + (length % 2)
  }

  const audioBytes = dataLengths.reduce((sum, length) => sum + length, 0)
  if (!format || audioBytes === 0 || (isLarge && !sizes)) throw incomplete()
  const { sampleRate, blockAlign, isPcm, body: formatBody } = format
  const facts: WavFacts = { kind: 'wav', sampleRate, diagnostics: [...notes.values()] }
  if (!isPcm) return facts
  if (dataLengths.some((length) => length % blockAlign !== 0)) throw incomplete()
  const frames = audioBytes / blockAlign
  if (sizes?.samples && sizes.samples !== frames) throw incomplete()
  const samples = { format: formatBody, sampleRate, at: firstData, frames, frameBytes: blockAlign }
  return { ...facts, frames, ...(dataLengths.length === 1 && { samples }) }
}

async function readLargeSizes(
  file: RangeReader,
  at: number,
  length: number,
): Promise<LargeSizes & { container: bigint }> {
  const head = length < 28 ? Buffer.alloc(0) : await file.read(at, 28)
  if (head.length < 28) throw incomplete()
  const count = head.readUInt32LE(24)
  if (count > MAX_TABLE_ENTRIES) throw tooMany()
  if (28 + count * 12 > length) throw incomplete()
  const entries = await file.read(at + 28, count * 12)
  if (entries.length < count * 12) throw incomplete()
  const table = new Map<string, number[]>()
  for (let entry = 0; entry < entries.length; entry += 12) {
    const id = text(entries, entry)
    table.set(id, [...(table.get(id) ?? []), Number(entries.readBigUInt64LE(entry + 4))])
  }
  return {
    container: head.readBigUInt64LE(0),
    data: Number(head.readBigUInt64LE(8)),
    samples: Number(head.readBigUInt64LE(16)),
    table,
  }
}

async function readFormat(file: RangeReader, at: number, length: number): Promise<Format> {
  const body = await file.read(at, Math.min(length, 40))
  if (body.length < 16) throw incomplete()
  const tag = body.readUInt16LE(0)
  const isExtensible = tag === 0xfffe && body.length >= 40 && body.subarray(28, 40).equals(SUBFORMAT_REST)
  const encoding = isExtensible ? body.readUInt32LE(24) : tag
  const channels = body.readUInt16LE(2)
  const sampleRate = body.readUInt32LE(4)
  const blockAlign = body.readUInt16LE(12)
  const bits = body.readUInt16LE(14)
  const isPcm = encoding === 1 || encoding === 3
  const isConsistent =
    channels > 0 && sampleRate > 0 && bits > 0 && blockAlign === channels * Math.ceil(bits / 8)
  if (isPcm && !isConsistent) throw incomplete()
  return { sampleRate, blockAlign, isPcm, body }
}
