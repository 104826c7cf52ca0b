import type { Stop } from '#shared/scope'
import { isAudioTrack } from '#shared/show/records'
import { afterProjectPaint } from '../../media/after-paint'
import type { PlayerCore } from '../core/core'
import type { ShowOps } from '../core/ops'
import { FROM_HOST } from '../following/refusals'

/** A switch that takes longer than this says so. */
const NOTICE_MS = 180

/** Opens another show, one painted frame after the other; what plays goes on playing. */
export function createShowSwitch({ env, store, memory, library, guards, scope, ops }: PlayerCore): ShowOps {
  let notice: Stop | null = null
  const hideNotice = () => {
    notice?.()
    notice = null
    store.set({ projectSwitchPending: false })
  }
  scope.add(() => {
    memory.projectSwitchGeneration += 1
    notice?.()
  })

  return {
    async chooseProject(id) {
      if (guards.commands()) return ops.notify(FROM_HOST)
      memory.projectSwitchGeneration += 1
      const generation = memory.projectSwitchGeneration
      const overtaken = () => memory.projectSwitchGeneration !== generation
      hideNotice()
      if (id === store.get().activeProjectId) return
      if (store.get().showLocked) return ops.notify('演出锁已开启，解锁后才能切换演出项目')
      if (!library.project(id)) return

      memory.selectionPreload?.()
      memory.selectionPreload = null
      notice = env.timer(NOTICE_MS, () => store.set({ projectSwitchPending: true }))
      await afterProjectPaint(env)
      if (overtaken()) return
      if (store.get().showLocked || guards.commands() || !library.project(id)) return hideNotice()

      store.batch(() => {
        memory.selectionAnchorId = null
        ops.setActiveProjectId(id)
        ops.setActiveCategoryId(null)
        ops.setSelection(null)
        store.set({ copyTarget: 'tracks' })
      })
      await afterProjectPaint(env)
      await afterProjectPaint(env)
      if (!overtaken()) hideNotice()
    },
  }
}

/** With a desktop side, only the open show keeps its waveforms in memory: they come back from the cache. */
export function dropUnseenWaveforms({ store, engine, desktop }: PlayerCore): void {
  if (!desktop) return
  const drop = () => {
    const { projects, activeProjectId } = store.get()
    const next = projects.map((project) => {
      if (project.id === activeProjectId) return project
      const tracks = project.tracks.map((track) => {
        const kept = !isAudioTrack(track) || !track.mediaId || engine.decks.has(track.id)
        if (kept || !(track.waveform || track.waveformDetail)) return track
        const { waveform: _levels, waveformDetail: _detail, ...rest } = track
        return rest
      })
      return tracks.some((track, at) => track !== project.tracks[at]) ? { ...project, tracks } : project
    })
    if (next.some((project, at) => project !== projects[at])) store.set({ projects: next })
  }
  store.watch((state) => state.activeProjectId, drop)
}
