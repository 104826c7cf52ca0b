import { rename, rm } from 'node:fs/promises'
import { dirname, isAbsolute, join } from 'node:path'
import type { PackageSummary } from '#shared/packages/records'
import { nodeFiles, patientlyOn } from '../../storage/files'
import { flushFolder } from '../../storage/replace-file'
import { t } from '../../text/localization'
import { atExportLocation, ensureExportDirectory, makeStagingFolder } from '../format/export-location'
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
  const { projectJson, targetPath, onCommit, launch, signal, onProgress } = options
  const { mediaRoot, mediaEntries, content, locale } = options
  validateExportJson(projectJson)
  if (!isAbsolute(targetPath)) throw new Error(t('导出目标路径无效'))
  const check = () => {
    if (signal.aborted) throw new Error(t('演出包导出已取消'))
  }
  check()
  await ensureExportDirectory(targetPath)
  const folder = dirname(targetPath)
  const stagingDirectory = await makeStagingFolder(folder)
  try {
    const summary = await WorkerRun.run(
      projectJson,
      { stagingDirectory, mediaRoot, mediaEntries, content, locale },
      { ...LIMITS, ...options.limits, launch, signal, onProgress },
    )
    check()
    onCommit()
    const patiently = patientlyOn(process.platform)
    await atExportLocation(() => patiently(() => rename(join(stagingDirectory, STAGED_NAME), targetPath)))
    return summary
  } finally {
    await rm(stagingDirectory, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch(
      () => {},
    )
    await flushFolder(nodeFiles, folder)
  }
}
