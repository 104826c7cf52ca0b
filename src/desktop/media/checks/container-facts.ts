import { audioError } from '../../jobs/errors'
import { FLAC_HEAD_BYTES, type FlacFacts, hasMd5, readFlacFacts } from '../flac/stream-info'
import type { CheckNote } from '../store/records'
import type { AudioDecodeResult } from './analyser'
import { id3Length } from './id3-tag'
import { readingRanges } from './positioned-reads'
import { isWave, readWaveFacts, type WaveSamples } from './wave-container'

export interface WavFacts {
  kind: 'wav'
  /** Only of PCM formats. */
  frames?: number
  samples?: WaveSamples
  sampleRate: number
  diagnostics: CheckNote[]
}

export type ContainerFacts = WavFacts | FlacFacts | null

/** What the container says of its sound, for those kinds whose word can be held against the decode. */
export function declaredAudioData(path: string, size: number, signal?: AbortSignal): Promise<ContainerFacts> {
  if (!Number.isSafeInteger(size) || size < 0) {
    return Promise.reject(audioError('素材大小超出可安全检查的范围', 'preparation_unavailable'))
  }
  return readingRanges(path, size, signal, async (file) => {
    const head = await file.read(0, FLAC_HEAD_BYTES)
    if (isWave(head)) return readWaveFacts(file, head)
    const startsAt = id3Length(head)
    return readFlacFacts(startsAt > 0 ? await file.read(startsAt, FLAC_HEAD_BYTES) : head, startsAt)
  })
}

/** The decoder gives 16-bit samples, so only a FLAC of that width can be held to its checksum. */
export function canVerifyFlacPcm(facts: ContainerFacts): facts is FlacFacts {
  return (
    facts?.kind === 'flac' &&
    facts.bitsPerSample === 16 &&
    facts.frames > 0 &&
    facts.sampleRate > 0 &&
    hasMd5(facts)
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
