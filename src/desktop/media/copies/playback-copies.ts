import { stat } from 'node:fs/promises'
import { isMediaId } from '#shared/identifiers'
import type { ImportedMedia } from '#shared/media/records'
import { anySignal, throwIfAborted } from '../../jobs/cancellation'
import { audioError, MediaError, untilToolGone } from '../../jobs/errors'
import { deferredError } from '../../jobs/preparation-queue'
import { queuedImportWork } from '../../jobs/queued-work'
import { errorCode } from '../../storage/files'
import { t } from '../../text/localization'
import type { MediaChecks } from '../checks/media-checks'
import { missingMedia } from '../checks/media-status'
import { sameFile } from '../file-identity'
import { importAudioPaths } from '../import/import-paths'
import { noTrace, type Trace } from '../import/timing-record'
import type { MediaTools } from '../media-tools'
import { importedMedia } from '../store/entries'
import type { AudioVerification, MediaEntry, StoredMedia } from '../store/records'
import { type CopyPlan, convert, copyName, fingerprintFor, planFor } from './plans'

export interface CopyRequest {
  signal?: AbortSignal
  importRequestId?: string
  trace?: Trace
}

/** Failures that say nothing about a copy. */
const NOT_THE_COPY = new Set([
  'import_canceled',
  'preparation_deferred',
  'preparation_timeout',
  'native_worker_unavailable',
])

/** Makes copies of stored files that the page can't play or seek as they are, and finds them again. */
export class PlaybackCopies {
  readonly #tools: MediaTools
  readonly #checks: MediaChecks
  readonly #running = new Map<string, Promise<ImportedMedia>>()
  /** Stops the copies that no import session can cancel. */
  #closing = new AbortController()

  constructor(tools: MediaTools, checks: MediaChecks) {
    this.#tools = tools
    this.#checks = checks
  }

  get active(): boolean {
    return this.#running.size > 0
  }

  /** Ends what holds the store's queue; the next request after a close that came to nothing works again. */
  stopForClose(): void {
    this.#closing.abort()
  }

  async prepare(mediaId: unknown, request: CopyRequest = {}): Promise<ImportedMedia> {
    if (!isMediaId(mediaId)) throw audioError('无效的素材引用列表')
    const key = [mediaId, request.importRequestId].join(':')
    const running = this.#running.get(key)
    if (running) return running
    const preparing = this.#queue(mediaId, request).finally(() => this.#running.delete(key))
    this.#running.set(key, preparing)
    return preparing
  }

  async #queue(mediaId: string, request: CopyRequest): Promise<ImportedMedia> {
    if (this.#closing.signal.aborted) this.#closing = new AbortController()
    const closing = request.signal ? undefined : this.#closing.signal
    const signal = anySignal(request.signal, closing)
    const work = new Preparation(this.#tools, this.#checks, { ...request, signal })
    try {
      const copy = await queuedImportWork(this.#tools.store.queue, () => work.run(mediaId), signal)
      throwIfAborted(signal)
      return copy
    } catch (error) {
      await untilToolGone(error)
      throw closing?.aborted ? deferredError() : error
    }
  }
}

/** One request, as a step of the store's queue: it writes directly and never waits for that queue. */
class Preparation {
  readonly #tools: MediaTools
  readonly #checks: MediaChecks
  readonly #request: CopyRequest
  readonly #trace: Trace

  constructor(tools: MediaTools, checks: MediaChecks, request: CopyRequest) {
    this.#tools = tools
    this.#checks = checks
    this.#request = request
    this.#trace = request.trace ?? noTrace
  }

  async run(mediaId: string): Promise<ImportedMedia> {
    const { store, log } = this.#tools
    const { signal } = this.#request
    throwIfAborted(signal)
    const source = store.resolve(mediaId)
    if (!source) throw missingMedia()
    await this.#check(mediaId)
    const check = store.entry(mediaId)?.verification
    if (!check) throw missingMedia()

    const plan = planFor(check)
    const fingerprint = fingerprintFor(check, plan)
    const known = source.playbackFingerprint === fingerprint ? await this.#known(source) : null
    if (known && (await this.#isStillGood(known, check, plan))) {
      await this.#commit([[known.id, { importedAt: new Date().toISOString() }]])
      return importedMedia(store.entry(known.id) ?? known, known.sourceName)
    }

    let made = plan
    let copy: ImportedMedia
    try {
      copy = await this.#produce(source, check, plan)
    } catch (error) {
      const code = errorCode(error) ?? ''
      // A PCM copy may be ready in time where a seek index was not.
      const isFinal = code === 'source_changed' || (NOT_THE_COPY.has(code) && code !== 'preparation_timeout')
      const toolRuns = error instanceof MediaError && error.toolGone
      if (plan.name !== 'remux' || signal?.aborted || isFinal || toolRuns) throw error
      log(t('建立 MP3 精确定位索引失败，改为生成 PCM 播放副本'), error)
      made = convert
      copy = await this.#produce(source, check, convert)
    }
    throwIfAborted(signal)
    const sourceName = copyName(source, made)
    await this.#commit([
      [copy.id, { sourceName, ...(made.formatLabel ? { formatLabel: made.formatLabel } : {}) }],
      [source.id, { playbackId: copy.id, playbackFingerprint: fingerprint }],
    ])
    return importedMedia(store.entry(copy.id) as MediaEntry, sourceName)
  }

  #check(mediaId: string, plan?: CopyPlan) {
    return this.#checks.inspectMediaAsset(mediaId, {
      signal: this.#request.signal,
      requestKey: this.#request.importRequestId,
      onPhase: this.#trace.phase,
      persist: 'by-caller',
      requireContentId: plan?.isExact === true,
    })
  }

  async #known({ playbackId }: StoredMedia): Promise<StoredMedia | null> {
    const copy = this.#tools.store.resolve(playbackId)
    const status = copy && (await stat(copy.path).catch(() => null))
    return status?.isFile() ? copy : null
  }

  /** A copy that fails its check is made again, instead of failing every request for ever. */
  async #isStillGood(copy: StoredMedia, source: AudioVerification, plan: CopyPlan): Promise<boolean> {
    this.#trace.phase('output_recheck')
    try {
      const { needsPreparation, duration } = await this.#check(copy.id, plan)
      return !needsPreparation && (!plan.isExact || duration === source.duration)
    } catch (error) {
      const toolRuns = error instanceof MediaError && error.toolGone
      if (NOT_THE_COPY.has(errorCode(error) ?? '') || toolRuns) throw error
      return false
    }
  }

  async #produce(source: StoredMedia, check: AudioVerification, plan: CopyPlan): Promise<ImportedMedia> {
    const { slot, ffmpegPath, folders } = this.#tools
    const { signal, importRequestId } = this.#request
    this.#trace.phase('compatibility_queue')
    const output = await slot.enqueue(
      () => {
        this.#trace.phase('compatibility_prepare')
        return plan.produce(source, check, { ffmpegPath, tempRoot: folders.recovery, signal })
      },
      { signal },
    )
    try {
      throwIfAborted(signal)
      if (!sameFile(check, await stat(source.path))) {
        throw audioError('兼容处理期间素材发生变化，请重新导入', 'source_changed')
      }
      const { files, errors } = await importAudioPaths(this.#tools, [], undefined, {
        signal,
        importRequestId,
        traced: this.#trace.enabled,
        discovered: { paths: [output.path], errors: [] },
        ours: true,
      })
      const [copy] = files
      if (!copy) throw audioError(errors[0]?.message ?? t('素材检查失败'))
      this.#trace.phase('output_recheck')
      const { needsPreparation, duration } = await this.#check(copy.id, plan)
      if (needsPreparation) throw audioError('音频兼容处理未完成，请重新获取原文件', 'invalid_audio')
      if (plan.isExact && duration !== check.duration) {
        throw audioError('FLAC 播放副本采样时长不一致', 'invalid_audio')
      }
      if (plan.tolerance && Math.abs(duration - check.duration) > plan.tolerance) {
        throw audioError('定位索引副本时长与原文件不一致', 'invalid_audio')
      }
      return copy
    } finally {
      await output.cleanup().catch(() => {})
    }
  }

  async #commit(patches: [string, Partial<MediaEntry>][]): Promise<void> {
    throwIfAborted(this.#request.signal)
    await this.#tools.store.commit(new Map(patches))
  }
}
