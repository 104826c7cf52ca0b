import type { MonitorSettings } from '#shared/audio/monitor-settings'
import type { ShortcutMap } from '#shared/keyboard/shortcuts'
import type { ScheduleSnapshot } from '#shared/schedule/targets'
import type { Stop } from '#shared/scope'
import type { NavigationPosition, NavigationRetry, NavigationScope } from '#shared/show/order/navigation'
import type { CueClipboard } from '#shared/show/places/copies'
import type { PersistedState, Project, ShowView, Track } from '#shared/show/records'
import type { Deck, OutputBus } from '../../audio/decks/deck'
import type { OutputIdentity } from '../../audio/outputs/system-volume'
import type { FeatureId } from '../../features'
import type { ImportFeedback } from '../../media/import/import-host'

/** Replaced by every selection, never changed: the same record means that nobody selected since. */
export interface SelectionRecord {
  /** The card that the inspector and the play key mean. */
  readonly primaryId: string | null
  readonly ids: readonly string[]
}

/** Asks the library to scroll to a card; `request` grows, so that the same card can be asked for again. */
export interface Reveal {
  readonly id: string
  readonly request: number
}

/** "failed": the saved library could not be read, so nothing is saved or collected in this run. */
export type RestoreState = 'running' | 'done' | 'failed'
export type SaveState = 'saved' | 'saving' | 'error'

/** What the window shows. Changing a field redraws the views that read it, once per frame. */
export interface PlayerState extends ImportFeedback {
  // The library and its view. The active show and category are also the scope of a new start.
  readonly projects: readonly Project[]
  readonly activeProjectId: string
  readonly activeCategoryId: ShowView
  /** Grows with every choice of a category, of the same one too. */
  readonly categoryActivationSerial: number
  readonly search: string
  readonly columns: number
  readonly gridRows: number
  readonly uiScale: number
  readonly shortcuts: ShortcutMap
  /** Copied in full: it can be pasted when its source is gone. */
  readonly clipboard: CueClipboard | null
  /** What copy and duplicate act on. */
  readonly copyTarget: 'tracks' | 'category'
  readonly revealTrack: Reveal | null
  readonly restore: RestoreState
  readonly saveState: SaveState

  readonly selection: SelectionRecord

  // The transport. The primary card is the one that the transport and the elapsed clock follow.
  readonly playingId: string | null
  /** Every card that is heard, in the order in which they began. */
  readonly playingIds: readonly string[]
  /** Cards whose start takes so long that the operator has to be told. */
  readonly startingIds: readonly string[]
  readonly monitorPrimaryId: string | null
  /** The monitor card that the transport bar shows in place of the primary card. */
  readonly transportMonitorId: string | null
  /** The card that "next" or "previous" is starting. */
  readonly pendingNavigationId: string | null
  readonly navigationFailureReveal: Reveal | null
  /** Text of the card's last failed playback; goes when the card sounds again. */
  readonly playbackFailures: ReadonlyMap<string, string>
  /** Cards that play on to their end and start nothing after it. */
  readonly stopAfterPlayingIds: readonly string[]
  /** Grows when something changed that the transport view reads outside this record: decks, anchors. */
  readonly transportRevision: number

  // Volume and outputs.
  readonly volume: number
  readonly outputDeviceId: string
  readonly outputIdentities: readonly OutputIdentity[]
  /** Grows when an output change has ended: fader, reader and writer of the volume start afresh. */
  readonly outputVolumeRevision: number
  /** Unknown until the system has answered once. */
  readonly systemVolumeSupported: boolean | null
  readonly monitorSettings: MonitorSettings
  /** They were read or chosen: until then nobody knows whether the output is on. */
  readonly monitorSettingsReady: boolean
  readonly monitorOutputError: string
  readonly duckActive: boolean

  /** What a plan has started, as long as nobody takes over. Its card may have fallen silent. */
  readonly scheduledRun: ScheduledRun | null

  // The window.
  readonly infoNotice: string | null
  readonly errorNotice: string | null
  readonly showLocked: boolean
  /** Grows when something changed, outside this record, on which an answer of the guards hangs. */
  readonly guardsRevision: number
  readonly windowFullScreen: boolean
  readonly projectSwitchPending: boolean
  /** What the function menu shows; null while it is closed. */
  readonly settingsTab: SettingsTab | null
}

/** Cards that a plan plays one after the other; replaced with each card. */
export interface ScheduledRun {
  readonly snapshot: ScheduleSnapshot
  readonly currentId: string
  /** 1 to 10: a plan that counts more takes its place. */
  readonly priority: number
  readonly title: string
}

/** A part of the function menu. */
export type SettingsTab = 'general' | 'contact' | FeatureId

export interface StandbySource {
  readonly projectId: string
  readonly categoryId: string
  readonly trackId: string
}

/**
 * What a card is to the show while it plays:
 * - "song": the show stands at it.
 * - "standby": a song's end has jumped to it, and the show still stands at that song.
 * - "jingle": its key has laid it over what plays. It has no say in what follows, which waits for its end.
 * - "marker": a marker has begun it. It has no say either, and nothing waits for it.
 */
export type PlaybackRole = 'song' | 'standby' | 'jingle' | 'marker'

/** Where a running card came from; written by its start, read when it ends. */
export interface PlaybackList {
  readonly projectId: string
  readonly categoryId: string
  /** The view whose sequential play this run belongs to. */
  readonly sequenceCategoryId: ShowView
  /** Its end starts the next card of that view, where it is played in order. */
  readonly goesOn: boolean
  readonly role: PlaybackRole
  /** The card whose end jumped to this one. */
  readonly standbySource?: StandbySource | undefined
  readonly navigationScope: NavigationScope
}

/** Where a paused card goes on; valid only for the same file on the same bus. */
export interface PausedPlayback {
  readonly sourceUrl: string
  readonly position: number
  readonly outputBus: OutputBus
}

/** One card's playback as the transport sees it. */
export interface PlaybackSession {
  readonly track: Track
  /** Only while it plays the card's present file on the card's present bus. */
  readonly deck: Deck | null
  readonly position: number
  readonly outputBus: OutputBus
  readonly sounding: boolean
}

export interface NavigationAttempt {
  readonly route: OutputBus
  readonly anchor: NavigationPosition
  readonly generation: number
}

export interface WaitingStart {
  readonly role: PlaybackRole
}

export interface EndedCard {
  readonly id: string
  /** It has come to its end by itself, so that its standby room may follow. */
  readonly jumps: boolean
}

/** What main and monitor bus each have for themselves. */
export interface BusState {
  /** What ended last, as long as no other song has begun: a jingle may sound on, and what follows waits for that. */
  over: EndedCard | null
  /** Raised by every command on the bus; whoever waited compares it. */
  commandGeneration: number
  /** The card that it last advanced to. */
  anchor: NavigationPosition | null
  retry: NavigationRetry | null
}

/** Working memory of the operations: read and written at once, and no view is told. */
export interface PlayerMemory {
  readonly bus: Readonly<Record<OutputBus, BusState>>
  readonly playbackLists: Map<string, PlaybackList>
  readonly pausedPlayback: Map<string, PausedPlayback>
  /** Where the next deck of a card begins. */
  readonly resumePositions: Map<string, number>
  /** Card to the start that waits for its media check; a start that doesn't stand here any more gives up. */
  readonly inspections: Map<string, WaitingStart>
  /** The command of its bus that last started the deck: an exclusive start replaces only older ones. */
  readonly startCommands: WeakMap<Deck, number>
  /** Decks that an exclusive start fades out, at that generation: they don't count against the limit. */
  readonly fadeTails: WeakMap<Deck, number>
  /** Card to the deck generation whose end the operator reached by hand. */
  readonly manualEnds: Map<string, number>
  navigationGeneration: number
  navigationAttempt: NavigationAttempt | null
  /** The navigation whose pending mark is shown. */
  navigationVisual: number | null
  /** Raised by every choice of a show: a start that waited through one gives up. */
  projectSwitchGeneration: number
  /** Raised whenever the transport's monitor card is set. */
  transportFocusRevision: number
  selectionAnchorId: string | null
  /** Selections that have been played since, or a card of them: "next" goes on from there. */
  readonly playedSelections: WeakSet<SelectionRecord>
  /** Will build the deck of the selected card. */
  selectionPreload: Stop | null
  /** Raised when the monitor output is switched off or lost. */
  monitorConfigGeneration: number
  /** A change of the monitor settings is being applied. */
  monitorTransition: boolean
  /** The cards that the library shows. */
  visibleTrackIds: readonly string[]
  /** The window is about to close: nothing new may begin. */
  closing: boolean
  /** The newest save has succeeded. */
  librarySaved: boolean
  /** What was last written, and when (milliseconds since the epoch). */
  lastSaved: { readonly snapshot: PersistedState; readonly at: number } | null
}
