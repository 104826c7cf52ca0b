import { isAbsolute } from 'node:path'
import {
  validFineWaveformDetail,
  validWaveformDetail,
  type WaveformDetail,
} from '#shared/media/waveform-detail'
import { fileIdentity, sameFile } from '../file-identity'
import { incompleteFlac } from '../flac/overstated'
import type { FlacFacts } from '../flac/stream-info'
import { abortError, isCanceled, throwIfAborted } from '../jobs/cancellation'
import { audioError } from '../jobs/errors'
import {
  type AudioVerification,
  type CheckNote,
  FLAC_PCM_INTEGRITY_VERSION,
  type FlacFrameProof,
  type MpegFacts,
  type StoredMedia,
  VERIFICATION_VERSION,
} from '../store/records'
import { type AudioDecodeResult, MAX_RECOVERABLE_ERROR_RATE } from './analyser'
import { type ContainerFacts, canVerifyFlacPcm, completeFlacPcm, declaredAudioData } from './container-facts'
import { currentRecord, isValidResult, mediaStat, missingMedia } from './media-status'
import { mpegAudioInfo } from './mpeg-frames'

/** Header reads of two checks may overlap; their decodes go one after the other anyway. */
const MAX_ACTIVE_CHECKS = 2

export type ObservePhase = (phase: string, facts?: Record<string, unknown>) => void

export interface AudioCheckOptions {
  signal?: AbortSignal
  requestKey?: string
  background?: boolean
  onPhase?: ObservePhase
}

export interface AudioCheckResult {
  duration: number
  waveform: number[]
  detail?: WaveformDetail
  /** Only from a fresh decode. */
  fineDetail?: WaveformDetail
  needsPreparation: boolean
  needsSeekIndex: boolean
  cacheHit: boolean
  /** The kept record was changed in place, and the index has to be written. */
  cacheUpdated: boolean
  verification: AudioVerification
}

/** One check, shared by all who asked for it; `background` is read live by whatever waits. */
export class AudioCheckRequest {
  phase = 'native_queue'
  background: boolean
  /** The decoder has to give the checksum of all samples. */
  hashPcm = false
  /** The decoder has to hold every frame against its own checksum. */
  checkFrames = false
  readonly mediaId: string
  readonly signal?: AbortSignal
  readonly requestKey?: string
  readonly #observers: ObservePhase[] = []

  constructor(mediaId: string, { signal, requestKey, background }: AudioCheckOptions) {
    this.mediaId = mediaId
    this.signal = signal
    this.requestKey = requestKey
    this.background = background === true
  }

  observe(observer: ObservePhase): void {
    this.#observers.push(observer)
    notify(observer, this.phase)
  }

  enter(phase: string, facts?: Record<string, unknown>): void {
    this.phase = phase
    for (const observer of this.#observers) notify(observer, phase, facts)
  }
}

function notify(observer: ObservePhase, phase: string, facts?: Record<string, unknown>): void {
  try {
    observer(phase, facts)
  } catch {
    // Whoever watches can't disturb the check.
  }
}

export interface CheckTools {
  decode: (path: string, request: AudioCheckRequest) => Promise<AudioDecodeResult>
  /** Proves that a FLAC with fewer samples than it declares lacks none, or throws. */
  verifyShortFlac: (
    path: string,
    declared: FlacFacts,
    decoded: AudioDecodeResult,
    request: AudioCheckRequest,
  ) => Promise<FlacFrameProof>
}

interface Check {
  media: StoredMedia
  key: string
  request: AudioCheckRequest
  result: Promise<AudioCheckResult>
  start: () => void
}

export const needsSeekIndex = ({ mpeg }: Pick<AudioVerification, 'mpeg'>): boolean =>
  mpeg?.layer === 3 && mpeg.vbr

/** Decides of each stored file whether it plays as it is, and keeps the answer in its record. */
export class AudioAssetVerifier {
  readonly #tools: CheckTools
  readonly #checks = new Map<string, Check>()
  readonly #waiting: Check[] = []
  readonly #signalNumbers = new WeakMap<AbortSignal, number>()
  #signals = 0
  #active = 0

  constructor(tools: CheckTools) {
    this.#tools = tools
  }

  async inspect(media: StoredMedia, options: AudioCheckOptions = {}): Promise<AudioCheckResult> {
    if (!isAbsolute(media.path)) throw missingMedia()
    throwIfAborted(options.signal)
    const key = this.#keyOf(media.path, options)
    let check = this.#checks.get(key)
    if (!check) {
      check = this.#queue(media, key, new AudioCheckRequest(media.id, options))
    } else if (!options.background) {
      check.request.background = false
    }
    if (options.onPhase) check.request.observe(options.onPhase)
    this.#startWaiting()
    return check.result
  }

  /** Makes waiting background checks of a file urgent, except those of an import. */
  promote(mediaId: string): number {
    let promoted = 0
    for (const { request } of this.#checks.values()) {
      if (request.mediaId !== mediaId || request.requestKey || !request.background) continue
      if (request.signal?.aborted) continue
      request.background = false
      promoted += 1
    }
    return promoted
  }

  #keyOf(path: string, { requestKey, signal }: AudioCheckOptions): string {
    if (requestKey) return `${path}\0request:${requestKey}`
    if (!signal) return path
    const number = this.#signalNumbers.get(signal) ?? ++this.#signals
    this.#signalNumbers.set(signal, number)
    return `${path}\0signal:${number}`
  }

  #queue(media: StoredMedia, key: string, request: AudioCheckRequest): Check {
    let start = () => {}
    const result = new Promise<AudioCheckResult>((resolve, reject) => {
      const leave = () => {
        this.#waiting.splice(this.#waiting.indexOf(check), 1)
        this.#checks.delete(key)
        reject(abortError(request.signal))
      }
      request.signal?.addEventListener('abort', leave, { once: true })
      start = () => {
        request.signal?.removeEventListener('abort', leave)
        this.#active += 1
        const settled = () => {
          this.#checks.delete(key)
          this.#active -= 1
          this.#startWaiting()
        }
        const checking = Promise.resolve().then(() => this.check(media, request))
        checking.finally(settled).then(resolve, reject)
      }
    })
    const check: Check = { media, key, request, result, start }
    this.#checks.set(key, check)
    this.#waiting.push(check)
    return check
  }

  #startWaiting(): void {
    while (this.#active < MAX_ACTIVE_CHECKS && this.#waiting.length > 0) {
      const urgent = this.#waiting.findIndex(({ request }) => !request.background)
      const [next] = this.#waiting.splice(Math.max(0, urgent), 1)
      next?.start()
    }
  }

  async check(media: StoredMedia, request: AudioCheckRequest): Promise<AudioCheckResult> {
    const { path } = media
    const { signal } = request
    throwIfAborted(signal)
    request.enter('cache_lookup')
    const before = await mediaStat(path, signal)
    const record = currentRecord(media, before)
    const isOutdated =
      record?.needsPreparation === true && record.flacPcmIntegrityVersion !== FLAC_PCM_INTEGRITY_VERSION
    let facts = isOutdated ? await declaredAudioData(path, before.size, signal) : undefined
    if (record && typeof record.needsPreparation === 'boolean') {
      const mayHaveImproved = isOutdated && facts && (canVerifyFlacPcm(facts) || isShort(record, facts))
      if (!mayHaveImproved) return this.#reuse(record, path, before.size, request, isOutdated)
    }

    if (facts === undefined) facts = await declaredAudioData(path, before.size, signal)
    const mpeg = await readMpeg(path, before.size, signal)
    throwIfAborted(signal)
    request.hashPcm = canVerifyFlacPcm(facts)
    request.checkFrames = facts?.kind === 'flac'
    const decoded = await this.#tools.decode(path, request)
    throwIfAborted(signal)
    const { sampleRate, channels } = decoded
    request.enter('native_validating', { sampleRate, channels })
    if (!isValidResult(decoded)) throw audioError('音频处理组件返回无效数据', 'preparation_unavailable')
    const flacHeaderCorrection = await this.#holdAgainst(facts, decoded, path, request)
    const after = await mediaStat(path, signal)
    if (!sameFile(fileIdentity(before), after)) {
      throw audioError('检查期间素材发生变化，请重新导入', 'source_changed')
    }

    const rate = decoded.decodeErrorRate
    const isWaived = rate > 0 && rate <= MAX_RECOVERABLE_ERROR_RATE && completeFlacPcm(facts, decoded)
    const notes: CheckNote[] = facts?.kind === 'wav' ? [...facts.diagnostics] : []
    if (isWaived) {
      notes.push({ code: 'flac_pcm_verified_decode_error', checksum: 'md5', frames: decoded.frames })
    }
    const { detail, fineDetail } = decoded
    const verification: AudioVerification = {
      version: VERIFICATION_VERSION,
      ...fileIdentity(after),
      duration: decoded.duration,
      waveform: decoded.waveform,
      ...(validWaveformDetail(detail) ? { detail } : {}),
      ...(notes.length > 0 ? { diagnostics: notes } : {}),
      mpeg,
      ...(flacHeaderCorrection ? { flacHeaderCorrection } : {}),
      needsPreparation: Boolean(flacHeaderCorrection) || (decoded.needsPreparation && !isWaived),
      decodeErrorRate: rate,
      flacPcmIntegrityVersion: FLAC_PCM_INTEGRITY_VERSION,
    }
    return {
      ...answerOf(verification),
      ...(validFineWaveformDetail(fineDetail) ? { fineDetail } : {}),
      cacheHit: false,
      cacheUpdated: false,
    }
  }

  async #reuse(
    record: AudioVerification,
    path: string,
    size: number,
    request: AudioCheckRequest,
    isOutdated: boolean,
  ): Promise<AudioCheckResult> {
    request.enter('native_cache')
    const lacksMpeg = record.mpeg === undefined
    if (isOutdated) record.flacPcmIntegrityVersion = FLAC_PCM_INTEGRITY_VERSION
    if (lacksMpeg) record.mpeg = await readMpeg(path, size, request.signal)
    return { ...answerOf(record), cacheHit: true, cacheUpdated: isOutdated || lacksMpeg }
  }

  /** Holds the decode against what the container declares. */
  async #holdAgainst(
    facts: ContainerFacts,
    decoded: AudioDecodeResult,
    path: string,
    request: AudioCheckRequest,
  ): Promise<FlacFrameProof | undefined> {
    if (facts?.kind === 'wav' && facts.frames) {
      if (decoded.sampleRate !== facts.sampleRate || decoded.frames !== facts.frames) {
        throw audioError('WAV 音频数据不完整，请重新获取原文件', 'invalid_audio')
      }
    }
    if (facts?.kind !== 'flac' || decoded.frames >= facts.frames) return undefined
    if (decoded.sampleRate !== facts.sampleRate || decoded.needsPreparation || decoded.decodeErrorRate) {
      throw incompleteFlac()
    }
    const proof = await this.#tools.verifyShortFlac(path, facts, decoded, request)
    throwIfAborted(request.signal)
    return proof
  }
}

function answerOf(verification: AudioVerification) {
  const { duration, waveform, detail, needsPreparation } = verification
  return {
    duration,
    waveform,
    ...(validWaveformDetail(detail) ? { detail } : {}),
    needsPreparation,
    needsSeekIndex: needsSeekIndex(verification),
    verification,
  }
}

/** Whether an earlier release measured less of a FLAC than its header declares. */
function isShort(record: AudioVerification, facts: ContainerFacts): boolean {
  return facts?.kind === 'flac' && facts.frames > Math.round(record.duration * facts.sampleRate)
}

async function readMpeg(path: string, size: number, signal?: AbortSignal): Promise<MpegFacts | null> {
  try {
    return await mpegAudioInfo(path, size, signal)
  } catch (error) {
    if (isCanceled(error)) throw error
    return null
  }
}
