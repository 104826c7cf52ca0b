/*
 * Answers the category dialog for the open show: it creates, renames or deletes a category. The
 * answer is null when nothing stands against it, or a text that says why it was refused. Deleting
 * the music along with the category is handed to `deletion`.
 */
import { removeCategoryKeepingMusic } from '#shared/show/order/sequences'
import type { Category } from '#shared/show/records'
import { makeCategory } from '#shared/show/shows'
import type { Player } from '../player/player'
import type { createDeletion } from './deletion'
import type { EditDialogState } from './dialog-state'
import type { Answer } from './edit-answer'

type CategoryRequest = Extract<EditDialogState, { kind: 'category' }>

const CHANGED = '演出或分类已变化，请关闭后重新选择'

/** Categories of the open show that come, change their names and go. */
export function editCategories(
  player: Player,
  deletion: ReturnType<typeof createDeletion>,
  request: CategoryRequest,
): Answer | Promise<Answer> {
  const { store, library, ops } = player
  const project = library.activeProject()
  if (!project) return null
  // Looked up anew, since the show or the category may have changed while the dialog was open.
  const own = request.mode === 'create' ? undefined : categoryOf(request.projectId, request.targetId)
  if (request.mode !== 'create' && !own) return CHANGED

  if (request.mode === 'delete') {
    if (request.deleteCategoryTracks) return deletion.deleteCategory(project, request)
    const { selection, activeCategoryId } = store.get()
    // Read before the category is removed, because its cards belong elsewhere afterwards.
    const inIt = library.track(selection.primaryId)?.categoryId === request.targetId
    store.batch(() => {
      ops.replaceProject(project, removeCategoryKeepingMusic(project, request.targetId))
      if (activeCategoryId === request.targetId) ops.setActiveCategoryId(null)
      if (inIt) ops.setSelection(null)
    })
    return null
  }

  const name = request.value.trim()
  // A category may keep its own name. When creating, `own` is undefined, so every name counts.
  if (project.categories.some((one) => one !== own && one.name === name)) return '此项目已有同名音乐分类'
  if (own) {
    ops.setCategories((categories) => categories.map((one) => (one.id === own.id ? { ...one, name } : one)))
  } else if (request.mode === 'create') {
    const made = makeCategory(name, project.categories.length)
    const category: Category = request.isStandby ? { ...made, isStandby: true } : made
    // The category has to be in the show before it can be chosen.
    store.batch(() => {
      ops.setCategories((categories) => [...categories, category])
      ops.chooseCategory(category.id)
    })
  }
  return null

  function categoryOf(projectId: string, id: string): Category | undefined {
    // A request made for another show than the open one finds nothing, and so ends in `CHANGED`.
    return projectId === project?.id ? project.categories.find((one) => one.id === id) : undefined
  }
}
