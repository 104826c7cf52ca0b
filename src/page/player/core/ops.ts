import type { MonitorSettings } from '#shared/audio/monitor-settings'
import type { ShortcutTarget } from '#shared/keyboard/assignment'
import type { ShortcutChord } from '#shared/keyboard/shortcuts'
import type {
  NavigationDirection,
  NavigationScope,
  ShowNavigationDecision,
} from '#shared/show/order/navigation'
import type { AudioTrack, Category, PersistedState, Project, ShowView, Track } from '#shared/show/records'
import type { PlaybackLease } from '../../audio/capacity'
import type { Deck, OutputBus, StopMode } from '../../audio/decks/deck'
import type { OutputChange } from '../../audio/outputs/handoff'
import type { EditingOps } from '../../editing/ops'
import type { ImportOps } from '../../media/import/import-host'
import type { TransferSession } from '../../packages/transfer-session'
import type { Tap } from '../hands/overtaking'
import type { Refusal } from './guards'
import type { Caller, Person } from './moments'
import type {
  PlaybackList,
  PlaybackSession,
  ScheduledRun,
  SelectionRecord,
  SettingsTab,
  StandbySource,
} from './state'

/** A partial card; a field that is present with `undefined` clears the card's field. */
export type TrackPatch = Partial<Omit<AudioTrack, 'id' | 'kind'>> | Partial<Omit<Track, 'id' | 'kind'>>

export interface NoticeOps {
  /**
   * Shows a message in its slot, in place of the one before: information 4.5 s, errors 8 s. A lasting error stays
   * until it is closed.
   */
  notify(message: string, kind?: 'info' | 'error' | 'lasting'): void
  closeNotice(kind: 'info' | 'error'): void
}

export interface StateOps {
  /** Another show begins with all its music. */
  setActiveProjectId(id: string): void
  setActiveCategoryId(id: ShowView): void
  /** Without a list, the primary card is the whole selection. */
  setSelection(primaryId: string | null, ids?: readonly string[]): void
  setTransportMonitorId(id: string | null): void
  clearNavigationVisual(): void
  /** The card as it is played: one that stops after playing doesn't loop, and others may decide it for a while. */
  scheduledTrack<T extends Track>(track: T): T
  /** The bus on which the card should sound now. */
  desiredOutputBus(track: Track): OutputBus
  deckOutputBus(id: string): OutputBus
  toggleDucking(): void
  setSearch(text: string): void
  setGrid(size: { columns?: number; gridRows?: number }): void
  setUiScale(percent: number): void
  /** The function menu, with the general settings. */
  openSettings(): void
  /** The function menu, with a feature's panel or the way to the makers. */
  openProSettings(tab: SettingsTab): void
  closeSupport(): void
}

export interface LibraryOps {
  patchTrack(id: string, patch: TrackPatch): void
  /** Several cards in one step: each costs a look at the whole library. No patch leaves a card as it is. */
  patchTracks(ids: Iterable<string>, patchFor: (track: Track, project: Project) => TrackPatch | null): void
  /** Puts one record of a show in the place of another. */
  replaceProject(project: Project, next: Project): void
  updateActiveProject(update: (project: Project) => Project): void
  setTracks(update: (tracks: readonly Track[]) => readonly Track[]): void
  setCategories(update: (categories: readonly Category[]) => readonly Category[]): void
  /** Takes the played marks off the active show's cards. */
  resetPlayedTracks(): void
}

/** What a deck is doing, for whoever may not touch it. */
export interface DeckFacts {
  readonly id: string
  readonly bus: OutputBus
  /** In seconds of the card. */
  readonly position: number
  /** Another one with each start and each stop. */
  readonly generation: number
  /** "stalled" waits for data. A card that fades out sounds. */
  readonly phase: 'silent' | 'starting' | 'stalled' | 'sounding'
  readonly seeking: boolean
  /** In seconds of the audio clock. */
  readonly stop: { readonly mode: StopMode; readonly remaining: number } | null
  /** The position at which the card has risen to its full level; 0 without a fade-in. */
  readonly fadeInUntil: number
}

export interface SessionOps {
  /** All decks as they are now. */
  readDecks(): readonly DeckFacts[]
  /** None: refused, and the operator was told. */
  reservePlaybackStart(tracks: readonly Track[], exclusiveBuses?: readonly OutputBus[]): PlaybackLease | null
  readPlaybackSession(id: string | null, candidate?: Track): PlaybackSession | null
  /** The transport of the main bus follows this card, which stands there. */
  turnPrimary(id: string | null, seconds: number): void
  /** Something changed about decks, queues or anchors that the transport view shows. */
  transportChanged(): void
  /** The card is no longer heard. */
  removePlaying(id: string): void
  /** Finds the next primary card of the main bus. */
  handoffPrimary(finishedId: string): void
  failPlayback(track: Track, deck: Deck, message: string): void
}

export interface ImportedCheckOptions {
  /** The import that the cards came with; its cancellation ends the checks. */
  readonly transfer: Pick<TransferSession, 'signal' | 'onCancel'>
  onProgress(done: number, total: number): void
  /** The desktop half doesn't confirm yet that the checks are over: the operator can cancel them again. */
  onUnconfirmed(): void
}

export interface RestoreOps {
  /** Checks the cards of an imported show; completes when no check of them can run any more. */
  verifyRestoredTracks(tracks: readonly Track[], options: ImportedCheckOptions): Promise<void>
  /** The card still waits for its media check, or for the answer to reach the library. */
  isRestoredResourcePending(id: string): boolean
  /** Whoever starts the card hears it: one that waits for its check is checked first. */
  canPlay(track: Track): boolean
  /** Checks these cards before all others; answers those that still exist, as they are now. */
  prepareRestoredTracks(ids: readonly string[]): Promise<Track[]>
  /** The library reports the cards on screen: they are checked and drawn first. */
  setResourceVisibleTrackIds(ids: readonly string[]): void
}

export interface SavingOps {
  /** The saved form of the library as it is now. */
  persistedSnapshot(): PersistedState
  saveDesktopState(snapshot: PersistedState): Promise<{ ok: boolean }>
  /** Writes what changed since the last write; without `force` at most every 2 s. Fails when the write does. */
  saveNow(force: boolean): Promise<void>
  /**
   * Writes the library as it will be, and lets `show` change the window as soon as that is safe on the disk; nothing
   * else is written in between. Fails when the write does, and then nothing has changed.
   */
  saveAhead(
    projects: readonly Project[],
    view: Pick<PersistedState, 'activeCategoryId' | 'selectedId'>,
    show: () => void,
  ): Promise<void>
  /** A change is waiting to be written. */
  savePending(): boolean
}

export interface UpkeepOps {
  /** Cards without a waveform are looked for again. */
  wakeWaveformRecovery(): void
  /** Stored media that nothing names any more can go soon. */
  requestMediaCollection(): void
  /** The same now, unless something brings media in. Fails when the desktop side does. */
  collectMedia(): Promise<void>
}

export interface DeckOps {
  /** The card's deck on that bus, built or reused; none when it can't be built now. `by` is missing when it doesn't start. */
  ensureDeck(track: Track, requestedBus?: OutputBus, by?: Caller): Deck | null
  /** Called when a start has really sounded. */
  markDeckPlayed(id: string, deck: Deck): void
}

export interface DepartureOps {
  /** The card sounds, fades out, starts or waits to start. */
  isCardInUse(id: string): boolean
  isAnyCardInUse(): boolean
  /** Their decks go, silent at once; the next start opens the cards' files anew. */
  letDecksGo(ids: readonly string[]): void
  /** The cards are deleted: nothing of them sounds or starts any more, and no list or position names them. */
  letCardsGo(ids: readonly string[]): void
}

export interface CuePointOps {
  /** A playhead that the in point has overtaken goes along; what plays behind it goes on. */
  followInPoint(id: string, position: number): void
  /** An out point that is put onto the playhead ends the card by hand: no standby room follows. */
  noteEndByHand(id: string, out: number): void
}

interface AnyStart {
  /** Asked before the work and after every wait; false ends the start without a word. */
  readonly startAllowed?: () => boolean
  /** A reservation that the caller holds already. */
  readonly admission?: PlaybackLease
}

type ByHand = AnyStart & { readonly by?: Person }

/** What kind of start it is. `restart: false` goes on where the card stands. */
export type StartOptions =
  /** A card is played by itself. `mayFocus`, asked when it sounds: may the transport turn to it? */
  | (ByHand & {
      readonly kind?: 'cue'
      /** By its own key, whatever is selected. */
      readonly key?: true
      readonly restart?: false
      readonly scope?: NavigationScope
      readonly mayFocus?: () => boolean
    })
  /** One of several that start together. */
  | (ByHand & { readonly kind: 'layer' })
  /** Goes on as if it had never stopped. */
  | (ByHand & { readonly kind: 'resume' })
  /** By "next" or "previous", which has this generation. */
  | (ByHand & {
      readonly kind: 'navigation'
      readonly scope: NavigationScope
      readonly generation: number
    })
  /** By a marker, on top of whatever sounds. */
  | (AnyStart & { readonly kind: 'marker' })
  /** The end of a card jumps to its standby room. */
  | (AnyStart & { readonly kind: 'standby'; readonly source: StandbySource })
  /** A sequence goes on; `list` is that of the card that has ended. */
  | (AnyStart & { readonly kind: 'sequence'; readonly list: PlaybackList })
  /** The main output is this card's alone. */
  | (AnyStart & {
      readonly kind: 'automatic'
      readonly by: 'timecode' | 'schedule'
      readonly restart?: false
      /** Where it begins, in seconds of the card; asked when its deck is taken. */
      readonly position?: () => number
    })

/** "broken": the card's file can't be played, and nothing newer has taken its place. */
export type StartOutcome = 'sounding' | 'withdrawn' | 'broken'

export interface StartOps {
  /** The one way to start a music card, on the bus where it belongs. It reports what went wrong itself. */
  playCue(track: Track, options?: StartOptions): Promise<StartOutcome>
}

/** Without `by`, the operator acts. */
/** Read anew at each use. */
export interface OutsideClock {
  /** It runs at full speed; else it stands. */
  readonly running: boolean
  /** Since the card's IN point. */
  seconds(): number
  /** It has let the card start: how that went. */
  started(outcome: StartOutcome): void
}

export interface ChaseOps {
  /** Puts a music card where the clock is, and starts or parks it. To be called each time that the clock tells itself. */
  followClock(id: string, clock: OutsideClock): void
}

export interface StopOps {
  /** Fades one card out with its own fade; used when another one takes its place. */
  fadeAndStopDeck(id: string): void
  /** Without seconds, by each card's own fade when the preference says so, else at once. */
  stopSelectedDecks(ids: readonly string[], mode: StopMode, seconds?: number, by?: Caller): void
  /** All that sounds or is about to; each card goes on where it stands. */
  pauseAll(by?: Caller): void
  stopMonitorOutput(): void
  /** Everything that still waits to start gives up; true when a start waited for its media check. */
  withdrawStarts(): boolean
  stopAll(by?: Caller): void
  fadeStopAll(seconds?: number, by?: Caller): void
  /** Everything in the hall, at once, to make room for a plan. */
  stopMainForSchedule(): void
  /** The stop button. */
  requestStopAll(by?: Caller): void
  /** The Escape key. */
  requestEscapeStopAll(by?: Caller): void
}

export interface SelectionOps {
  selectTrack(track: Track, intent?: 'replace' | 'toggle' | 'range', by?: Person): void
  selectManyTracks(ids: Iterable<string>): void
  /** The start that will probably follow finds the card's deck ready. */
  openAhead(track: Track): void
  /** Decides which sounding card the transport follows after a selection. */
  followSelectedPlayback(ids: readonly string[], focusedId?: string): void
  /** Keeps the sequence's subset in step with the selection it is started from. */
  prepareSequentialStart(project: Project, scope: NavigationScope, selectedIds: readonly string[]): void
}

export interface CommandOps {
  /** Enter. */
  playSelectionCommand(): void
  restartSelection(): void
  playSelected(): void
  /** Space, and the transport's button. */
  toggleCurrentPlayback(): void
  /** "main" seeks the primary card, "display" the card that the transport shows. */
  seekTo(ratio: number, source?: 'display' | 'main', by?: Caller): void
}

export interface ShowOps {
  chooseProject(id: string): Promise<void>
}

export interface OpeningOps {
  chooseCategory(id: ShowView): void
  /** A double click on a card. */
  handlePlayTrack(track: Track): void
}

export interface LocatingOps {
  locateTransportTrack(): void
  locateFirstError(): void
}

export interface WindowOps {
  toggleShowLock(): Promise<void>
  /** The operator chooses the programme's output. */
  changeOutput(deviceId: string): Promise<void>
  // The window's own buttons, where the system leaves them to the page.
  toggleFullScreen?(): Promise<void>
  minimizeWindow?(): void
  toggleMaximizeWindow?(): void
  closeWindow?(): void
}

export interface VolumeOps {
  changeVolume(value: number): void
  /** The volume that the programme's fader stands for: full while the system's own volume does its work. */
  faderVolume(): number
  /** The operator's slider moves the computer's own volume. */
  usesSystemVolume(): boolean
  /** Before each start: true when the programme plays on the chosen output. */
  preparePlayback(wanted: () => boolean): Promise<boolean>
  /** Moves the programme to another output, or back if that fails. */
  changeOutputDevice(deviceId: string): Promise<OutputChange>
  /** The same for an output that is gone; null while somebody is choosing another one already. */
  replaceLostOutput(deviceId: string): Promise<OutputChange> | null
}

/** What "next" or "previous" would do now, and on which bus. */
export type NavigationDecision = ShowNavigationDecision & { readonly route: OutputBus }

export interface NavigationOps {
  captureNavigationScope(track: Track): NavigationScope
  /** The bus has advanced to this card. */
  commitShowNavigation(
    trackId: string,
    scope: NavigationScope,
    route: OutputBus,
    generation?: number,
    selection?: SelectionRecord,
  ): void
  /** A selected card that just stopped counts as the show's progress: "next" goes past it. */
  retainSelectedProgress(id: string, route: OutputBus): void
  navigationDecision(
    direction: NavigationDirection,
    route?: OutputBus,
    selection?: SelectionRecord,
  ): NavigationDecision
  /**
   * Plays the next or the previous card; null when it sounds. A refusal isn't shown: the caller knows who has to read it.
   * A phone moves the main output, and only the show that it lists.
   */
  navigateTrack(direction: NavigationDirection, by?: Person, tap?: Tap): Promise<Refusal | null>
}

export interface SequenceOps {
  /** Plays the open view in order: the selected cards, or all of them. */
  setSequentialPlay(on: boolean): void
}

export interface AdvanceOps {
  /** A card reached its end by itself: decides what follows. */
  advanceSequential(finishedId: string, generation: number): Promise<void>
  /** The file of a sounding card has failed: its sequence goes on without it. */
  advanceAfterFailure(failedId: string): Promise<void>
  /** What its end will start by itself: null for nothing, undefined when the show goes on by hand from there. */
  cardAfterEnd(id: string): AudioTrack | null | undefined
}

export interface ScheduledRunOps {
  /** Something sounds in the hall, or is about to; `exceptId` names a card whose place the caller holds. */
  isMainOutputInUse(exceptId?: string): boolean
  /** Stops at once what sounds in the hall, and starts the run's card. `startAllowed` is asked after every wait. */
  startScheduledRun(run: ScheduledRun, startAllowed: () => boolean): Promise<StartOutcome>
  /** Its card goes on, and nothing follows it. */
  cancelScheduledRun(): void
}

export interface GroupOps {
  /** Starts the selected cards together, or those given. */
  playTrackGroup(options?: { tracks?: readonly Track[]; admission?: PlaybackLease }): Promise<void>
}

export interface MarkerOps {
  ensureMarkerPlayback(id: string, deck: Deck): void
}

export interface MonitorOps {
  changeMonitorSettings(settings: MonitorSettings): Promise<void>
  changeTrackMonitorOutput(ids: readonly string[], on: boolean): void
}

export interface ShortcutAnswer {
  readonly ok: boolean
  /** What the recorder shows beside the key. */
  readonly message: string
}

export interface ShortcutOps {
  assignShortcut(target: ShortcutTarget, chord: ShortcutChord | null): ShortcutAnswer
  resetShortcuts(): ShortcutAnswer
  /** Who would lose the key to this target, as a list in the operator's language; empty when nobody has it. */
  shortcutHolders(target: ShortcutTarget, chord: ShortcutChord): string
}

/**
 * Everything the Player can do. Read an operation from here when you call it, never earlier: the
 * subjects call each other in circles. An operation keeps its identity as long as the window lives.
 */
export interface PlayerOps
  extends NoticeOps,
    StateOps,
    LibraryOps,
    SessionOps,
    RestoreOps,
    SavingOps,
    UpkeepOps,
    DeckOps,
    DepartureOps,
    CuePointOps,
    StartOps,
    ChaseOps,
    StopOps,
    SelectionOps,
    CommandOps,
    ShowOps,
    OpeningOps,
    LocatingOps,
    WindowOps,
    VolumeOps,
    NavigationOps,
    SequenceOps,
    AdvanceOps,
    ScheduledRunOps,
    GroupOps,
    MarkerOps,
    MonitorOps,
    ShortcutOps,
    EditingOps,
    ImportOps {}

/** What only the Player's own folders call of each other. */
type InnerOps =
  | 'advanceAfterFailure'
  | 'advanceSequential'
  | 'captureNavigationScope'
  | 'changeOutputDevice'
  | 'clearNavigationVisual'
  | 'commitShowNavigation'
  | 'endImport'
  | 'ensureDeck'
  | 'ensureMarkerPlayback'
  | 'fadeAndStopDeck'
  | 'faderVolume'
  | 'failPlayback'
  | 'followSelectedPlayback'
  | 'handoffPrimary'
  | 'markDeckPlayed'
  | 'openAhead'
  | 'persistedSnapshot'
  | 'playSelected'
  | 'prepareSequentialStart'
  | 'removePlaying'
  | 'replaceLostOutput'
  | 'retainSelectedProgress'
  | 'saveDesktopState'
  | 'savePending'
  | 'setTransportMonitorId'
  | 'stopMonitorOutput'
  | 'transportChanged'
  | 'turnPrimary'
  | 'wakeWaveformRecovery'
  | 'withdrawStarts'

/** What views and other subjects may do. */
export type PlayerFace = Omit<PlayerOps, InnerOps>
