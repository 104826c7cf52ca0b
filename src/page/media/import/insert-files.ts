import { colorNames } from '#shared/show/card-fields'
import { makeId } from '#shared/show/cards'
import { sortModeOf, UNCATEGORIZED } from '#shared/show/order/order'
import { insertImportedTracks } from '#shared/show/places/placement'
import type { AudioTrack, Category, Project } from '#shared/show/records'
import { makeCategory } from '#shared/show/shows'
import { importedTrackTitle, uniqueImportedCategoryName } from './import-names'
import type { Importing, ImportRun } from './import-run'
import type { ImportTarget } from './import-target'

/** A file that becomes a card. */
export interface ImportedFileInput {
  /** What the card is called when its file's name says nothing. */
  readonly name: string
  readonly fileName: string
  readonly src: string
  /** Absent for a file that the page holds in memory. */
  readonly mediaId?: string | undefined
  /** The extension without its dot. */
  readonly format: string
  readonly diagnosticId?: string | undefined
}

/** Follows the cards of one answer: later batches go right behind the earlier ones. */
export interface ImportCursor {
  readonly target: ImportTarget
  published: boolean
  lastId: string | null
}

export const newCursor = (target: ImportTarget): ImportCursor => ({ target, published: false, lastId: null })

/** The receiving show. Anything may have changed since the operator chose it. */
export function validateImportTarget(
  { host, current }: Importing,
  run: ImportRun,
  { target, published }: ImportCursor,
): Project {
  run.session.assertActive()
  if (current() !== run) throw new Error('导入任务已更新，请重新导入')
  const { projects, showLocked } = host.state()
  if (showLocked || host.obstacle() === 'following') {
    throw new Error('演出已锁定或正在跟随，请解锁或退出跟随后重新导入')
  }
  const project = projects.find(({ id }) => id === target.projectId)
  if (!project) throw new Error('导入目标演出已移除，请重新选择演出后导入')
  const mayCreate =
    !published &&
    (target.newCategoryName !== undefined ||
      (target.allowCreateCategory === true && project.categories.length === 0))
  if (!mayCreate && !project.categories.some(({ id }) => id === target.categoryId)) {
    throw new Error('导入目标分类已移除，请重新选择分类后导入')
  }
  return project
}

export function newCard(
  file: ImportedFileInput,
  run: ImportRun,
  at: number,
  categoryId: string,
): AudioTrack & { src: string } {
  const ordinal = run.ordinal + at
  return {
    id: makeId('track'),
    title: importedTrackTitle(file.fileName, file.name),
    fileName: file.fileName,
    ...(file.mediaId && { mediaId: file.mediaId }),
    src: file.src,
    format: file.format.toUpperCase() || 'AUDIO',
    duration: 0,
    cueIn: 0,
    cueOut: 0,
    fadeIn: 0,
    fadeOut: 0,
    categoryId,
    color: colorNames[ordinal % colorNames.length]!,
    loop: false,
    solo: true,
    volumeRatio: 100,
    status: 'checking',
    slot: 0,
    importedAt: run.startedAt + ordinal,
  }
}

/** The show's categories with the one that the target asks for. */
function withCategory(project: Project, { categoryId, newCategoryName }: ImportTarget): readonly Category[] {
  const { categories } = project
  if (categories.some(({ id }) => id === categoryId)) return categories
  const name =
    newCategoryName === undefined ? UNCATEGORIZED : uniqueImportedCategoryName(newCategoryName, categories)
  return [...categories, { ...makeCategory(name, categories.length), id: categoryId }]
}

/** Puts new cards into the show, in one step that everybody sees at once. */
export function insertCards(
  importing: Importing,
  run: ImportRun,
  cursor: ImportCursor,
  cards: readonly AudioTrack[],
): void {
  const { host } = importing
  const { target, lastId } = cursor
  const project = validateImportTarget(importing, run, cursor)
  const positioned = target.anchorId !== undefined || target.slot !== undefined
  // An exact place ends the sorting of a show: only one that the operator named may do that.
  const place =
    positioned && lastId
      ? { ...target, anchorId: lastId, placement: 'after' as const, slot: undefined }
      : target
  const isFirst = run.ordinal === 0
  const { activeProjectId, selection } = host.state()
  const selects = activeProjectId === project.id && selection === run.replaces
  host.commit({
    projects: (projects) =>
      projects.map((show) =>
        show.id === project.id
          ? insertImportedTracks({ ...show, categories: withCategory(show, target) }, cards, place)
          : show,
      ),
    ...(selects &&
      target.newCategoryName !== undefined && { activeCategoryId: target.categoryId, search: '' }),
  })
  cursor.lastId = cards.at(-1)!.id
  cursor.published = true
  run.ordinal += cards.length
  if (selects) {
    run.replaces = null
    host.select(cards[0]!.id)
  }
  if (isFirst && positioned && sortModeOf(project) !== 'manual') {
    host.notify('已按指定位置插入，排列已切换为手动')
  }
}
