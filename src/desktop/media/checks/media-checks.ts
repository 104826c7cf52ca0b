import { extname } from 'node:path'
import type { AudioAsset } from '#shared/media/records'
import {
  validFineWaveformDetail,
  validWaveformDetail,
  type WaveformDetail,
} from '#shared/media/waveform-detail'
import { anySignal, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { deferredError } from '../../jobs/preparation-queue'
import { t } from '../../text/localization'
import { fileIdentity, sameFile } from '../file-identity'
import { verifyShortFlac } from '../flac/short-flac'
import type { MediaTools } from '../media-tools'
import { FineWaveformCache } from '../store/fine-waveforms'
import { hashImportFile } from '../store/import-files'
import { DeferredIndexWriter } from '../store/index-writer'
import { type AudioVerification, SONG_LABEL, type StoredMedia } from '../store/records'
import { WavWaveformAnalyzer } from './analyser'
import type { AudioCheckRequest, ObservePhase } from './check-request'
import { needsSeekIndex } from './full-check'
import { mediaStat, missingMedia } from './media-status'
import { holdsMpegFrames } from './mpeg-frames'
import { AudioAssetVerifier } from './verifier'

const CACHE_NOT_SAVED = '保存音频检查缓存失败，下次启动会重新检查'

export interface InspectionOptions {
  signal?: AbortSignal
  requestKey?: string
  /** Read again at the end, since a waiting check can become urgent. */
  background?: boolean
  onPhase?: ObservePhase
  /** Also proves that the bytes are those of the identifier. */
  requireContentId?: boolean
  /**
   * Who writes the record to the index: the deferred writer, this check because its caller holds the
   * store's queue, or the caller with its own commit.
   */
  persist?: 'later' | 'now' | 'by-caller'
}

/** Full checks of stored files and their waveforms, with all that makes them give way to the music. */
export class MediaChecks {
  /** Sound plays, or the show lock is on: what nobody waits for has to wait. */
  playbackActive = false
  readonly indexWriter: DeferredIndexWriter
  readonly fineWaveforms: FineWaveformCache
  readonly #tools: MediaTools
  readonly #analyser: WavWaveformAnalyzer
  readonly #verifier: AudioAssetVerifier
  #fineAnalyser: WavWaveformAnalyzer | undefined
  /** Ends the proofs of short FLACs, which no analyser runs. */
  readonly #closing = new AbortController()
  /** Background checks that no import owns, by file: the ones that can become urgent. */
  readonly #promotable = new Map<string, Set<InspectionOptions>>()

  constructor(tools: MediaTools) {
    const { store, slot, log } = tools
    this.#tools = tools
    this.#analyser = new WavWaveformAnalyzer(tools)
    this.indexWriter = new DeferredIndexWriter({
      write: (covers) =>
        store.queue.run(() => {
          covers()
          return store.write()
        }),
      onError: (error) => log(t(CACHE_NOT_SAVED), error),
    })
    this.fineWaveforms = new FineWaveformCache({
      folder: tools.folders.waveforms,
      resolve: (id) => store.resolve(id),
      build: (media) => slot.enqueue(() => this.#decodeFine(media)),
    })
    const onSlot = <T>(request: AudioCheckRequest, job: () => Promise<T>) =>
      slot.enqueue(job, {
        signal: request.signal,
        priority: () => (request.background ? 0 : 1),
        shouldDefer: () => request.background && this.playbackActive,
      })
    this.#verifier = new AudioAssetVerifier({
      decode: (path, request) => {
        request.enter('native_queue')
        return onSlot(request, () => {
          request.enter('native_decode')
          return this.#analyser.inspect(path, request)
        })
      },
      verifyShortFlac: (path, declared, decoded, request) => {
        const signal = anySignal(request.signal, this.#closing.signal)
        return onSlot(request, () => verifyShortFlac(path, declared, decoded, { ...tools, signal }))
      },
    })
  }

  /** Checks a stored file to its end, or answers from the record while the file is unchanged. */
  async inspectMediaAsset(mediaId: string, options: InspectionOptions = {}): Promise<AudioAsset> {
    const { store } = this.#tools
    const { signal } = options
    throwIfAborted(signal)
    const media = store.resolve(mediaId)
    if (!media) throw missingMedia()
    const result = await this.#verifier.inspect(media, options)
    throwIfAborted(signal)
    const { verification } = result
    const provenNow = await this.#proveContent(media, verification, options)
    const isSong = !result.cacheHit && (await isSongCopy(media, signal))
    const entry = store.entry(mediaId)
    if (entry && (!result.cacheHit || result.cacheUpdated || provenNow)) {
      entry.verification = verification
      if (isSong) entry.formatLabel = SONG_LABEL
      if (provenNow) entry.flacContentIdentity = fileIdentity(verification)
      await this.#persist(options.persist)
    }
    throwIfAborted(signal)
    if (result.fineDetail) {
      this.fineWaveforms.save(mediaId, verification, result.fineDetail).catch(() => {})
    }
    if (options.background && this.playbackActive && result.needsPreparation) throw deferredError()
    return {
      duration: result.duration,
      formatLabel: entry?.formatLabel ?? extname(media.storedName).slice(1).toUpperCase(),
      waveform: result.waveform,
      ...(result.detail ? { detail: result.detail } : {}),
      cacheHit: result.cacheHit,
      needsPreparation: result.needsPreparation,
      needsSeekIndex: needsSeekIndex(verification),
    }
  }

  /** A check for the page, which `promote` finds while it waits in the background. */
  async inspectForPage(mediaId: string, options: InspectionOptions): Promise<AudioAsset> {
    if (!options.background || options.requestKey) return this.inspectMediaAsset(mediaId, options)
    const waiting = this.#promotable.get(mediaId) ?? new Set()
    this.#promotable.set(mediaId, waiting.add(options))
    try {
      return await this.inspectMediaAsset(mediaId, options)
    } finally {
      waiting.delete(options)
      if (waiting.size === 0) this.#promotable.delete(mediaId)
    }
  }

  /** Makes waiting background checks of a file urgent; starts nothing. */
  promote(mediaId: string): number {
    const live = [...(this.#promotable.get(mediaId) ?? [])].filter(({ signal }) => !signal?.aborted)
    if (live.length === 0) return 0
    const waiting = live.filter(({ background }) => background)
    for (const options of waiting) options.background = false
    return Math.max(waiting.length, this.#verifier.promote(mediaId))
  }

  /** The waveform of a file; records of earlier releases get theirs by one more decode. */
  async waveformDetailFor(mediaId: string): Promise<WaveformDetail | null> {
    const { store, slot } = this.#tools
    const media = store.resolve(mediaId)
    const record = media?.verification
    if (!media || !record) return null
    if (validWaveformDetail(record.detail)) return record.detail
    if (!sameFile(record, await mediaStat(media.path))) return null
    const { detail, fineDetail } = await slot.enqueue(() => this.#analyser.inspect(media.path), {
      priority: () => 0,
      shouldDefer: () => this.playbackActive,
    })
    const isCurrent =
      sameFile(record, await mediaStat(media.path)) && store.entry(mediaId)?.verification === record
    if (!isCurrent || !validWaveformDetail(detail)) return null
    record.detail = detail
    this.indexWriter.markDirty()
    if (validFineWaveformDetail(fineDetail)) {
      this.fineWaveforms.save(mediaId, record, fineDetail).catch(() => {})
    }
    return detail
  }

  reportPlayback(active: boolean): void {
    this.playbackActive = active
    if (!active) return
    this.#fineAnalyser?.dispose()
    this.#tools.slot.yieldToPlayback()
  }

  dispose(): void {
    this.#closing.abort()
    this.#analyser.dispose()
    this.#fineAnalyser?.dispose()
  }

  async #persist(by: InspectionOptions['persist'] = 'later'): Promise<void> {
    const { store, log } = this.#tools
    if (by === 'later') this.indexWriter.markDirty()
    if (by === 'now') await store.write().catch((error) => log(t(CACHE_NOT_SAVED), error))
  }

  /**
   * A decode proves that a file plays, not which recording it holds. Corrected FLACs and their copies
   * are bound to their exact bytes as well; true when that was proven anew.
   */
  async #proveContent(
    media: StoredMedia,
    record: AudioVerification,
    { signal, requireContentId }: InspectionOptions,
  ): Promise<boolean> {
    const proven = this.#tools.store.entry(media.id)?.flacContentIdentity
    if (!requireContentId && !proven && !record.flacHeaderCorrection) return false
    if (proven && sameFile(proven, record)) return false
    const digest = await hashImportFile(media.path, { signal })
    if (digest !== media.id || !sameFile(record, await mediaStat(media.path, signal))) {
      throw audioError('已处理的音频发生变化，请重新导入', 'source_changed')
    }
    return true
  }

  async #decodeFine(media: StoredMedia): Promise<WaveformDetail | undefined> {
    if (this.playbackActive) return undefined
    const analyser = new WavWaveformAnalyzer(this.#tools)
    this.#fineAnalyser = analyser
    try {
      return (await analyser.inspect(media.path)).fineDetail
    } finally {
      analyser.dispose()
      this.#fineAnalyser = undefined
    }
  }
}

/** A song's copy that another computer has made comes without its label, by which the page plays it. */
async function isSongCopy({ path, storedName }: StoredMedia, signal?: AbortSignal): Promise<boolean> {
  if (extname(storedName) !== '.m4a') return false
  return holdsMpegFrames(path, (await mediaStat(path, signal)).size, signal)
}
