/*
 * Answers what a page asks for while bringing music in, and ends the imports a page leaves behind.
 * An import is begun under a request id; selecting, inspecting, importing and fetching further
 * batches then run in `inSession`, which passes that session's signal to the work and turns a
 * failure into an answer. Paths from the dialog and paths taken from the page's grants meet in
 * `importChosen`, which either starts batches or queues the whole import. Grants, batches and
 * session resources share the request id, and the last are released only once no work of the
 * session is running.
 */
import { INPUT_EXTENSIONS } from '#shared/media/formats'
import type { AudioFailure, AudioImportResult, ImportRequestOptions } from '#shared/media/records'
import type { Operations } from '../../bridge/gate'
import type { DesktopContext } from '../../context'
import type { HostWindow, PageId } from '../../host/host'
import { abortable } from '../../jobs/cancellation'
import { audioFailure, untilToolGone } from '../../jobs/errors'
import { t } from '../../text/localization'
import type { MediaLibrary } from '../media-library'
import { queueMediaImport } from './import-paths'
import { createAudioImportReporter } from './progress'

type Context = Pick<DesktopContext, 'host' | 'emit' | 'media' | 'importLocations' | 'restartGate'>

/** Runs work inside an import session; its failure is an answer, since the page needs the code. */
export async function inSession<T>(
  { sessions }: MediaLibrary,
  importRequestId: string | undefined,
  work: (signal?: AbortSignal) => Promise<T>,
): Promise<T | AudioFailure> {
  try {
    // Without `await` here a rejection would pass by the `catch` and reach the page as an error
    // instead of an answer.
    return await sessions.run(importRequestId, work)
  } catch (error) {
    await untilToolGone(error)
    return audioFailure(error)
  }
}

/** What the page asks in order to bring music in. */
export function importOperations(context: Context): Operations {
  const { media, importLocations } = context
  const { sessions, batches, grants, tools, checks } = media

  // Each call makes a new reporter, so the spacing of progress messages is kept per operation and
  // not across the batches of one import.
  const reporterFor = (importRequestId?: string) =>
    createAudioImportReporter(
      (progress) => context.emit('ombrixDesktop.onAudioImportProgress', progress),
      importRequestId,
    )
  const importChosen = (
    paths: string[],
    { importRequestId, progressive }: ImportRequestOptions,
    signal?: AbortSignal,
  ): Promise<AudioImportResult> => {
    // Only the first path is remembered, and the import doesn't wait for that.
    void importLocations.remember('audio', paths[0] as string)
    const report = reporterFor(importRequestId)
    const options = { signal, importRequestId }
    return progressive
      ? batches.start(paths, report, options)
      : queueMediaImport(tools, paths, report, options)
  }
  // The fixed kind and the one id put all these phases under one key, so each new phase closes the
  // one before; a `status` closes the new one as well.
  const sessionPhase = (requestId: string, phase: string, status?: string) =>
    tools.timings.transition({ requestId, importRequestId: requestId, kind: 'session', phase, status })

  return {
    'relays.registerDrop': ({ page }, paths) => grants.issue(page, paths),

    'ombrixDesktop.beginAudioImport': (_, { requestId }) => {
      if (context.restartGate.active) throw new Error(t('正在准备迁移，请稍候'))
      // `begin` throws on an invalid or already open id, so it comes before the index batch and
      // the timing, which then stay untouched.
      const session = sessions.begin(requestId)
      checks.indexWriter.beginBatch(requestId)
      sessionPhase(requestId, 'session_begin')
      return session
    },
    'ombrixDesktop.cancelAudioImport': async ({ page }, requestId) => {
      grants.release(page, requestId)
      sessionPhase(requestId, 'session_cancel')
      const answer = await sessions.cancel(requestId)
      batches.retire(requestId)
      // Work that outlasts the wait in `cancel` may still use the session's resources. They are
      // then kept until `finish` finds nothing running; the session itself stays open until then
      // in either case.
      if (answer.safeToContinue) media.releaseSession(requestId)
      return answer
    },
    'ombrixDesktop.finishAudioImport': ({ page }, requestId) => {
      const answer = sessions.finish(requestId)
      // While work is pending nothing is released, and the page has to ask again.
      if (answer.finished) {
        grants.release(page, requestId)
        batches.retire(requestId)
        media.releaseSession(requestId)
        if (answer.canceled) sessionPhase(requestId, 'canceled', 'failed')
        else sessionPhase(requestId, 'ready', 'ok')
      }
      return answer
    },

    'ombrixDesktop.selectAudioFiles': (window, options = {}) =>
      inSession(media, options.importRequestId, async (signal) => {
        // A canceled import doesn't wait for a dialog that is still open.
        const paths = await abortable(pickFiles(context, window), signal)
        // An empty choice must end here, since `importChosen` reads the first path.
        if (paths.length === 0) return { canceled: true, files: [], errors: [] }
        return importChosen(paths, options, signal)
      }),
    'ombrixDesktop.inspectAudioImportPaths': ({ page }, handles, { importRequestId } = {}) =>
      inSession(media, importRequestId, async (signal) => {
        const dropped = grants.take(page, handles, 'audio', importRequestId)
        const roots = await tools.foreign.run('inspectRoots', dropped, { signal })
        if (roots.length === 0) return []
        const paths = roots.map(({ path }) => path)
        // The page gets fresh handles in the `path` field, not the real paths. They are matched by
        // index, so `issue` has to return one for each path, in the same order.
        const fresh = grants.issue(page, paths, importRequestId)
        return roots.map(({ name, isDirectory }, at) => ({ name, isDirectory, path: fresh[at] as string }))
      }),
    'ombrixDesktop.importAudioPaths': ({ page }, handles, options = {}) =>
      inSession(media, options.importRequestId, async (signal) =>
        importChosen(grants.take(page, handles, 'audio', options.importRequestId), options, signal),
      ),
    'ombrixDesktop.nextAudioImportBatch': (_, next) =>
      inSession(media, next.importRequestId, (signal) =>
        batches.next(next, reporterFor(next.importRequestId), {
          signal,
          importRequestId: next.importRequestId,
        }),
      ),
  }
}

/** Without one dialog for files and folders, a small menu, which makes no sound, asks first. */
async function pickFiles({ host, importLocations }: Context, parent: HostWindow): Promise<string[]> {
  let kind: 'both' | 'files' | 'folders' = 'both'
  if (!host.info.features.choosesBoth) {
    const choice = await host.dialogs.choose(parent, [t('选择音乐文件'), t('选择文件夹'), null, t('取消')])
    // The answer is an index into the menu: 0 is files, 1 is folders, and anything else counts as
    // canceled. The window may have closed while the menu was open, so it is checked again before
    // it becomes a dialog's parent.
    if ((choice !== 0 && choice !== 1) || parent.destroyed) return []
    kind = choice === 0 ? 'files' : 'folders'
  }
  return host.dialogs.open({
    parent,
    ...(await importLocations.options('audio')),
    title: t('导入音乐或文件夹'),
    button: t('导入所选内容'),
    kind,
    several: true,
    filters: [
      {
        name: t('音频 / 常见视频（仅提取音轨）'),
        extensions: [...INPUT_EXTENSIONS].map((extension) => extension.slice(1)),
      },
      { name: t('所有文件'), extensions: ['*'] },
    ],
  })
}

/**
 * Counts for each session, and begins after the shorter wait inside `cancel`.
 */
const RETIRE_LIMIT_MS = 30_000

/** A page that reloads, closes or dies never ends its imports: that is done for it. */
export async function endAbandonedImports(media: MediaLibrary, page: PageId): Promise<void> {
  const { sessions, batches, grants } = media
  grants.release(page)
  // Sessions hold no page, so this takes each one that is open. The list is a copy, which lets
  // `finish` delete sessions meanwhile.
  const abandoned = sessions.open
  const settling = abandoned.map(async (requestId) => {
    const { safeToContinue } = await sessions.cancel(requestId)
    batches.retire(requestId)
    // Rejects when the limit passes; `finish` and the release are then skipped for this session,
    // and the caller sees the failure.
    if (!safeToContinue) await sessions.settled(requestId, RETIRE_LIMIT_MS)
    if (sessions.finish(requestId).finished) media.releaseSession(requestId)
  })
  await Promise.all(settling)
}
