import type { Guards } from './guards'
import type { Moments } from './moments'
import type { PlayerOps } from './ops'

/** Who answers something can't be refused without a word. */
type DoorOf<Operation extends (...given: never[]) => unknown> =
  ReturnType<Operation> extends void | Promise<void> ? 'command' | 'mix' | 'edit' | 'free' : 'free'

/**
 * What may refuse each operation, whoever calls it. A "command" does nothing while `guards.commands()`, an "edit" nothing
 * while `guards.edits()`. "Mix" is a command that starts, moves and stops no card, and yet changes what the hall hears or
 * will hear: it is told as a moment. "Free" is what only reads, what checks and imports write with under the show lock,
 * and what tells the operator why it refuses.
 */
const DOORS: { readonly [Name in keyof PlayerOps]-?: DoorOf<NonNullable<PlayerOps[Name]>> } = {
  notify: 'free',
  closeNotice: 'free',

  // The view.
  setActiveProjectId: 'free',
  setActiveCategoryId: 'command',
  setSelection: 'command',
  setTransportMonitorId: 'free',
  clearNavigationVisual: 'free',
  scheduledTrack: 'free',
  desiredOutputBus: 'free',
  deckOutputBus: 'free',
  toggleDucking: 'mix',
  setSearch: 'free',
  setGrid: 'free',
  setUiScale: 'free',
  openSettings: 'free',
  openProSettings: 'free',
  closeSupport: 'free',
  chooseCategory: 'free',
  chooseProject: 'free',
  selectTrack: 'command',
  selectManyTracks: 'command',
  followSelectedPlayback: 'command',
  openAhead: 'free',
  locateTransportTrack: 'free',
  locateFirstError: 'free',

  // The library.
  patchTrack: 'free',
  patchTracks: 'free',
  replaceProject: 'free',
  updateActiveProject: 'free',
  setTracks: 'free',
  setCategories: 'free',
  resetPlayedTracks: 'free',
  verifyRestoredTracks: 'free',
  isRestoredResourcePending: 'free',
  canPlay: 'free',
  prepareRestoredTracks: 'free',
  setResourceVisibleTrackIds: 'free',
  persistedSnapshot: 'free',
  saveDesktopState: 'free',
  saveNow: 'free',
  saveAhead: 'free',
  savePending: 'free',
  wakeWaveformRecovery: 'free',
  requestMediaCollection: 'free',
  collectMedia: 'free',

  // Playing.
  readDecks: 'free',
  reservePlaybackStart: 'free',
  readPlaybackSession: 'free',
  turnPrimary: 'free',
  transportChanged: 'free',
  removePlaying: 'free',
  handoffPrimary: 'free',
  failPlayback: 'free',
  ensureDeck: 'free',
  markDeckPlayed: 'free',
  ensureMarkerPlayback: 'free',
  isCardInUse: 'free',
  isAnyCardInUse: 'free',
  letDecksGo: 'free',
  letCardsGo: 'free',
  followInPoint: 'free',
  noteEndByHand: 'free',
  playCue: 'free',
  followClock: 'free',
  playTrackGroup: 'command',
  handlePlayTrack: 'free',
  playSelectionCommand: 'free',
  restartSelection: 'command',
  playSelected: 'command',
  toggleCurrentPlayback: 'command',
  seekTo: 'command',
  fadeAndStopDeck: 'free',
  stopSelectedDecks: 'command',
  pauseAll: 'command',
  stopMonitorOutput: 'free',
  withdrawStarts: 'free',
  stopAll: 'free',
  fadeStopAll: 'free',
  requestStopAll: 'free',
  requestEscapeStopAll: 'free',

  // The order of the show.
  captureNavigationScope: 'free',
  commitShowNavigation: 'command',
  retainSelectedProgress: 'command',
  navigationDecision: 'free',
  navigateTrack: 'free',
  advanceSequential: 'command',
  advanceAfterFailure: 'command',
  cardAfterEnd: 'free',
  isMainOutputInUse: 'free',
  startScheduledRun: 'free',
  cancelScheduledRun: 'free',
  stopMainForSchedule: 'free',
  prepareSequentialStart: 'free',
  setSequentialPlay: 'mix',

  // Outputs, keys and the window.
  changeVolume: 'mix',
  faderVolume: 'free',
  usesSystemVolume: 'free',
  preparePlayback: 'free',
  changeOutputDevice: 'free',
  replaceLostOutput: 'free',
  changeOutput: 'free',
  changeMonitorSettings: 'edit',
  changeTrackMonitorOutput: 'edit',
  assignShortcut: 'free',
  shortcutHolders: 'free',
  resetShortcuts: 'free',
  toggleShowLock: 'free',
  toggleFullScreen: 'free',
  minimizeWindow: 'free',
  toggleMaximizeWindow: 'free',
  closeWindow: 'free',

  // Editing.
  reorderProjects: 'edit',
  reorderCategories: 'edit',
  reorderOrCopyTracks: 'edit',
  moveTrackToEmptySlot: 'edit',
  dropTracksToSidebar: 'edit',
  insertTrackCopies: 'edit',
  copySelectedTracks: 'free',
  pasteCopiedTracks: 'edit',
  duplicateSelectedTracks: 'free',
  setTrackSortMode: 'edit',
  compactTrackSlots: 'edit',
  updateTracksById: 'edit',
  changeStopAfterPlaying: 'edit',
  updateStageCueRange: 'edit',
  addNote: 'edit',
  addProgram: 'edit',
  openTextCard: 'free',
  openProjectDialog: 'free',
  openCategoryDialog: 'free',
  requestDeleteTracks: 'edit',
  requestDeleteSelectedTracks: 'edit',
  requestDeleteAbnormalTracks: 'edit',
  changeDialog: 'free',
  submitDialog: 'free',
  closeDialog: 'free',
  requestStandbyTarget: 'edit',
  commitStandbyTarget: 'free',
  addStageMarker: 'edit',
  removeStageMarker: 'edit',
  clearStageMarkers: 'edit',
  linkStageMarker: 'edit',
  unlinkStageMarker: 'edit',

  // Bringing music in.
  requestImport: 'free',
  onDrop: 'free',
  blockBusyImportDrag: 'free',
  beginImportSession: 'free',
  consumeImportResult: 'free',
  validateImportTarget: 'free',
  insertImportedFiles: 'free',
  checkpointImportedMusic: 'free',
  finishImportSession: 'free',
  cancelCurrentImport: 'free',
  endImport: 'free',
}

type Operation = (...given: unknown[]) => unknown
type Joined<Groups extends readonly unknown[]> = Groups extends readonly [infer First, ...infer Rest]
  ? First & Joined<Rest>
  : unknown

/** One record of all groups. Two operations of one name end the program's start: one would never be called. */
export function joinOperations<Groups extends readonly object[]>(...groups: Groups): Joined<Groups> {
  const joined = new Map<string, unknown>()
  for (const [name, operation] of groups.flatMap((group) => Object.entries(group))) {
    if (joined.has(name)) throw new Error(`two subjects of the Player bring an operation "${name}"`)
    joined.set(name, operation)
  }
  return Object.fromEntries(joined) as Joined<Groups>
}

/** Puts its door around each operation, once: views are memoised by what they call. */
export function behindDoors(
  operations: PlayerOps,
  { guards, moments }: { readonly guards: Guards; readonly moments: Moments },
): PlayerOps {
  const guarded = Object.entries(operations).map(([name, operation]: [string, Operation]) => {
    const door = DOORS[name as keyof PlayerOps]
    if (door === 'free') return [name, operation]
    const refuses = door === 'edit' ? () => guards.edits() : () => guards.commands()
    const enter = (...given: unknown[]) => {
      // Some callers wait for the answer; to all others it is nothing.
      if (refuses()) return Promise.resolve()
      if (door === 'mix') moments.tell('mix', null)
      return operation(...given)
    }
    return [name, enter]
  })
  return Object.fromEntries(guarded)
}
