import { audioInputArgs } from '../../jobs/audio-input'
import { throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { startAudioProcess } from '../../jobs/tool-process'
import { openMd5, type PcmIntegrity } from '../checks/pcm-peaks'
import { type WavFormat, WavStream } from '../checks/wav-stream'
import type { FlacFacts } from './stream-info'

const TIME_LIMIT_MS = 30 * 60_000
/** A 32-bit float holds every whole number of up to this many bits. */
const EXACT_BITS = 25

const mismatch = (cause?: unknown) =>
  audioError('无法核对 FLAC 的原始音频校验值，请重新获取原文件', 'invalid_audio', cause)

/**
 * The checksum that a FLAC of any width declares of its samples, from one more decode: the usual one
 * gives 16 bits. The float samples of this one are turned back into the encoder's whole numbers.
 */
export async function nativeFlacMd5(
  path: string,
  declared: FlacFacts,
  frames: number,
  { ffmpegPath, signal }: { ffmpegPath: string; signal?: AbortSignal },
): Promise<PcmIntegrity> {
  const { bitsPerSample, channels, sampleRate } = declared
  if (bitsPerSample < 4 || bitsPerSample > 32) throw mismatch()
  const hash = openMd5()
  if (!hash) throw audioError('当前环境无法核对 FLAC 原始音频校验值', 'preparation_unavailable')

  const isExpected = (format: WavFormat) =>
    format.encoding === 'float' &&
    format.bitsPerSample === 32 &&
    format.channels === channels &&
    format.sampleRate === sampleRate &&
    format.blockAlign === 4 * channels
  let passed = 0
  const stream = new WavStream(isExpected, (bytes, { blockAlign }) => {
    passed += bytes.length / blockAlign
    if (passed > frames) throw mismatch()
    hash.update(toNativeSamples(bytes, bitsPerSample))
  })
  const { code } = await startAudioProcess({
    ffmpegPath,
    args: [
      ...'-nostdin -v error -xerror -err_detect crccheck+explode -threads 1'.split(' '),
      ...audioInputArgs(path),
      ...'-map 0:a:0 -map_metadata -1 -vn -sn -dn -threads 1 -filter_threads 1'.split(' '),
      ...'-c:a pcm_f32le -flush_packets 0 -f wav pipe:1'.split(' '),
    ],
    stdio: ['ignore', 'pipe', 'ignore'],
    timeoutMs: TIME_LIMIT_MS,
    signal,
    onStdout: (chunk) => {
      try {
        stream.push(chunk)
      } catch (error) {
        throw mismatch(error)
      }
    },
  }).promise
  throwIfAborted(signal)
  if (code !== 0 || !stream.complete || passed !== frames) throw mismatch()
  const md5 = hash.digest('hex')
  if (bitsPerSample > EXACT_BITS && md5 !== declared.md5) throw mismatch()
  return { format: 'flac-native-le', bitsPerSample, channels, sampleRate, frames, md5 }
}

/** Signed whole numbers in as few bytes as they need, lowest byte first. */
export function toNativeSamples(bytes: Buffer, bitsPerSample: number): Uint8Array {
  const { buffer, byteOffset, length } = bytes.byteOffset % 4 === 0 ? bytes : new Uint8Array(bytes)
  const floats = new Float32Array(buffer, byteOffset, length / 4)
  const fullScale = 2 ** (bitsPerSample - 1)
  const width = Math.ceil(bitsPerSample / 8)
  const samples = new Uint8Array(floats.length * width)
  let at = 0
  for (const float of floats) {
    let sample = float * fullScale
    // The highest samples of such widths are rounded up to 1 on their way.
    if (sample === fullScale && bitsPerSample > EXACT_BITS) sample -= 1
    if (!Number.isInteger(sample) || sample < -fullScale || sample >= fullScale) throw mismatch()
    for (let byte = 0; byte < width; byte++) samples[at++] = sample >> (8 * byte)
  }
  return samples
}
