import { fork } from 'node:child_process'
import { join } from 'node:path'
import { MAX_PROJECTS, type ShowExportPayload } from '#shared/packages/records'
import type { GeneralSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import type { Operations } from '../../bridge/gate'
import type { DesktopContext } from '../../context'
import { queuedImportWork } from '../../jobs/queued-work'
import { validMediaEntry } from '../../media/store/entries'
import { OWN_GROUP } from '../../system/own-group'
import { getLocale, t } from '../../text/localization'
import { buildShowExport } from '../content/build'
import { describeSettings } from '../content/selection'
import { packageFileName } from '../package-files'
import { countAllMusic, showProjectSummary } from '../show-summary'
import { showPackageReporter } from '../transfers/progress'
import type { TransferTasks } from '../transfers/transfer-tasks'
import { chooseTarget } from './choose-target'
import { runShowExportTask, validateExportJson } from './export-task'
import type { MediaSnapshot } from './media-list'
import { projectForExport } from './projection'

type Context = Pick<DesktopContext, 'host' | 'foreign' | 'folders' | 'media' | 'settings'>

/** The shows that the page has sent. */
export function requireProjects(value: unknown): readonly Project[] {
  const projects: unknown[] = Array.isArray(value) ? value : [value]
  const isSound =
    projects.length > 0 &&
    projects.length <= MAX_PROJECTS &&
    projects.every((one) => isRecord(one) && Array.isArray(one.tracks) && Array.isArray(one.categories))
  if (!isSound) throw new Error(t('当前演出项目数据无效'))
  return projects as Project[]
}

function requirePayload(payload: unknown): asserts payload is ShowExportPayload {
  const isSound =
    isRecord(payload) &&
    payload.version === 1 &&
    Number.isInteger(payload.projectCount) &&
    (payload.projectCount as number) >= 1 &&
    (payload.projectCount as number) <= MAX_PROJECTS &&
    typeof payload.firstProjectName === 'string'
  if (!isSound) throw new Error(t('当前演出项目数据无效'))
  validateExportJson(payload.json)
}

/** What the page asks in order to write a show package. */
export function exportOperations(context: Context, transfers: TransferTasks): Operations {
  const { host, foreign, folders, media, settings } = context

  const storedSettings = async () => ({
    outputFx: await settings.get('outputFx'),
    schedule: await settings.get('schedule'),
  })

  const mediaSnapshot = (): MediaSnapshot =>
    Object.fromEntries(
      Object.entries(media.store.files)
        .filter(([id, entry]) => validMediaEntry(id, entry))
        .map(([id, { storedName, sourceName }]) => [id, { id, storedName, sourceName }]),
    )

  let exporting = false
  return {
    'ombrixDesktop.previewShowExport': ({ page }, given, options) =>
      transfers.run(page, options?.transferId, 'show-export-preview', async (task) => {
        const shows = requireProjects(given)
        const { transferId: _, ...rest } = options
        const general = requireGeneral(rest)
        const stored = await storedSettings()
        task.check()
        const content = buildShowExport({ ...stored, projects: shows.map(projectForExport), general })
        const projects = showProjectSummary(content.projects)
        return {
          ...describeSettings(content),
          projects,
          projectCount: projects.length,
          trackCount: countAllMusic(content.projects),
        }
      }),

    'ombrixDesktop.exportShow': (window, payload) =>
      transfers.run(window.page, payload?.transferId, 'show-export', async (task) => {
        requirePayload(payload)
        if (exporting) throw new Error(t('正在导出演出包，请稍候'))
        exporting = true
        try {
          const { signal } = task
          const { projectCount, firstProjectName } = payload
          const filePath = await chooseTarget(
            { dialogs: host.dialogs, foreign },
            {
              parent: window,
              fileName: packageFileName(projectCount === 1 ? firstProjectName : t('演出合集')),
              signal,
            },
          )
          task.check()
          if (!filePath) return { canceled: true }
          const content = await storedSettings()
          // What is being brought in has its entry by then.
          await queuedImportWork(media.store.queue, async () => {}, signal)
          task.check()
          const summary = await runShowExportTask({
            foreign,
            projectJson: payload.json,
            targetPath: filePath,
            mediaRoot: media.store.folder,
            mediaEntries: mediaSnapshot(),
            content,
            locale: getLocale(),
            launch: () =>
              fork(join(folders.build, 'desktop', 'export-worker.js'), [], {
                stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
                execArgv: [],
                ...OWN_GROUP,
              }),
            onProgress: showPackageReporter({
              window,
              operation: 'export',
              task,
              sounding: media.sounding.get,
            }),
            signal,
            onCommit: task.commit,
          })
          return { canceled: false, filePath, ...summary }
        } finally {
          exporting = false
        }
      }),
  }
}

function requireGeneral(options: Record<string, unknown>): GeneralSettings {
  const { general, ...others } = options
  if (!isRecord(general) || Object.keys(others).length > 0) throw new Error(t('演出导出设置无效'))
  return general as unknown as GeneralSettings
}
