import { dirname, isAbsolute, join } from 'node:path'
import type { PackageSummary } from '#shared/packages/records'
import type { ForeignFiles } from '../../foreign/foreign-files'
import { t } from '../../text/localization'
import { inStagingFolder } from '../format/staging'
import { type ExportTask, STAGED_NAME } from './messages'
import { type WorkerLimits, type WorkerOptions, WorkerRun } from './worker-process'

const MAX_PAYLOAD_BYTES = 64 * 1024 ** 2
const LIMITS: WorkerLimits = { startupTimeoutMs: 15_000, taskTimeoutMs: 2 * 3_600_000, exitTimeoutMs: 5000 }

export function validateExportJson(json: unknown): asserts json is string {
  if (typeof json !== 'string' || json === '') throw new Error(t('当前演出项目数据无效'))
  if (Buffer.byteLength(json) > MAX_PAYLOAD_BYTES) throw new Error(t('演出设置数据超过导出上限'))
}

export type ExportTaskOptions = Omit<ExportTask, 'stagingDirectory'> &
  Pick<WorkerOptions, 'launch' | 'signal' | 'onProgress'> & {
    readonly foreign: ForeignFiles
    readonly limits?: Partial<WorkerLimits>
    /** A `ShowExportContent`. */
    readonly projectJson: string
    readonly targetPath: string
    /** Called just before the new package takes the target's place. */
    readonly onCommit: () => void
  }

/**
 * Exports by a worker into a folder beside the target, and moves the finished package there in one step. Whatever
 * happens before leaves the target as it was, and nothing beside it.
 */
export async function runShowExportTask(options: ExportTaskOptions): Promise<PackageSummary> {
  const { foreign, projectJson, targetPath, onCommit, launch, signal, onProgress } = options
  const { mediaRoot, mediaEntries, content, locale } = options
  validateExportJson(projectJson)
  if (!isAbsolute(targetPath)) throw new Error(t('导出目标路径无效'))
  const check = () => {
    if (signal.aborted) throw new Error(t('演出包导出已取消'))
  }
  check()
  await foreign.run('ensureExportDirectory', targetPath, { signal })
  return inStagingFolder({ foreign, parent: dirname(targetPath), bytes: 0, signal }, async (staging) => {
    const summary = await WorkerRun.run(
      projectJson,
      { stagingDirectory: staging, mediaRoot, mediaEntries, content, locale },
      { ...LIMITS, ...options.limits, launch, signal, onProgress },
    )
    check()
    onCommit()
    await foreign.run('placeFile', { from: join(staging, STAGED_NAME), to: targetPath })
    return summary
  })
}
