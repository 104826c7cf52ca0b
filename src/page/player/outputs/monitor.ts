import { isAudioTrack } from '#shared/show/records'
import type { MonitorSettingsService } from '../../audio/monitor/settings'
import type { PlayerCore } from '../core/core'
import type { MonitorOps } from '../core/ops'
import { patchProjects } from '../shows/library-edits'

/** The second output, for listening ahead: its device, its failures, and the cards that belong to it. */
export function createMonitor(core: PlayerCore, settings: MonitorSettingsService): MonitorOps {
  const { store, memory, engine, scope, ops } = core

  function clearAssignments(): void {
    const { projects } = store.get()
    const marked = projects.flatMap((project) => project.tracks).filter((track) => track.monitorOutput)
    const ids = marked.map((track) => track.id)
    store.set({ projects: patchProjects(projects, ids, () => ({ monitorOutput: undefined })) })
  }

  /** Switched off means that nothing sounds there and no card waits for it. */
  function leaveWhenOff(): void {
    const { restore, monitorSettings, monitorSettingsReady } = store.get()
    if (restore === 'running' || !monitorSettingsReady || monitorSettings.enabled) return
    if ([...engine.decks.values()].some((deck) => deck.outputBus === 'monitor')) ops.stopMonitorOutput()
    clearAssignments()
  }

  const mirror = () => {
    const { settings: monitorSettings, loaded, error } = settings.state.get()
    store.set({ monitorSettings, monitorSettingsReady: loaded && !error })
  }
  mirror()
  scope.add(settings.state.subscribe(mirror))
  store.watch((state) => state.monitorSettings, leaveWhenOff)
  store.watch((state) => state.monitorSettingsReady, leaveWhenOff)
  store.watch((state) => state.restore, leaveWhenOff)
  scope.add(
    engine.onMonitorUnavailable((message) => {
      ops.stopMonitorOutput()
      store.set({ monitorOutputError: message })
      ops.notify(message, 'error')
    }),
  )

  return {
    async changeMonitorSettings(next) {
      const { loaded, saving } = settings.state.get()
      if (!loaded || saving || memory.monitorTransition) return
      const known = store.get().outputIdentities.some(({ deviceId }) => deviceId === next.deviceId)
      if (next.enabled && (!next.deviceId || !known)) {
        ops.notify('请先选择可用的监听输出设备', 'error')
        return
      }
      memory.monitorTransition = true
      try {
        ops.stopMonitorOutput()
        store.set({ monitorOutputError: '' })
        await settings.change(next)
      } finally {
        memory.monitorTransition = false
      }
    },

    changeTrackMonitorOutput(ids, on) {
      const { projects, monitorSettings, monitorSettingsReady } = store.get()
      if (!monitorSettings.enabled || !monitorSettingsReady || memory.monitorTransition) return
      const next = patchProjects(projects, ids, (track) =>
        isAudioTrack(track) ? { monitorOutput: on || undefined } : null,
      )
      store.set({ projects: next })
    },
  }
}
