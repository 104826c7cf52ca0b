import type { DesktopBridge } from '#shared/bridge/table'
import { mediaAddress, mediaIdOfAddress } from '#shared/media/address'
import type { PlayableAudio } from '#shared/media/compatibility'
import type { AudioAsset } from '#shared/media/records'
import type { Stop } from '#shared/scope'
import type { AudioHost, PageEnv } from '../env'
import {
  checkImportSignal,
  errorCode,
  inspectionError,
  isAudioImportCanceled,
  isUnconfirmedAudioError,
  unwrapAudioResult,
} from './audio-errors'
import { type BrowserProbe, createBrowserProbe } from './browser-probe'
import { type Preparation, PreparationQueue } from './preparation-queue'

const COPY_PROBE_MS = 30_000
/** A start waits no longer than this for the full check before it asks the browser alone. */
const PATIENCE_MS = 50
const UNPLAYABLE = '此音频无法播放，请检查文件格式'
const FINAL_PHASES = new Set(['ready', 'failed', 'canceled'])

/** What a card knows of its file from an earlier check. */
export type KnownAudio = Partial<Pick<PlayableAudio, 'playbackProfile' | 'duration'>>

export interface PreparationProgress {
  readonly requestId: string
  readonly phase: string
  /** When the phase began, milliseconds since the epoch. */
  readonly startedAt: number
  readonly elapsedMs: number
}

export interface InspectionOptions {
  /** May wait while others are served and while sound plays. */
  background?: boolean
  /** An import's checks are its own: shared with nobody, and cancelled with it. */
  importRequestId?: string
  signal?: AbortSignal
  /** Names the file's record in the desktop side's timing log. */
  diagnosticId?: string | undefined
  onProgress?(progress: PreparationProgress): void
}

/** Proves that a source plays from beginning to end, or finds a copy of it that does. */
export interface PlayableAudioChecks {
  inspectPlayableAudio(
    src: string,
    previous?: KnownAudio | null,
    options?: InspectionOptions,
  ): Promise<PlayableAudio>
  /** A check that is waiting in the background is wanted now. */
  promotePlayableAudio(src: string, previous?: KnownAudio | null): void
  /**
   * For a start that waits for a full check, which can take long: after a moment, what the browser alone says of the
   * file, past all queues. Null when that isn't enough.
   */
  askBrowserSoon(src: string, previous: KnownAudio): Promise<PlayableAudio | null>
}

/** The full check's answer, unless the browser says before it that the file plays. */
export async function firstAnswer<Answer>(
  check: Promise<Answer>,
  browser: Promise<Answer | null>,
): Promise<Answer> {
  return (await Promise.race([check, browser])) ?? check
}

export function durationsAgree(browser: number, native: number): boolean {
  return Math.abs(browser - native) <= Math.max(0.3, 0.002 * Math.max(browser, native))
}

const levels = (asset: AudioAsset | null) => ({
  ...(asset?.waveform && { waveform: asset.waveform }),
  ...(asset?.detail && { waveformDetail: asset.detail }),
})

const keyOf = (src: string, previous: KnownAudio | null | undefined, importRequestId?: string) =>
  [
    src,
    previous ? `${previous.playbackProfile ?? ''}:${previous.duration}` : 'new',
    importRequestId ?? 'shared',
  ].join('\n')

export interface CheckHost {
  audio: AudioHost
  env: PageEnv
  desktop?: Pick<DesktopBridge, 'ombrixDesktop'> | undefined
  /** Names the page's engine: what it once played, it plays again. */
  playbackProfile: string
}

export function createPlayableAudioChecks(host: CheckHost): PlayableAudioChecks {
  const probe = createBrowserProbe(host)
  const urgentProbe = createBrowserProbe(host)
  const queue = new PreparationQueue<PlayableAudio>()
  const reports = new WeakMap<Preparation<PlayableAudio>, PhaseReport>()

  return {
    inspectPlayableAudio(src, previous, options = {}) {
      const { background = false, importRequestId, diagnosticId, onProgress } = options
      const signal = importRequestId === undefined ? undefined : options.signal
      const key = keyOf(src, previous, importRequestId)
      const known = queue.find(key)
      if (known) {
        reports.get(known)?.attach(diagnosticId, onProgress)
        if (!background && importRequestId === undefined) known.promote()
        return known.result
      }
      if (signal?.aborted) return Promise.reject(inspectionError('导入已取消', 'import_canceled'))
      const report = new PhaseReport(host, importRequestId)
      report.attach(diagnosticId, onProgress)
      report.phase('renderer_queue')
      const mediaId = mediaIdOfAddress(src)
      const preparation = queue.add(key, {
        priority: background ? 'background' : importRequestId === undefined ? 'interactive' : 'import',
        signal,
        withdrawn: () => report.end('canceled'),
        promoted() {
          if (mediaId && report.last.startsWith('native_')) {
            host.desktop?.ombrixDesktop.promoteAudioInspection(mediaId).catch(() => {})
          }
        },
        async run(preparation) {
          try {
            report.listen()
            const playable = await prepare(
              { ...host, probe, report, signal, importRequestId },
              src,
              previous,
              () => preparation.priority === 'background',
            )
            checkImportSignal(signal)
            report.end('ready')
            return playable
          } catch (error) {
            report.end(isAudioImportCanceled(error) ? 'canceled' : 'failed')
            throw error
          }
        },
      })
      reports.set(preparation, report)
      return preparation.result
    },

    promotePlayableAudio(src, previous) {
      queue.find(keyOf(src, previous))?.promote()
    },

    async askBrowserSoon(src, previous) {
      await new Promise<void>((resolve) => void host.env.timer(PATIENCE_MS, resolve))
      const seconds = await urgentProbe(src).catch(() => 0)
      const duration = previous.duration || seconds
      if (seconds === 0 || !durationsAgree(seconds, duration)) return null
      return { src, duration, playbackProfile: host.playbackProfile, seekIndexPending: true }
    },
  }
}

interface PreparationHost extends CheckHost {
  probe: BrowserProbe
  report: PhaseReport
  signal: AbortSignal | undefined
  importRequestId: string | undefined
}

/** A check that came to no end proves nothing against a card: the page's own engine has the say until a later one. */
const hasNoVerdict = (answer: object): boolean =>
  'error' in answer &&
  isUnconfirmedAudioError(answer.error) &&
  !['preparation_deferred', 'import_canceled'].includes(errorCode(answer.error) ?? '')

/** The full check, then the page's own engine, then a copy for files that the engine refuses. */
async function prepare(
  host: PreparationHost,
  src: string,
  previous: KnownAudio | null | undefined,
  background: () => boolean,
): Promise<PlayableAudio> {
  const { probe, report, signal, importRequestId, playbackProfile } = host
  const desktop = host.desktop?.ombrixDesktop
  const mediaId = mediaIdOfAddress(src)
  const probing = { signal, onPhase: (phase: string) => report.phase(phase) }
  const asked = () => ({ diagnosticId: report.requestId ?? undefined, importRequestId })
  checkImportSignal(signal)

  let asset: AudioAsset | null = null
  if (mediaId && desktop) {
    report.phase('native_queue')
    const answer = await desktop.inspectAudioAsset(mediaId, { background: background(), ...asked() })
    if (!previous || !hasNoVerdict(answer)) asset = unwrapAudioResult(answer)
    checkImportSignal(signal)
  }
  const seekIndexPending = !!previous && asset?.needsSeekIndex !== false
  const checked = mediaId !== null &&
    desktop && {
      ...(asset && { format: asset.formatLabel }),
      ...levels(asset),
      playbackProfile,
      seekIndexPending,
    }

  const { duration: knownDuration = 0, playbackProfile: knownProfile } = previous ?? {}
  const samePlayer = !!knownProfile && knownProfile === playbackProfile && knownDuration > 0
  if (asset?.cacheHit && !asset.needsPreparation && samePlayer) {
    if (durationsAgree(knownDuration, asset.duration)) return { src, duration: knownDuration, ...checked }
  }

  try {
    if (asset?.needsPreparation) throw inspectionError('音频需要兼容准备', 'browser_decode')
    if (asset?.needsSeekIndex && !seekIndexPending) {
      throw inspectionError('音频需要建立精确定位索引', 'browser_decode')
    }
    const duration = await probe(src, probing)
    if (checked && !durationsAgree(duration, asset?.duration ?? (knownDuration || duration))) {
      throw inspectionError('播放时长与完整解码不一致，需要兼容准备', 'browser_decode')
    }
    return { src, duration, ...checked }
  } catch (error) {
    if (errorCode(error) !== 'browser_decode') throw error
    if (!mediaId || !desktop) throw inspectionError(UNPLAYABLE, 'unsupported_audio')
  }

  report.phase('compatibility_queue')
  const copy = unwrapAudioResult(await desktop.prepareAudioPlayback(mediaId, asked()))
  checkImportSignal(signal)
  report.phase('output_recheck')
  const proof = unwrapAudioResult(await desktop.inspectAudioAsset(copy.id, asked()))
  const address = copy.url || mediaAddress(copy.id)
  try {
    return {
      src: address,
      duration: await probe(address, { ...probing, timeoutMs: COPY_PROBE_MS }),
      mediaId: copy.id,
      format: copy.formatLabel ?? copy.extension.replace('.', '').toUpperCase(),
      ...levels(proof),
      playbackProfile,
      seekIndexPending: false,
    }
  } catch (error) {
    throw errorCode(error) === 'browser_decode' ? inspectionError(UNPLAYABLE, 'unsupported_audio') : error
  }
}

/** Tells listeners and the timing log how far a preparation is; silent until somebody wants to know. */
class PhaseReport {
  readonly #host: CheckHost
  readonly #importRequestId: string | undefined
  readonly #madeAt: number
  readonly #listeners = new Set<(progress: PreparationProgress) => void>()
  #progress: { phase: string; startedAt: number } = { phase: '', startedAt: 0 }
  #running = false
  #stopListening: Stop | null = null
  requestId: string | null = null

  constructor(host: CheckHost, importRequestId: string | undefined) {
    this.#host = host
    this.#importRequestId = importRequestId
    this.#madeAt = host.env.wallClock()
  }

  get last(): string {
    return this.#progress.phase
  }

  attach(diagnosticId?: string, listener?: (progress: PreparationProgress) => void): void {
    if (!diagnosticId && !listener) return
    if (listener) this.#listeners.add(listener)
    this.requestId ??= /^[A-Za-z0-9-]{1,80}$/.test(diagnosticId ?? '') ? diagnosticId! : crypto.randomUUID()
    if (this.#running) this.listen()
    if (this.last) this.#tell()
  }

  /** The preparation runs: the desktop side's own phases of it count from now on. */
  listen(): void {
    this.#running = true
    if (!this.requestId || this.#stopListening) return
    const events = this.#host.desktop?.ombrixDesktop
    this.#stopListening =
      events?.onAudioPreparationProgress(({ requestId, phase, startedAt }) => {
        if (requestId === this.requestId && !FINAL_PHASES.has(phase)) this.phase(phase, startedAt)
      }) ?? null
  }

  phase(phase: string, startedAt = this.#host.env.wallClock()): void {
    this.#progress = { phase, startedAt }
    this.#tell()
  }

  end(phase: 'ready' | 'failed' | 'canceled'): void {
    this.phase(phase)
    this.#stopListening?.()
    this.#stopListening = null
    this.#listeners.clear()
  }

  #tell(): void {
    const { requestId } = this
    if (!requestId) return
    const { phase, startedAt } = this.#progress
    const elapsedMs = Math.max(0, this.#host.env.wallClock() - this.#madeAt)
    for (const listener of [...this.#listeners]) listener({ requestId, phase, startedAt, elapsedMs })
    this.#host.desktop?.ombrixDesktop
      .recordAudioImportDiagnostic({
        requestId,
        ...(this.#importRequestId !== undefined && { importRequestId: this.#importRequestId }),
        phase,
        startedAt,
      })
      .catch(() => {})
  }
}
