import { isAudioTrack } from '#shared/show/records'
import { unlessSame } from '#shared/values'
import { setDeckLoudnessEnabled } from '../../audio/decks/settings'
import type { PlayerCore } from '../core/core'
import type { StateOps } from '../core/ops'

/** The setters of the view, and on which bus and with which loop a card plays. */
export function createView(core: PlayerCore): StateOps {
  const { store, memory, guards, engine, following, soundRules } = core

  return {
    setActiveProjectId(id) {
      if (store.get().activeProjectId !== id) store.set({ activeProjectId: id, activeCategoryId: null })
    },
    setActiveCategoryId: (activeCategoryId) => store.set({ activeCategoryId }),
    setSelection(primaryId, ids = primaryId ? [primaryId] : []) {
      store.set({ selection: { primaryId, ids: unlessSame(store.get().selection.ids, [...ids]) } })
    },
    setTransportMonitorId(id) {
      memory.transportFocusRevision += 1
      store.set({ transportMonitorId: id })
    },
    clearNavigationVisual() {
      memory.navigationVisual = null
      store.set({ pendingNavigationId: null, navigationFailureReveal: null })
    },
    scheduledTrack(track) {
      const ownLoop = track.loop && !store.get().stopAfterPlayingIds.includes(track.id)
      const loop = guards.loops(track) ?? ownLoop
      return loop === track.loop ? track : { ...track, loop }
    },
    desiredOutputBus(track) {
      const isMonitor = isAudioTrack(track) && track.monitorOutput && store.get().monitorSettings.enabled
      return isMonitor && !following.on.get() ? 'monitor' : 'main'
    },
    deckOutputBus: (id) => engine.decks.get(id)?.outputBus ?? 'main',
    toggleDucking() {
      const { duckingEnabled, duckingPercent } = soundRules.get()
      if (!duckingEnabled) return
      const duckActive = !store.get().duckActive
      store.set({ duckActive })
      engine.setDucking(duckActive, duckingPercent)
    },
    setSearch: (search) => store.set({ search }),
    setGrid: (size) => store.set(size),
    setUiScale: (uiScale) => store.set({ uiScale }),
    openSettings: () => store.set({ settingsTab: 'general' }),
    openProSettings: (settingsTab) => store.set({ settingsTab }),
    closeSupport: () => store.set({ settingsTab: null }),
  }
}

/** Ducking and loudness of what sounds follow whoever has the say. */
export function followSoundRules(core: PlayerCore): void {
  const { store, engine, library, following, soundRules, ops, scope } = core
  const apply = () => {
    const { duckingEnabled, duckingPercent, loudnessEnabled } = soundRules.get()
    const led = following.host.get()
    if (led) store.set({ duckActive: led.ducked })
    else if (!duckingEnabled) store.set({ duckActive: false })
    engine.setDucking(store.get().duckActive, duckingPercent)
    for (const [id, deck] of engine.decks) {
      setDeckLoudnessEnabled(deck, ops.scheduledTrack(library.track(id) ?? deck.assetTrack), loudnessEnabled)
    }
  }
  apply()
  scope.add(soundRules.subscribe(apply))
  scope.add(following.host.subscribe(apply))
}
