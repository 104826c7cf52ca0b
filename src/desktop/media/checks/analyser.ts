import type { ChildProcess } from 'node:child_process'
import { isAbsolute } from 'node:path'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import { audioInputArgs } from '../../jobs/audio-input'
import { anySignal, isCanceled, throwIfAborted } from '../../jobs/cancellation'
import { audioError, type MediaError } from '../../jobs/errors'
import { OutputTail } from '../../jobs/output-tail'
import { queuedImportWork } from '../../jobs/queued-work'
import { RequestKeys } from '../../jobs/request-keys'
import { startAudioProcess, type ToolOptions } from '../../jobs/tool-process'
import { SerialQueue } from '../../storage/serial-queue'
import { damaged } from './declared-length'
import { type PcmIntegrity, PcmPeaks } from './pcm-peaks'

/** The largest share of damaged packets with which a file can still be mended. */
export const MAX_RECOVERABLE_ERROR_RATE = 0.005

const ERROR_RATE = /Decode error rate ([\d.e+-]+) exceeds maximum 0/
/** With this FFmpeg says that errors were too many; older releases say no more than that. */
const TOO_MANY_ERRORS = 69

export interface AudioDecodeResult {
  duration: number
  waveform: number[]
  detail?: WaveformDetail
  fineDetail?: WaveformDetail
  needsPreparation: boolean
  decodeErrorRate: number
  frames: number
  sampleRate: number
  channels: number
  pcmIntegrity?: PcmIntegrity
}

export interface DecodeOptions {
  signal?: AbortSignal
  /** Requests with the same key share one decode, as do those with neither key nor signal. */
  requestKey?: string
  hashPcm?: boolean
  /**
   * Makes a frame whose checksum is wrong an error. Only for FLAC, whose decoder otherwise lets damage
   * pass as noise; encoders of other formats write such sums wrongly too often.
   */
  checkFrames?: boolean
}

const CHECKING_FRAMES = ['-err_detect:a', 'crccheck+explode']

const closedError = () => audioError('音频分析已关闭', 'preparation_unavailable')

/** Decodes whole files, one at a time, into a pipe: proof that they play to the end, and their levels. */
export class WavWaveformAnalyzer {
  readonly #tool: Pick<ToolOptions, 'ffmpegPath' | 'killGraceMs' | 'timeoutMs'>
  readonly #queue = new SerialQueue()
  readonly #pending = new Map<string, Promise<AudioDecodeResult>>()
  readonly #closing = new AbortController()
  readonly #keys = new RequestKeys()
  /** The running decoder, if any. */
  child: ChildProcess | undefined

  constructor(tool: { ffmpegPath: string; timeoutMs?: number; killGraceMs?: number }) {
    this.#tool = { timeoutMs: 30 * 60_000, ...tool }
  }

  async inspect(path: string, options: DecodeOptions = {}): Promise<AudioDecodeResult> {
    if (this.#closing.signal.aborted) throw closedError()
    if (!isAbsolute(path)) throw audioError('无效的音频素材', 'missing_media')
    throwIfAborted(options.signal)
    const { hashPcm = false, checkFrames = false } = options
    const key = [this.#keys.of(path, options), hashPcm, checkFrames].join('\0')
    const shared = this.#pending.get(key)
    if (shared) return shared
    const signal = anySignal(options.signal, this.#closing.signal)
    const decoding = queuedImportWork(this.#queue, () => this.#decode(path, options, signal), signal)
      .catch((error: MediaError) => {
        if (!isCanceled(error) || options.signal?.aborted || !this.#closing.signal.aborted) throw error
        const closed = closedError()
        if (error.toolGone) closed.toolGone = error.toolGone
        throw closed
      })
      .finally(() => this.#pending.delete(key))
    this.#pending.set(key, decoding)
    return decoding
  }

  /** Ends the running decode and refuses all others, for good. */
  dispose(): void {
    this.#closing.abort()
  }

  async #decode(
    path: string,
    { hashPcm, checkFrames }: DecodeOptions,
    signal?: AbortSignal,
  ): Promise<AudioDecodeResult> {
    const peaks = new PcmPeaks({ hashPcm })
    const input = [...(checkFrames ? CHECKING_FRAMES : []), ...audioInputArgs(path)]
    // Without a flush after each packet the pipe carries large pieces, which saves a third of the time. Without
    // the tool's name in the header they hold whole frames, and need not be joined.
    const output = '-c:a pcm_s16le -flush_packets 0 -fflags +bitexact -f wav pipe:1'.split(' ')
    const { code, errors } = await this.#run(input, 0, output, signal, (chunk) => {
      try {
        peaks.push(chunk)
      } catch (error) {
        throw audioError('音频处理组件返回无效数据', 'preparation_unavailable', error)
      }
    })
    const rate = code === 0 ? 0 : await this.#errorRate(input, code, errors, signal)
    const waveform = peaks.finish()
    const duration = peaks.frames / peaks.sampleRate
    if (!(Number.isFinite(duration) && duration > 0)) {
      throw audioError('音频中没有可播放的数据', 'invalid_audio')
    }
    return {
      duration,
      waveform,
      detail: peaks.detail(),
      fineDetail: peaks.fineDetail(),
      needsPreparation: rate > 0,
      decodeErrorRate: rate,
      frames: peaks.frames,
      sampleRate: peaks.sampleRate,
      channels: peaks.channels,
      pcmIntegrity: peaks.pcmIntegrity(),
    }
  }

  /** The share of damaged packets when it is small enough to be mended; throws for any other failure. */
  async #errorRate(
    input: readonly string[],
    code: number | null,
    errors: string,
    signal?: AbortSignal,
  ): Promise<number> {
    const named = ERROR_RATE.exec(errors)
    const rate = Number(named?.[1])
    if (rate > 0 && rate <= MAX_RECOVERABLE_ERROR_RATE) return rate
    if (!named && code === TOO_MANY_ERRORS) {
      // Releases that don't name the rate are asked whether it is within the limit.
      const again = await this.#run(input, MAX_RECOVERABLE_ERROR_RATE, ['-f', 'null', '-'], signal)
      if (again.code === 0) return MAX_RECOVERABLE_ERROR_RATE
    }
    throw damaged(errors)
  }

  /** One thread for decoding and one for filters; only the first audio stream, as it is. */
  async #run(
    input: readonly string[],
    maxErrorRate: number,
    output: readonly string[],
    signal?: AbortSignal,
    onStdout?: (chunk: Buffer) => void,
  ): Promise<{ code: number | null; errors: string }> {
    const errors = new OutputTail()
    const job = startAudioProcess({
      ...this.#tool,
      args: [
        ...`-hide_banner -nostdin -loglevel error -max_error_rate ${maxErrorRate} -threads 1`.split(' '),
        ...input,
        ...'-map 0:a:0 -vn -sn -dn -map_metadata -1 -threads 1 -filter_threads 1'.split(' '),
        ...output,
      ],
      signal,
      timeoutMessage: '音频完整检查超时，请稍后重试',
      onStdout,
      onStderr: (chunk) => errors.push(chunk),
    })
    this.child = job.child
    try {
      const { code } = await job.promise
      throwIfAborted(signal)
      return { code, errors: String(errors) }
    } finally {
      this.child = undefined
    }
  }
}
