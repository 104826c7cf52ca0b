/*
 * Makes a WAV from a FLAC whose decode reported errors, and hands it over only if its samples hash
 * to the MD5 that the FLAC declares. The recorded check must first allow such a copy and still
 * belong to the file on the disk. A helper then writes the WAV into a work folder, the header is
 * walked chunk by chunk to find the samples, and the file is hashed from there to its end. The
 * source is compared with its record once more afterwards, since it could change during a long
 * run.
 */
import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { abortable, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { type WorkFile, withOutput } from '../../jobs/work-folders'
import { MAX_RECOVERABLE_ERROR_RATE } from '../checks/analyser'
import { canVerifyFlacPcm, declaredAudioData } from '../checks/container-facts'
import { readingRanges } from '../checks/positioned-reads'
import { PLAIN_SOUND, type ProducerOptions, runHelper } from '../copies/producers'
import { sameFile } from '../file-identity'
import type { AudioVerification } from '../store/records'
import type { FlacFacts } from './stream-info'

const HEAD_BYTES = 4096
const PIECE_BYTES = 256 * 1024
const SMALLEST_WAV = 44
/** Stands in the 32-bit size fields of a file that outgrows them. */
const LARGE = 0xffffffff
const PCM_SUBFORMAT = Buffer.from('0100000000001000800000aa00389b71', 'hex')

function requireProof(condition: boolean): asserts condition {
  if (!condition) throw audioError('兼容副本未通过原始 FLAC 音频校验，请重新获取素材', 'invalid_audio')
}

/**
 * The sound of a 16-bit FLAC as WAV, for one whose decode complained although all samples came out
 * right. Nothing is mended: the copy counts only when its samples have the checksum of the source.
 */
export async function verifiedFlacForPlayback(
  source: string,
  check: AudioVerification,
  options: ProducerOptions,
): Promise<WorkFile> {
  const { tempRoot, ffmpegPath, signal } = options
  throwIfAborted(signal)
  requireProof([source, ffmpegPath].every(isAbsolute))
  const proof = check.diagnostics?.find(({ code }) => code === 'flac_pcm_verified_decode_error')
  const rate = check.decodeErrorRate
  requireProof(proof?.code === 'flac_pcm_verified_decode_error' && proof.checksum === 'md5')
  // A rate of exactly 0 is refused like one above the limit: a file that decoded without errors
  // takes no part in this.
  requireProof(!check.needsPreparation && rate > 0 && rate <= MAX_RECOVERABLE_ERROR_RATE)
  requireProof(!check.flacHeaderCorrection)
  const requireUnchanged = async () => {
    const status = await abortable(stat(source), signal)
    if (!status.isFile() || !sameFile(check, status)) {
      throw audioError('兼容处理期间素材发生变化，请重新导入', 'source_changed')
    }
  }
  await requireUnchanged()
  const declared = await declaredAudioData(source, check.size, signal)
  requireProof(canVerifyFlacPcm(declared) && declared.frames === proof.frames)
  // The equality is exact, so the recorded duration must come from the same division: 441000
  // frames at 44100 Hz give 10.
  requireProof(check.duration === declared.frames / declared.sampleRate)

  const output = { root: tempRoot, prefix: 'compatible-', fileName: 'audio.wav', signal } as const
  return withOutput(output, async (path, room) => {
    await runHelper(
      [
        ...'-hide_banner -nostdin -loglevel error -max_error_rate 0.005 -threads 1'.split(' '),
        ...'-protocol_whitelist file -format_whitelist flac -f flac -i'.split(' '),
        source,
        ...PLAIN_SOUND,
        ...'-threads 1 -c:a pcm_s16le -rf64 auto -f wav'.split(' '),
      ],
      { path, room },
      { timeoutMs: 30 * 60_000, ...options, timeoutMessage: '音频兼容处理超时，请稍后重试' },
    )
    room.require((await stat(path)).size)
    await verifyPcmWave(path, declared, signal)
    await requireUnchanged()
  })
}

/** Holds a finished copy against what the FLAC declares of its samples. */
async function verifyPcmWave(path: string, source: FlacFacts, signal?: AbortSignal): Promise<void> {
  const { size } = await abortable(stat(path), signal)
  await readingRanges(path, size, signal, async (file) => {
    const hash = createHash('md5')
    // Hashing starts at the first sample, because the header is no part of the checksum.
    let at = pcmOffset(await file.read(0, HEAD_BYTES), size, source)
    while (at < size) {
      const piece = await file.read(at, PIECE_BYTES)
      // An empty piece would leave the position where it is, and the loop would not end.
      requireProof(piece.length > 0)
      hash.update(piece)
      at += piece.length
    }
    requireProof(hash.digest('hex') === source.md5)
  })
  throwIfAborted(signal)
}

/** Where the samples begin in a WAV that holds them and nothing else. */
export function pcmOffset(head: Buffer, size: number, source: FlacFacts): number {
  requireProof(size >= SMALLEST_WAV && head.length >= SMALLEST_WAV)
  const name = (at: number) => head.toString('latin1', at, at + 4)
  const isLarge = name(0) === 'RF64'
  // Two bytes for each sample: 44100 stereo frames make 176400 bytes. Behind a plain header of 44
  // bytes the file has 176444, and its size field reads 176436.
  const pcmBytes = source.frames * source.channels * 2
  requireProof((isLarge || name(0) === 'RIFF') && name(8) === 'WAVE')
  requireProof(head.readUInt32LE(4) === (isLarge ? LARGE : size - 8))
  let hasFormat = false
  let hasSizes = false
  // The walk stays within the head that was read, so a header whose data chunk begins beyond it
  // ends in the refusal after the loop.
  for (let at = 12; at + 8 <= head.length; ) {
    const id = name(at)
    const length = head.readUInt32LE(at + 4)
    const bodyAt = at + 8
    if (id === 'data') {
      // The format must come before the samples, and a ds64 chunk must have been met exactly when
      // the file is RF64.
      requireProof(hasFormat && hasSizes === isLarge && length === (isLarge ? LARGE : pcmBytes))
      // The samples must reach the very end of the file, so that hashing up to there takes in
      // nothing else.
      requireProof(bodyAt + pcmBytes === size)
      return bodyAt
    }
    // A subarray stops at the end of its buffer, so a body shorter than its declared length is one
    // that the head cuts off.
    const body = head.subarray(bodyAt, bodyAt + length)
    requireProof(body.length === length)
    if (id === 'fmt ') {
      requireProof(!hasFormat && isFormatOf(body, source))
      hasFormat = true
    } else if (id === 'ds64') {
      requireProof(isLarge && !hasSizes && length === 28)
      // The 64-bit sizes in order: the file less its first 8 bytes, the bytes of the samples, and
      // the frames. Both lists are compared as joined text.
      const sizes = [0, 8, 16].map((field) => Number(body.readBigUInt64LE(field)))
      requireProof(String(sizes) === String([size - 8, pcmBytes, source.frames]))
      requireProof(body.readUInt32LE(24) === 0)
      hasSizes = true
    } else {
      requireProof(id === 'JUNK')
    }
    // Chunks begin at even offsets: a body of 27 bytes is followed by one byte of padding.
    at = bodyAt + length + (length % 2)
  }
  requireProof(false)
}

function isFormatOf(body: Buffer, { channels, sampleRate }: FlacFacts): boolean {
  if (body.length < 16) return false
  const tag = body.readUInt16LE(0)
  const isExtensible =
    tag === 0xfffe &&
    body.length >= 40 &&
    body.readUInt16LE(16) >= 22 &&
    body.readUInt16LE(18) === 16 &&
    body.subarray(24, 40).equals(PCM_SUBFORMAT)
  return (
    (tag === 1 || isExtensible) &&
    body.readUInt16LE(2) === channels &&
    body.readUInt32LE(4) === sampleRate &&
    body.readUInt32LE(8) === sampleRate * channels * 2 &&
    body.readUInt16LE(12) === channels * 2 &&
    body.readUInt16LE(14) === 16
  )
}
