import type { EventName, EventValue } from '#shared/bridge/table'
import type { PlaybackDiagnostics } from './diagnostics/playback-diagnostics'
import type { ForeignFiles } from './foreign/foreign-files'
import type { DesktopHost, HostWindow, PowerBlocker } from './host/host'
import type { MediaLibrary } from './media/media-library'
import type { Preferences } from './preferences/ui-preferences'
import type { ProjectStorage } from './project-storage/project-storage'
import type { ProjectRestartGate } from './project-storage/restart-gate'
import type { Settings } from './settings/areas'
import type { SavedLibrary } from './show/saved-library'
import type { MonitorDisplayStore } from './stage/monitor-display'
import type { Log, StateStorage } from './storage/state-storage'
import type { ImportLocations } from './system/import-locations'
import type { LocalServer } from './web/local-server'

/** What the window needs to open. While the platform gets that ready, all the rest is loaded. */
export interface OpeningContext {
  readonly host: DesktopHost
  readonly log: Log
  /** The variables with which the program was started. */
  readonly environment: NodeJS.ProcessEnv
  readonly storage: StateStorage
  readonly folders: {
    /** The built program. */
    readonly build: string
    /** Logs, caches and the browser's profile; never moves. */
    readonly user: string
    /** Shows, media and settings. */
    readonly project: string
  }
  readonly preferences: Preferences
  readonly monitorDisplay: MonitorDisplayStore
  readonly projectStorage: ProjectStorage
  /** Fills the system's menu in the language of the moment. */
  readonly showMenu: () => void
  /** Tells the main window's page; dropped while there is none. */
  readonly emit: <Name extends EventName>(name: Name, value: EventValue<Name>) => void

  server: LocalServer | null
  mainWindow: HostWindow | null
  /** By the name that the page gave each of them. */
  readonly auxiliaryWindows: Map<string, HostWindow>
  /** The main window is being closed, and work that the close would wait for is refused. */
  closing: boolean
  /** Held while the show lock is on. */
  displayBlocker: PowerBlocker | null
}

/** What the modules of the desktop half share. */
export interface DesktopContext extends OpeningContext {
  readonly foreign: ForeignFiles
  readonly diagnostics: PlaybackDiagnostics
  readonly settings: Settings
  readonly library: SavedLibrary
  readonly media: MediaLibrary
  readonly importLocations: ImportLocations
  /** Holds work back while a move of the project waits for its restart. */
  readonly restartGate: ProjectRestartGate
}
