import { isAudioTrack } from '#shared/show/records'
import type { MonitorSettingsService } from '../../audio/monitor/settings'
import type { PlayerCore } from '../core/core'
import type { MonitorOps } from '../core/ops'

/** The second output, for listening ahead: its device, its failures, and the cards that belong to it. */
export function createMonitor(core: PlayerCore, settings: MonitorSettingsService): MonitorOps {
  const { store, memory, engine, scope, ops } = core

  const markedIds = () =>
    store
      .get()
      .projects.flatMap((project) => project.tracks)
      .filter((track) => track.monitorOutput)
      .map((track) => track.id)

  const isConnected = (deviceId: string) =>
    store.get().outputIdentities.some((output) => output.deviceId === deviceId)

  /** Switched off means that nothing sounds there and no card waits for it. */
  function leaveWhenOff(): void {
    const { restore, monitorSettings, monitorSettingsReady, clipboard } = store.get()
    if (restore === 'running' || !monitorSettingsReady || monitorSettings.enabled) return
    if ([...engine.decks.values()].some((deck) => deck.outputBus === 'monitor')) ops.stopMonitorOutput()
    ops.patchTracks(markedIds(), () => ({ monitorOutput: undefined }))
    if (!clipboard) return
    const tracks = clipboard.tracks.map((track) => ({ ...track, monitorOutput: undefined }))
    store.set({ clipboard: { ...clipboard, tracks } })
  }

  const mirror = () => {
    const { value: monitorSettings, known } = settings.state.get()
    store.set({ monitorSettings, monitorSettingsReady: known })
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
  store.watch(
    ({ monitorSettings }) => isConnected(monitorSettings.deviceId),
    (isBack) => isBack && store.set({ monitorOutputError: '' }),
  )

  return {
    async changeMonitorSettings({ enabled: wanted, deviceId }) {
      const { loaded, saving, known } = settings.state.get()
      if (!loaded || saving || memory.monitorTransition) return
      // Marked cards tell that the output was on when nobody could read it: its device brings it back.
      const enabled = wanted || (!known && markedIds().length > 0)
      if (enabled && (!deviceId || !isConnected(deviceId))) {
        ops.notify('请先选择可用的监听输出设备', 'error')
        return
      }
      memory.monitorTransition = true
      try {
        ops.stopMonitorOutput()
        store.set({ monitorOutputError: '' })
        await settings.change({ enabled, deviceId })
      } finally {
        memory.monitorTransition = false
      }
    },

    changeTrackMonitorOutput(ids, on) {
      const { monitorSettings, monitorSettingsReady } = store.get()
      if (!monitorSettings.enabled || !monitorSettingsReady || memory.monitorTransition) return
      ops.patchTracks(ids, (track) => (isAudioTrack(track) ? { monitorOutput: on || undefined } : null))
    },
  }
}
