import { MAX_IMPORT_COUNT } from '#shared/media/formats'
import { failureText } from '#shared/text/failure-text'
import { t } from '../../text/i18n'
import { isAudioImportCanceled } from '../audio-errors'
import { importBrowserFiles, pickFiles } from './browser-files'
import { createCurrentImport } from './current-import'
import { snapshotDroppedEntries } from './dropped-entries'
import { isExternalFileDrag } from './file-drags'
import { importEntries, importHandles } from './import-drops'
import type { FileDrag, ImportHost, ImportOps, ImportProgress } from './import-host'
import {
  checkpointImportedMusic,
  consumeImportResult,
  inputOf,
  insertImportedFiles,
  progressiveImportOptions,
} from './import-results'
import type { Importing, ImportRun } from './import-run'
import { type ImportTarget, importTarget } from './import-target'
import { newCursor, validateImportTarget } from './insert-files'

const RUNNING = '正在导入素材，请等待本次导入完成'
const PACKAGE = /\.ombrix$/i

/** What brings music in: the button, the browser's dialog, and drops. */
export function createImports(host: ImportHost): ImportOps {
  const { desktop } = host
  const place = createCurrentImport(host)
  const importing: Importing = { host, current: place.current }

  /** Runs one import from beginning to end; what went wrong is told once. */
  async function runImport(
    phase: ImportProgress['phase'],
    tell: (reason: string) => string,
    work: (run: ImportRun) => Promise<void>,
  ): Promise<void> {
    const run = place.begin(phase, { selects: true })
    const { session } = run
    try {
      await session.ready
      session.assertActive()
      await work(run)
    } catch (error) {
      if (!isAudioImportCanceled(error) && !session.signal.aborted)
        host.notify(tell(failureText(error)), 'error')
    } finally {
      await place.finish(run)
    }
  }

  async function requestImport(): Promise<void> {
    const { importBusy, showLocked, restore } = host.state()
    if (host.closing()) return
    if (host.obstacle() === 'transfer') return host.notify('请等待当前导入导出任务结束，或先取消任务。')
    if (importBusy) return host.notify(RUNNING)
    const target = importTarget(host)
    if (!target || showLocked || restore === 'running') return
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (!desktop) return pickFiles((files) => void onFileChange(files, target))
    const tell = (reason: string) => (reason ? `导入失败：${reason}` : '导入失败，请检查文件与磁盘空间')
    await runImport('choosing', tell, async (run) => {
      const answer = await desktop.ombrixDesktop.selectAudioFiles(progressiveImportOptions(run))
      await consumeImportResult(importing, run, answer, target)
    })
  }

  async function onFileChange(files: readonly File[], target: ImportTarget): Promise<void> {
    if (files.length === 0 || host.closing()) return
    if (host.state().importBusy) return host.notify(RUNNING)
    await runImport(
      'discovering',
      (reason) => reason || '导入失败，请检查文件与磁盘空间',
      (run) => importBrowserFiles(importing, run, files, target),
    )
  }

  async function onDrop(event: FileDrag, foldersAsCategories = false): Promise<void> {
    if (!isExternalFileDrag(event)) return
    event.preventDefault()
    event.stopPropagation()
    if (host.closing()) return
    if (host.state().importBusy) return host.notify(RUNNING)
    const target = importTarget(host, event)
    // Once this function waits, the browser has forgotten what was dropped.
    const entries = snapshotDroppedEntries(event.dataTransfer!)
    const isPackage = entries.some(({ file }) => PACKAGE.test(file.name))
    const refusal = refusalOf(host, isPackage && entries.length > 1)
    if (refusal) return host.notify(refusal)
    if (isPackage) return dropPackage()
    if (!target) return host.notify('请先创建演出项目')
    if (entries.length > MAX_IMPORT_COUNT)
      return host.notify(t('单次最多导入 {0} 首音乐', [MAX_IMPORT_COUNT]))

    const handles = desktop?.ombrixDesktop.takeDroppedFiles().catch(() => [])
    const tell = (reason: string) => (reason ? `拖入音乐失败：${reason}` : '拖入音乐失败，请改用导入按钮')
    await runImport('discovering', tell, async (run) => {
      if (!handles) await importEntries(importing, run, entries, target, foldersAsCategories)
      else await importHandles(importing, run, await handles, target, foldersAsCategories)
    })
  }

  async function dropPackage(): Promise<void> {
    if (!desktop) return host.notify('暂时不能导入演出包，请拖入音乐文件或文件夹')
    const [handle] = await desktop.ombrixDesktop.takeDroppedFiles().catch(() => [])
    if (handle) host.openPackage(handle)
    else host.notify('无法读取拖入的演出包，请使用演出导入选择文件', 'error')
  }

  return {
    requestImport,
    onDrop,
    blockBusyImportDrag(event, dropped = false) {
      if (!host.state().importBusy || !isExternalFileDrag(event)) return
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer!.dropEffect = 'none'
      host.show({ isDragging: !dropped })
      if (dropped) host.notify(RUNNING)
    },
    beginImportSession: (phase) => place.begin(phase, { selects: false }),
    consumeImportResult: (run, answer, target) => consumeImportResult(importing, run, answer, target),
    validateImportTarget: (run, target) => void validateImportTarget(importing, run, newCursor(target)),
    async insertImportedFiles(run, target, { files }) {
      await insertImportedFiles(importing, run, newCursor(target), files.map(inputOf))
    },
    checkpointImportedMusic: () => checkpointImportedMusic(host, true),
    finishImportSession: place.finish,
    cancelCurrentImport: place.cancel,
    endImport: place.end,
  }
}

/** Why a drop is not taken now. */
function refusalOf(host: ImportHost, isMixed: boolean): string | null {
  const { restore, showLocked } = host.state()
  if (restore === 'running') return '项目尚未恢复完成，暂时不能导入素材'
  if (showLocked) return '演出锁已开启，解锁后才能导入素材'
  if (host.obstacle() === 'following') return '多机跟随中，请退出跟随后再导入素材'
  if (isMixed) return '请一次拖入一个演出包，音乐文件请单独拖入'
  return host.obstacle() ? '请先完成或关闭当前导入导出窗口' : null
}
