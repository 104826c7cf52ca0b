import {
  validFineWaveformDetail,
  validWaveformDetail,
  type WaveformDetail,
} from '#shared/media/waveform-detail'
import { isCanceled, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { fileIdentity, sameFile } from '../file-identity'
import { incompleteFlac } from '../flac/overstated'
import type { FlacFacts } from '../flac/stream-info'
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
import type { AudioCheckRequest } from './check-request'
import { type ContainerFacts, canVerifyFlacPcm, completeFlacPcm, declaredAudioData } from './container-facts'
import { requireWholeLength } from './declared-length'
import { currentRecord, isValidResult, mediaStat } from './media-status'
import { mpegAudioInfo } from './mpeg-frames'
import { holdsVorbis } from './ogg-length'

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

/** The browser would land elsewhere than it is told to: up to half a second in Vorbis, whatever its length. */
export const needsSeekIndex = ({ mpeg, vorbis }: Pick<AudioVerification, 'mpeg' | 'vorbis'>): boolean =>
  vorbis === true || (mpeg?.layer === 3 && mpeg.vbr)

/** Checks a stored file from end to end, or answers from its record while that holds. */
export async function checkStoredAudio(
  media: StoredMedia,
  request: AudioCheckRequest,
  tools: CheckTools,
): Promise<AudioCheckResult> {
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
    if (!mayHaveImproved) return reuse(record, path, before.size, request, isOutdated)
  }

  if (facts === undefined) facts = await declaredAudioData(path, before.size, signal)
  const mpeg = await readMpeg(path, before.size, signal)
  const vorbis = await readVorbis(path, before.size, signal)
  throwIfAborted(signal)
  request.hashPcm = canVerifyFlacPcm(facts)
  request.checkFrames = facts?.kind === 'flac'
  const decoded = await tools.decode(path, request)
  throwIfAborted(signal)
  const { sampleRate, channels } = decoded
  request.enter('native_validating', { sampleRate, channels })
  if (!isValidResult(decoded)) throw audioError('音频处理组件返回无效数据', 'preparation_unavailable')
  if (facts === null) await requireWholeLength(path, before.size, decoded.duration, signal)
  const flacHeaderCorrection = await holdAgainst(facts, decoded, path, request, tools)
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
    ...(vorbis !== undefined && { vorbis }),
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

async function reuse(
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
  const vorbis = record.vorbis === undefined ? await readVorbis(path, size, request.signal) : undefined
  if (vorbis !== undefined) record.vorbis = vorbis
  const cacheUpdated = isOutdated || lacksMpeg || vorbis !== undefined
  return { ...answerOf(record), cacheHit: true, cacheUpdated }
}

/** Holds the decode against what the container declares. */
async function holdAgainst(
  facts: ContainerFacts,
  decoded: AudioDecodeResult,
  path: string,
  request: AudioCheckRequest,
  tools: CheckTools,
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
  const proof = await tools.verifyShortFlac(path, facts, decoded, request)
  throwIfAborted(request.signal)
  return proof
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

/** Undefined for all but Ogg files, and where the file can't be read now: the next check asks again. */
async function readVorbis(path: string, size: number, signal?: AbortSignal): Promise<boolean | undefined> {
  if (!/\.og[ga]$/i.test(path)) return undefined
  try {
    return await holdsVorbis(path, size, signal)
  } catch (error) {
    if (isCanceled(error)) throw error
    return undefined
  }
}

async function readMpeg(path: string, size: number, signal?: AbortSignal): Promise<MpegFacts | null> {
  try {
    return await mpegAudioInfo(path, size, signal)
  } catch (error) {
    if (isCanceled(error)) throw error
    return null
  }
}
