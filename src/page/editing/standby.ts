import { standbyCategoryFor } from '#shared/show/order/standby'
import { isAudioTrack, type Project, type ShowView } from '#shared/show/records'
import type { Player } from '../player/player'
import type { EditingOps } from './ops'
import type { EditingState } from './state'

type StandbyOps = Pick<EditingOps, 'requestStandbyTarget' | 'commitStandbyTarget'>

/** Music cards of one show whose standby room is being chosen. */
export interface StandbyRequest {
  readonly projectId: string
  readonly trackIds: readonly string[]
  /** Where all of them go now; null is nowhere, undefined that they differ. */
  readonly initialCategoryId: string | null | undefined
}

export interface OpenStandbyRequest {
  readonly request: StandbyRequest
  readonly error: string
}

/** The rooms of a show, in its order, each with the number of its music cards. */
export function standbyChoices({ categories, tracks }: Project) {
  return categories
    .filter((category) => category.isStandby)
    .map((category) => ({
      ...category,
      trackCount: tracks.filter((card) => isAudioTrack(card) && card.categoryId === category.id).length,
    }))
}

/** Where the show goes on when a card has ended. */
export function createStandbyEdits({ store, library, guards, ops }: Player, state: EditingState): StandbyOps {
  /** Why it could not be done; null when it is. */
  function send({ projectId, trackIds }: StandbyRequest, room: ShowView): string | null {
    if (guards.edits()) return '当前暂不能编辑，请解除演出锁或结束导入／跟随后重试。'
    const project = library.project(projectId)
    const music = project?.tracks.filter((card) => isAudioTrack(card) && trackIds.includes(card.id))
    if (!project || music?.length !== trackIds.length) return '所选音乐已发生变化，请关闭后重新选择。'
    if (room !== null && !project.categories.some(({ id, isStandby }) => id === room && isStandby)) {
      return '此候场分类已不存在，请重新选择。'
    }
    const target = { jumpToStandby: room !== null, standbyCategoryId: room ?? undefined }
    ops.patchTracks(trackIds, () => target)
    return null
  }

  return {
    requestStandbyTarget(ids) {
      const project = store
        .get()
        .projects.find(({ tracks }) => tracks.some((card) => isAudioTrack(card) && ids.includes(card.id)))
      if (!project) return
      const music = project.tracks.filter((card) => isAudioTrack(card) && ids.includes(card.id))
      const rooms = new Set(music.map((card) => standbyCategoryFor(project, card)))
      const [common] = rooms
      const request: StandbyRequest = {
        projectId: project.id,
        trackIds: music.map(({ id }) => id),
        initialCategoryId: rooms.size === 1 ? common : undefined,
      }
      const [only, ...others] = project.categories.filter(({ isStandby }) => isStandby)
      if (others.length > 0) return state.standby.set({ request, error: '' })
      // With a single room the entry switches it on and off.
      send(request, only && rooms.has(null) ? only.id : null)
    },

    commitStandbyTarget(request, room) {
      const error = send(request, room)
      state.standby.set(error === null ? null : { request, error })
    },
  }
}
