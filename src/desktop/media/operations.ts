import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import { mediaAddress } from '#shared/media/address'
import { MAX_IMPORT_COUNT } from '#shared/media/formats'
import type { AssetAnswer, TimingExport } from '#shared/media/records'
import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import type { HostWindow } from '../host/host'
import { audioError } from '../jobs/errors'
import { errorCode } from '../storage/files'
import { t } from '../text/localization'
import { readCachedWaveform } from './checks/media-status'
import { inspectSampleRate } from './checks/sample-rate'
import { importOperations, inSession } from './import/operations'
import { noTrace, type Trace } from './import/timing-record'

type Context = Pick<DesktopContext, 'host' | 'emit' | 'log' | 'media' | 'importLocations' | 'restartGate'>

const MAX_NAMED_MEDIA = MAX_IMPORT_COUNT * 20

/** What the page asks about stored music. It names identifiers and never sees a path. */
export function mediaOperations(context: Context): Operations {
  const { media, log } = context
  const { checks, copies, tools } = media

  const traceOf = (
    kind: string,
    phase: string,
    { diagnosticId, importRequestId }: { diagnosticId?: string; importRequestId?: string },
  ): Trace => {
    if (diagnosticId === undefined) return noTrace
    const notify = (notice: Parameters<typeof context.emit<'ombrixDesktop.onAudioPreparationProgress'>>[1]) =>
      context.emit('ombrixDesktop.onAudioPreparationProgress', notice)
    return tools.timings.begin({ requestId: diagnosticId, importRequestId, kind, phase, notify })
  }

  /** The answer of a request that the page follows by its phases. */
  const answering = async <Asset>(
    trace: Trace,
    failure: string,
    importRequestId: string | undefined,
    work: (signal?: AbortSignal) => Promise<Asset>,
  ): Promise<AssetAnswer<Asset>> => {
    const answer = await inSession(media, importRequestId, async (signal) => {
      try {
        return { ok: true as const, asset: await work(signal) }
      } catch (error) {
        if (errorCode(error) !== 'preparation_deferred') log(t(failure), error)
        throw error
      }
    })
    trace.finish(answer.ok ? undefined : answer.error)
    return answer
  }

  const orNull = async <T>(reading: Promise<T>, failure?: string): Promise<T | null> => {
    try {
      return await reading
    } catch (error) {
      if (failure && errorCode(error) !== 'preparation_deferred') log(t(failure), error)
      return null
    }
  }

  let exporting = false
  return {
    ...importOperations(context),

    'ombrixDesktop.getMediaUrl': (_, mediaId) => (media.resolve(mediaId) ? mediaAddress(mediaId) : null),
    'ombrixDesktop.inspectAudioAsset': (_, mediaId, options = {}) => {
      const trace = traceOf('native', 'native_queue', options)
      const { background, importRequestId } = options
      return answering(trace, '音频完整检查未完成', importRequestId, async (signal) => {
        if (!isMediaId(mediaId)) throw audioError('无效的音频素材', 'missing_media')
        return checks.inspectForPage(mediaId, {
          signal,
          background: background === true,
          requestKey: importRequestId,
          onPhase: trace.phase,
        })
      })
    },
    'ombrixDesktop.promoteAudioInspection': (_, mediaId) => ({ promoted: checks.promote(mediaId) }),
    'ombrixDesktop.prepareAudioPlayback': (_, mediaId, options = {}) => {
      const trace = traceOf('compatibility', 'compatibility_queue', options)
      const { importRequestId } = options
      return answering(trace, '音频兼容处理失败', importRequestId, (signal) =>
        copies.prepare(mediaId, { signal, importRequestId, trace }),
      )
    },
    'ombrixDesktop.prepareLoop': (_, mediaId, originalMediaId) =>
      media.loopSounds.prepare(mediaId, originalMediaId),
    'ombrixDesktop.setAudioPlaybackActive': (_, active, sounding = active) => {
      checks.reportPlayback(active)
      media.sounding.set(sounding)
      return { ok: true }
    },

    'ombrixDesktop.getAudioWaveform': async (_, mediaId, options) => {
      if (!isMediaId(mediaId)) return null
      const background = options?.background === true
      return (await orNull(checks.inspectForPage(mediaId, { background })))?.waveform ?? null
    },
    'ombrixDesktop.getCachedAudioWaveform': async (_, mediaId) => {
      const stored = media.resolve(mediaId)
      return stored && readCachedWaveform(stored)
    },
    'ombrixDesktop.getWaveformDetail': async (_, mediaId) =>
      isMediaId(mediaId) ? orNull(checks.waveformDetailFor(mediaId), '波形细节计算未完成') : null,
    'ombrixDesktop.getFineWaveformDetail': async (_, mediaId, options) =>
      isMediaId(mediaId)
        ? checks.fineWaveforms.get(mediaId, { allowBuild: options?.allowBuild === true })
        : null,
    'ombrixDesktop.getAudioSampleRate': async (_, mediaId) => {
      const stored = media.resolve(mediaId)
      const isPlaying = () => checks.playbackActive
      return stored && orNull(inspectSampleRate(stored.path, { ...tools, isPlaying }))
    },

    'ombrixDesktop.garbageCollectMedia': (_, mediaIds) => {
      if (!Array.isArray(mediaIds) || mediaIds.length > MAX_NAMED_MEDIA) {
        throw new Error(t('无效的素材引用列表'))
      }
      return media.collector.collect(new Set(mediaIds.filter(isMediaId)))
    },

    'ombrixDesktop.recordAudioImportDiagnostic': (_, diagnostic) =>
      tools.timings.transition({ ...diagnostic, kind: 'renderer' }),
    'ombrixDesktop.exportAudioImportDiagnostics': async (window) => {
      if (exporting) return { canceled: true }
      exporting = true
      try {
        return await exportTimings(context, window)
      } finally {
        exporting = false
      }
    },
  }
}

async function exportTimings({ host, media }: Context, parent: HostWindow): Promise<TimingExport> {
  const { timings } = media.tools
  await timings.ready()
  if (timings.empty) return { canceled: true, empty: true }
  const now = new Date().toISOString().replace(/[:.]/g, '-')
  const filePath = await host.dialogs.save({
    parent,
    title: t('导出音频导入耗时记录'),
    defaultPath: join(host.path('desktop'), `Ombrixlive-audio-import-${now}.json`),
    filters: [{ name: 'JSON', extensions: ['json'] }],
  })
  if (!filePath) return { canceled: true }
  await writeFile(filePath, JSON.stringify(timings.snapshot(), null, 2), { mode: 0o600 })
  return { canceled: false, filePath }
}
