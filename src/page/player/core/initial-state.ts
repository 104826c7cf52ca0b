import { DEFAULT_SHORTCUTS } from '#shared/keyboard/shortcuts'
import { makeInitialProject } from '#shared/show/shows'
import type { BusState, PlayerMemory, PlayerState } from './state'

/** The window with its first show, as it stands until the saved library is back. */
export function initialState(): PlayerState {
  const project = makeInitialProject()
  return {
    projects: [project],
    activeProjectId: project.id,
    activeCategoryId: null,
    categoryActivationSerial: 0,
    search: '',
    columns: 3,
    gridRows: 3,
    uiScale: 100,
    shortcuts: { ...DEFAULT_SHORTCUTS },
    clipboard: null,
    copyTarget: 'tracks',
    revealTrack: null,
    restore: 'running',
    saveState: 'saved',
    selection: { primaryId: null, ids: [] },
    playingId: null,
    playingIds: [],
    startingIds: [],
    monitorPrimaryId: null,
    transportMonitorId: null,
    pendingNavigationId: null,
    navigationFailureReveal: null,
    playbackFailures: new Map(),
    stopAfterPlayingIds: [],
    transportRevision: 0,
    volume: 84,
    outputDeviceId: 'default',
    outputIdentities: [],
    outputVolumeRevision: 0,
    systemVolumeSupported: null,
    monitorSettings: { enabled: false, deviceId: '' },
    monitorSettingsReady: false,
    monitorOutputError: '',
    duckActive: false,
    scheduledRun: null,
    infoNotice: null,
    errorNotice: null,
    showLocked: false,
    guardsRevision: 0,
    windowFullScreen: false,
    projectSwitchPending: false,
    settingsTab: null,
    importBusy: false,
    importProgress: null,
    importProgressHidden: false,
    isDragging: false,
  }
}

const newBus = (): BusState => ({
  over: null,
  commandGeneration: 0,
  anchor: null,
  retry: null,
})

export function newMemory(): PlayerMemory {
  return {
    bus: { main: newBus(), monitor: newBus() },
    playbackLists: new Map(),
    pausedPlayback: new Map(),
    resumePositions: new Map(),
    inspections: new Map(),
    startCommands: new WeakMap(),
    fadeTails: new WeakMap(),
    manualEnds: new Map(),
    navigationGeneration: 0,
    navigationAttempt: null,
    navigationVisual: null,
    projectSwitchGeneration: 0,
    transportFocusRevision: 0,
    selectionAnchorId: null,
    playedSelections: new WeakSet(),
    selectionPreload: null,
    monitorConfigGeneration: 0,
    monitorTransition: false,
    visibleTrackIds: [],
    closing: false,
    librarySaved: false,
    lastSaved: null,
  }
}
