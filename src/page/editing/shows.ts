import { makeId } from '#shared/show/cards'
import type { Project } from '#shared/show/records'
import type { Player } from '../player/player'
import type { EditDialogState } from './dialog-state'
import type { Answer } from './edit-answer'

type ShowRequest = Extract<EditDialogState, { kind: 'project' }>

/** Shows that come, change their names and go. */
export function editShows({ store, library, ops }: Player, request: ShowRequest): Answer {
  const { projects, activeProjectId } = store.get()

  if (request.mode === 'delete') {
    const project = library.project(request.targetId)
    if (!project) return null
    if (projects.length === 1) return '请至少保留一个演出项目'
    const left = projects.filter((one) => one !== project)
    store.batch(() => {
      ops.letCardsGo(project.tracks.map(({ id }) => id))
      store.set({ projects: left })
      if (project.id === activeProjectId) openAnew(left[0]!)
    })
    return null
  }

  const name = request.value.trim()
  const own = request.mode === 'rename' ? library.project(request.targetId) : undefined
  if (projects.some((one) => one !== own && one.name === name)) return '已有同名演出项目'
  if (own) {
    ops.replaceProject(own, { ...own, name })
  } else if (request.mode === 'create') {
    const project: Project = {
      id: makeId('project'),
      name,
      sequential: false,
      sortMode: 'manual',
      categories: [],
      tracks: [],
    }
    store.batch(() => {
      store.set({ projects: [...projects, project] })
      openAnew(project)
    })
  }
  return null

  function openAnew({ id }: Project): void {
    ops.setActiveProjectId(id)
    ops.setActiveCategoryId(null)
    ops.setSelection(null)
  }
}
