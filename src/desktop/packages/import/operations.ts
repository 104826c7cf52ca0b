import { basename } from 'node:path'
import type { DropHandle } from '#shared/media/bridge'
import { MAX_SCHEDULE_RULES } from '#shared/schedule/records'
import type { Project } from '#shared/show/records'
import { PRODUCT_NAME } from '#shared/text/product'
import { isRecord } from '#shared/values'
import type { Operations } from '../../bridge/gate'
import type { DesktopContext } from '../../context'
import type { HostWindow, PageId } from '../../host/host'
import { t } from '../../text/localization'
import {
  countScheduleRules,
  describeSettings,
  showsWithSections,
  validateSectionSelection,
} from '../content/selection'
import { importShowPackage, prepareShowPackage } from '../format/read-package'
import type { ShowTempCleanup } from '../format/scratch-folders'
import type { ReportStep } from '../format/step-progress'
import { isShowPackagePath, packageFilter } from '../package-files'
import { showProjectSummary } from '../show-summary'
import { showPackageReporter } from '../transfers/progress'
import type { TransferTask, TransferTasks } from '../transfers/transfer-tasks'
import { bringIn, type ImportSource } from './bring-in'
import { choosePackageProject } from './choose-show'
import type { ShowPreviewStore } from './previews'

type Context = Pick<
  DesktopContext,
  'host' | 'log' | 'foreign' | 'library' | 'media' | 'settings' | 'importLocations' | 'mainWindow'
>

interface Parts {
  readonly transfers: TransferTasks
  readonly previews: ShowPreviewStore
  readonly scratch: ShowTempCleanup
}

/** One transfer of the window, and how it tells of itself. */
interface Work {
  readonly window: HostWindow
  readonly task: TransferTask
  readonly report: ReportStep
}

/** What the page asks in order to read a show package. */
export function importOperations(context: Context, { transfers, previews, scratch }: Parts): Operations {
  const { host, log, foreign, library, media, settings, importLocations } = context
  const onCleanupError = (error: unknown) => log(t('清理演出包临时文件失败，稍后重试'), error)
  const reading = new Set<PageId>()

  const workOf = (window: HostWindow, task: TransferTask): Work => ({
    window,
    task,
    report: showPackageReporter({ window, operation: 'import', task, sounding: media.sounding.get }),
  })

  /** A file of the operator's choice, whose folder is remembered; null when the dialog was dismissed. */
  async function choose({ window, task }: Work, button: string): Promise<string | null> {
    const { signal } = task
    const [path] = await host.dialogs.open({
      parent: window,
      ...(await importLocations.options('show')),
      title: t('导入{0}演出', [PRODUCT_NAME]),
      button: t(button),
      kind: 'files',
      filters: [packageFilter()],
      signal,
    })
    task.check()
    return path === undefined ? null : requirePackage(path)
  }

  async function preview(work: Work, source: DropHandle | null | undefined) {
    const { window, task, report } = work
    const path = source
      ? requirePackage(media.grants.take(window.page, [source], 'show')[0]!)
      : await choose(work, '选择演出包')
    if (!path) return { canceled: true } as const
    void importLocations.remember('show', path)
    const { signal } = task
    const prepared = await prepareShowPackage(path, {
      ...{ foreign, scratch, signal, onCleanupError },
      onProgress: report,
    })
    try {
      const { projects, manifest } = prepared
      const sections = describeSettings({ projects, settings: manifest.settings })
      task.commit()
      const fileName = basename(path)
      const previewToken = previews.put(window.page, prepared, fileName)
      return {
        canceled: false,
        previewToken,
        fileName,
        projects: showProjectSummary(projects),
        ...sections,
      } as const
    } catch (error) {
      await prepared.cleanup()
      throw error
    }
  }

  async function fromPreview(
    { window, task, report }: Work,
    options: Record<string, unknown>,
  ): Promise<ImportSource> {
    const { previewToken, projectIndices: indices, settingsSections, transferId: _, ...others } = options
    const { prepared, fileName } = previews.get(previewToken, window.page)
    if (Object.keys(others).length > 0) throw new Error(t('演出导入设置无效'))
    const { projects, manifest } = prepared
    const chosen = showsAt(projects, indices)
    const sections = validateSectionSelection(settingsSections, { projects, settings: manifest.settings })
    const shows = showsWithSections(chosen, sections)
    if (sections.has('schedule')) {
      const planned = countScheduleRules({ projects: shows, settings: manifest.settings })
      const known = (await settings.get('schedule'))?.rules.length ?? 0
      if (known + planned > MAX_SCHEDULE_RULES) {
        throw new Error(t('导入后定时计划将超过 128 条；请先整理现有计划，或取消勾选定时播放后再导入'))
      }
    }
    task.check()
    previews.take(previewToken as string, window.page)
    const { signal } = task
    const extracted = await prepared.extract(indices, {
      transformProjects: () => shows,
      onProgress: report,
      signal,
    })
    return { extracted, sections, fileName }
  }

  async function direct(work: Work, options: Record<string, unknown>): Promise<ImportSource | null> {
    const { scope = 'single', projectIndex, transferId: _, ...others } = options
    const isSound =
      Object.keys(others).length === 0 &&
      (scope === 'all' || scope === 'single') &&
      (projectIndex === undefined ||
        (scope === 'single' && Number.isInteger(projectIndex) && (projectIndex as number) >= 0))
    if (!isSound) throw new Error(t('演出导入范围无效'))
    const path = await choose(work, '导入并恢复')
    if (!path) return null
    void importLocations.remember('show', path)
    const selectProjectIndices = async (projects: readonly Project[]): Promise<readonly number[]> => {
      if (scope === 'all') return [...projects.keys()]
      if (projectIndex !== undefined) return [projectIndex as number]
      const index =
        projects.length === 1 ? 0 : await choosePackageProject(context, projects, work.task.signal)
      return index === null ? [] : [index]
    }
    const extracted = await importShowPackage(path, {
      foreign,
      scratch,
      signal: work.task.signal,
      onProgress: work.report,
      onCleanupError,
      selectProjectIndices,
    })
    return { extracted, sections: new Set(), fileName: basename(path), sourcePath: path }
  }

  return {
    'ombrixDesktop.previewShowImport': (window, source, options) =>
      transfers.run(window.page, options?.transferId, 'show-import-preview', async (task) => {
        if (reading.has(window.page)) throw new Error(t('正在读取演出包，请稍候'))
        reading.add(window.page)
        try {
          return await preview(workOf(window, task), source)
        } finally {
          reading.delete(window.page)
        }
      }),

    'ombrixDesktop.cancelShowImport': async ({ page }, previewToken) => {
      if (typeof previewToken !== 'string') throw new Error(t('演出包预览标识无效'))
      await previews.cancel(previewToken, page)
      return { canceled: true }
    },

    'ombrixDesktop.importShow': (window, options) =>
      transfers.run(window.page, options?.transferId, 'show-import', async (task) => {
        const work = workOf(window, task)
        const given: unknown = options
        if (!isRecord(given)) throw new Error(t('演出导入范围无效'))
        const source = 'previewToken' in given ? await fromPreview(work, given) : await direct(work, given)
        return source ? bringIn(source, { ...work, library, tools: media.tools }) : { canceled: true }
      }),
  }
}

function requirePackage(path: string): string {
  if (!isShowPackagePath(path)) throw new Error(t('请选择有效的 .ombrix 演出包'))
  return path
}

function showsAt(projects: readonly Project[], indices: unknown): readonly Project[] {
  const shows = Array.isArray(indices)
    ? indices.map((index) => (Number.isInteger(index) ? projects[index] : undefined))
    : []
  const isSound = shows.length > 0 && new Set(shows).size === shows.length && !shows.includes(undefined)
  if (!isSound) throw new Error(t('请选择至少一个有效的演出项目'))
  return shows as Project[]
}
