import type { DropHandle } from '#shared/media/bridge'
import { makeId } from '#shared/show/cards'
import { unwrapAudioResult } from '../audio-errors'
import { importBrowserFiles } from './browser-files'
import { type DroppedEntry, droppedEntryFiles } from './dropped-entries'
import { consumeImportResult, progressiveImportOptions } from './import-results'
import type { Importing, ImportRun } from './import-run'
import type { ImportTarget } from './import-target'

const UNREADABLE = '无法读取拖入内容，请使用「导入」选择音乐或文件夹'

/** A dropped folder's music becomes a category of its own. */
const asCategory = ({ projectId }: ImportTarget, folder: string): ImportTarget => ({
  projectId,
  categoryId: makeId('category'),
  scope: 'category',
  newCategoryName: folder,
})

/** What was dropped, by the desktop side's handles: it reads the folders itself. */
export async function importHandles(
  importing: Importing,
  run: ImportRun,
  handles: readonly DropHandle[],
  target: ImportTarget,
  foldersAsCategories: boolean,
): Promise<void> {
  const { ombrixDesktop } = importing.host.desktop!
  const bringIn = async (paths: readonly DropHandle[], place: ImportTarget) => {
    if (paths.length === 0) return
    const answer = await ombrixDesktop.importAudioPaths([...paths], progressiveImportOptions(run))
    await consumeImportResult(importing, run, answer, place)
  }
  if (handles.length === 0) return importing.host.notify(UNREADABLE, 'error')
  if (!foldersAsCategories) return bringIn(handles, target)

  const { requestId: importRequestId } = run.session
  const roots = unwrapAudioResult(
    await ombrixDesktop.inspectAudioImportPaths([...handles], { importRequestId }),
  )
  run.session.assertActive()
  if (roots.length === 0) return importing.host.notify('没有发现可导入的音乐文件')
  const files = roots.filter(({ isDirectory }) => !isDirectory)
  await bringIn(
    files.map(({ path }) => path),
    target,
  )
  for (const { name, path, isDirectory } of roots) {
    if (isDirectory) await bringIn([path], asCategory(target, name))
  }
}

/** The same without a desktop side: the page walks through the folders. */
export async function importEntries(
  importing: Importing,
  run: ImportRun,
  entries: readonly DroppedEntry[],
  target: ImportTarget,
  foldersAsCategories: boolean,
): Promise<void> {
  const { signal } = run.session
  const loose: File[] = []
  for (const { file, entry } of entries) {
    const files = entry ? await droppedEntryFiles(entry, signal) : [file]
    if (foldersAsCategories && entry?.isDirectory) {
      await importBrowserFiles(importing, run, files, asCategory(target, entry.name))
    } else {
      loose.push(...files)
    }
  }
  if (loose.length > 0 || !foldersAsCategories) await importBrowserFiles(importing, run, loose, target)
}
