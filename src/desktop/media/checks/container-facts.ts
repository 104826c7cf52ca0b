import { audioError } from '../jobs/errors'
import type { CheckNote } from '../store/records'
import type { AudioDecodeResult } from './analyser'
import { readingRanges } from './positioned-reads'
import { isWave, readWaveFacts } from './wave-container'

export interface WavFacts {
  kind: 'wav'
  /** Only of PCM formats. */
  frames?: number
  sampleRate: number
  diagnostics: CheckNote[]
}

/** What the first block of a FLAC declares. */
export interface FlacFacts {
  kind: 'flac'
  /** 0 when the encoder did not know it. */
  frames: number
  sampleRate: number
  channels: number
  bitsPerSample: number
  md5: string
}

export type ContainerFacts = WavFacts | FlacFacts | null

const HEAD_BYTES = 42

/** What the container says of its sound, for those kinds whose word can be held against the decode. */
export function declaredAudioData(path: string, size: number, signal?: AbortSignal): Promise<ContainerFacts> {
  if (!Number.isSafeInteger(size) || size < 0) {
    return Promise.reject(audioError('素材大小超出可安全检查的范围', 'preparation_unavailable'))
  }
  return readingRanges(path, size, signal, async (file) => {
    const head = await file.read(0, HEAD_BYTES)
    return isWave(head) ? readWaveFacts(file, head) : readFlacFacts(head)
  })
}

function readFlacFacts(head: Buffer): FlacFacts | null {
  if (head.length < HEAD_BYTES || head.toString('latin1', 0, 4) !== 'fLaC') return null
  if ((head.readUInt8(4) & 0x7f) !== 0 || head.readUIntBE(5, 3) !== 34) return null
  const packed = head.readUInt32BE(18)
  return {
    kind: 'flac',
    sampleRate: packed >>> 12,
    channels: ((packed >>> 9) & 7) + 1,
    bitsPerSample: ((packed >>> 4) & 31) + 1,
    frames: (packed & 15) * 2 ** 32 + head.readUInt32BE(22),
    md5: head.toString('hex', 26, 42),
  }
}

/** The decoder gives 16-bit samples, so only a FLAC of that width can be held to its checksum. */
export function canVerifyFlacPcm(facts: ContainerFacts): facts is FlacFacts {
  return (
    facts?.kind === 'flac' &&
    facts.bitsPerSample === 16 &&
    facts.frames > 0 &&
    facts.sampleRate > 0 &&
    /^[0-9a-f]{32}$/.test(facts.md5) &&
    !/^0+$/.test(facts.md5)
  )
}

/** Whether a decode gave exactly the recording that the FLAC was made from. */
export function completeFlacPcm(facts: ContainerFacts, decoded: AudioDecodeResult): facts is FlacFacts {
  const pcm = decoded.pcmIntegrity
  return (
    canVerifyFlacPcm(facts) &&
    pcm?.format === 's16le' &&
    pcm.md5 === facts.md5 &&
    pcm.channels === facts.channels &&
    pcm.sampleRate === facts.sampleRate &&
    pcm.frames === facts.frames &&
    decoded.sampleRate === facts.sampleRate &&
    decoded.frames === facts.frames &&
    decoded.duration === facts.frames / facts.sampleRate
  )
}
