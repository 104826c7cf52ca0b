/*
 * Carries discovered files through looking, sound extraction for videos, hashing and copying into
 * the store, and reports progress at each stage. Files go one by one; each result waits in a
 * staged map and is written to the index in a single commit. A failing file becomes an entry in
 * the error list and the next one follows, while a cancellation ends the loop but not the commit.
 * Outside callers enter through the queue, which keeps imports from overlapping with other steps
 * of the store.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import { AUDIO_TYPES, VIDEO_EXTENSIONS } from '#shared/media/formats'
import type {
  AudioImportError,
  AudioImportResult,
  AudioImportStage,
  ImportedMedia,
} from '#shared/media/records'
import { look } from '../../foreign/look'
import { isCanceled, throwIfAborted } from '../../jobs/cancellation'
import { untilToolGone } from '../../jobs/errors'
import { queuedImportWork } from '../../jobs/queued-work'
import { DISK_FULL, isDiskFull } from '../../storage/write-failure'
import { t } from '../../text/localization'
import type { MediaTools } from '../media-tools'
import { importedMedia } from '../store/entries'
import { type FileReading, OWN_FILES } from '../store/import-files'
import type { MediaEntry } from '../store/records'
import { takeIn } from '../store/take-in'
import { type Discovery, extensionOf } from './discovery'
import type { ReportProgress } from './progress'
import { noTrace, type Trace } from './timing-record'
import { extractVideoAudio } from './video-sound'

export interface ImportOptions {
  signal?: AbortSignal
  importRequestId?: string
  /** Whether the timing log follows each file. */
  traced?: boolean
  /** What is to be imported, when that is known already. */
  discovered?: Pick<Discovery, 'paths' | 'errors'>
  /** The files are work files of ours, to be moved into the store. */
  ours?: boolean
  /** Under which names they are known, in the order of their paths. */
  names?: readonly string[]
}

export function discover(
  tools: MediaTools,
  paths: readonly unknown[],
  options: ImportOptions,
): Promise<Discovery> {
  const trace = options.traced ? traceOf(tools, 'discovering', options) : noTrace
  const finding = tools.foreign.run('findMusic', paths, { signal: options.signal })
  // Both outcomes close the trace. The caller gets the search itself, so a failure still reaches
  // it, and this side branch does not reject because of it.
  finding.then(() => trace.finish(), trace.finish)
  return finding
}

const traceOf = (tools: MediaTools, phase: string, { importRequestId }: ImportOptions): Trace =>
  tools.timings.begin({ requestId: randomUUID(), importRequestId, kind: 'import', phase })

/**
 * Brings files into the store, one after the other, and records them all in one write at the end;
 * that write comes also after a cancellation, so what is done is kept. Only inside a step of the
 * store's queue.
 */
export async function importAudioPaths(
  tools: MediaTools,
  chosen: readonly unknown[],
  report: ReportProgress = () => {},
  options: ImportOptions = {},
): Promise<AudioImportResult> {
  const { store, log } = tools
  const { signal } = options
  throwIfAborted(signal)
  if (!options.discovered) report({ phase: 'discovering', startedAt: Date.now() })
  const { paths, errors: found } = options.discovered ?? (await discover(tools, chosen, options))
  const total = paths.length
  const files: ImportedMedia[] = []
  // Copied, because failures of single files are added, and the list that was handed in must stay
  // as it was.
  const errors: AudioImportError[] = [...found]
  const { foreign } = tools
  // Work files of ours are looked at directly; paths from outside go through the foreign runner,
  // which also gets the signal.
  const lookAt = (path: string) => (options.ours ? look(path) : foreign.run('look', path, { signal }))
  // Patches not yet in the index, by media id. They are handed to each later file too, so that its
  // intake can see what this import has already brought.
  const staged = new Map<string, Partial<MediaEntry>>()

  const foreignReading: FileReading = {
    hash: (file, work) => foreign.run('hash', file, work),
    copy: (request, work) => foreign.run('copy', request, work),
  }

  async function importOne(path: string, done: number): Promise<void> {
    throwIfAborted(signal)
    const trace = options.traced ? traceOf(tools, 'copying', options) : noTrace
    // Names belong to paths by position, so both lists must have the same order.
    const given = options.names?.[done] ?? basename(path)
    let isVideo = false
    let cleanup: (() => Promise<void>) | undefined
    let startedAt = 0
    let stage: AudioImportStage = 'copying'
    // Each stage restarts the clock, and the progress of bytes further down reuses the stage and
    // start time set here.
    const enter = (next: AudioImportStage) => {
      stage = next
      startedAt = Date.now()
      report({ phase: 'copying', stage, startedAt, done, total, fileName: given })
    }
    const fail = (code: AudioImportError['code'], message: string) =>
      errors.push({ fileName: given, code, message: t(message) })

    enter('copying')
    try {
      let status = await lookAt(path)
      const source = status.path
      isVideo = VIDEO_EXTENSIONS.has(extensionOf(source))
      let audio = { path: source, name: given }
      if (isVideo) {
        enter('extracting')
        trace.phase('extracting', { fileName: given })
        // The extraction waits for its turn in the shared slot. The signal is passed twice: to the
        // waiting and to the work itself.
        const sound = await tools.slot.enqueue(
          () =>
            extractVideoAudio(source, {
              foreign,
              ffmpegPath: tools.ffmpegPath,
              tempRoot: tools.folders.extraction,
              signal,
            }),
          { signal },
        )
        // Kept outside the try block, so that the finally part can remove the work folder however
        // the file ends.
        cleanup = sound.cleanup
        audio = { path: sound.path, name: sound.fileName }
        // From here on the extracted sound is the file to import, so its own status has to replace
        // that of the video.
        status = await look(sound.path)
      }
      const extension = extensionOf(audio.name)
      const mimeType = AUDIO_TYPES[extension]
      // Returning from inside the try still runs the finally part, so cleanup and the progress
      // step are not skipped.
      if (!mimeType) return void fail('unsupported_type', '不支持此音频格式')
      if (!status.isFile) return void fail('not_file', '拖入内容不是文件')

      enter('hashing')
      const format = extension.slice(1).toUpperCase()
      trace.phase('hashing', { fileName: given, size: status.size, format })
      const ours = isVideo || options.ours === true
      const incoming = { ...audio, status, mimeType, ours }
      // Sound taken from a video counts as ours even when the video does not, and is then read
      // with the reader for own files.
      const { id, patch } = await takeIn(store, staged, incoming, {
        signal,
        reading: ours ? OWN_FILES : foreignReading,
        onCopying: () => {
          enter('copying')
          trace.phase('copying', { fileName: given })
        },
        onProgress: (bytes) =>
          report({
            phase: 'copying',
            stage,
            startedAt,
            done,
            total,
            fileName: given,
            bytes,
            lastProgressAt: Date.now(),
          }),
      })
      staged.set(id, patch)
      // The store does not hold the patch before the commit, so the answer is built from the
      // stored entry with the patch laid over it.
      const entry = { ...store.entry(id), ...patch } as MediaEntry
      files.push({
        ...importedMedia(entry, audio.name),
        ...(trace.enabled ? { diagnosticId: trace.requestId } : {}),
      })
      trace.finish()
    } catch (error) {
      trace.finish(error)
      // The tool must be gone before the work folder is removed or the next file begins.
      await untilToolGone(error)
      // Cancellation is thrown on and ends the import; whatever passes these two checks is an
      // error of this one file.
      throwIfAborted(signal)
      if (isCanceled(error)) throw error
      log(t('导入音频失败：{0}', [given]), error)
      if (isDiskFull(error)) return void fail('import_failed', DISK_FULL)
      // For a video the error's own message is shown if it has one; for other files a general
      // sentence stands in.
      const own = isVideo && error instanceof Error ? error.message : ''
      fail('import_failed', own || (isVideo ? '视频音频提取失败' : '无法复制或读取此音频文件'))
    } finally {
      await cleanup?.().catch((error) => log(t('清理音频提取临时文件失败'), error))
      // A failed file moves the count as well, so the progress reaches the total.
      report({ phase: 'copying', done: done + 1, total })
    }
  }

  try {
    for (const [done, path] of paths.entries()) await importOne(path, done)
  } finally {
    if (staged.size > 0) {
      report({ phase: 'copying', stage: 'index_write', startedAt: Date.now(), done: total, total })
      const trace = options.traced ? traceOf(tools, 'index_write', options) : noTrace
      // A failed commit closes its trace and is thrown on; coming from a finally block, it
      // replaces a cancellation that was under way.
      await store.commit(staged).then(trace.finish.bind(null, undefined), (error) => {
        trace.finish(error)
        throw error
      })
    }
  }
  // A cancellation that came during the last file or the commit is reported only now, after the
  // write.
  throwIfAborted(signal)
  return { canceled: false, files, errors }
}

/** The import as a step of the store's queue: the way in for every caller outside of it. */
export function queueMediaImport(
  tools: MediaTools,
  paths: readonly unknown[],
  report?: ReportProgress,
  options: ImportOptions = {},
): Promise<AudioImportResult> {
  // Tracing is on by default, but only for callers that follow the progress.
  const traced = report !== undefined && options.traced !== false
  if (traced && options.importRequestId) {
    tools.timings.transition({
      requestId: options.importRequestId,
      importRequestId: options.importRequestId,
      kind: 'session',
      phase: 'session_wait',
    })
  }
  return queuedImportWork(
    tools.store.queue,
    () => importAudioPaths(tools, paths, report, { ...options, traced }),
    options.signal,
  )
}
