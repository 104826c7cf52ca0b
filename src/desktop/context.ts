import type { EventName, EventValue } from '#shared/bridge/table'
import type { Project } from '#shared/show/records'
import type { RestartGate } from './bridge/restart-gate'
import type { DesktopHost, HostWindow, PowerBlocker } from './host/host'
import type { Preferences } from './preferences/ui-preferences'
import type { Settings } from './settings/areas'
import type { SavedLibrary } from './show/saved-library'
import type { Log, StateStorage } from './storage/state-storage'
import type { LocalServer } from './web/local-server'

export type { Project }

/** What the modules of the desktop half share. */
export interface DesktopContext {
  readonly host: DesktopHost
  readonly log: Log
  readonly storage: StateStorage
  readonly folders: {
    /** Logs, caches and the browser's profile; never moves. */
    readonly user: string
    /** Shows, media and settings. */
    readonly project: string
  }
  readonly preferences: Preferences
  readonly settings: Settings
  readonly library: SavedLibrary
  /** Present while the project data can be moved to another folder. */
  readonly restartGate?: RestartGate
  /** Tells the main window's page; dropped while there is none. */
  readonly emit: <Name extends EventName>(name: Name, value: EventValue<Name>) => void

  server: LocalServer | null
  mainWindow: HostWindow | null
  /** By the name that the page gave each of them. */
  readonly auxiliaryWindows: Map<string, HostWindow>
  /** True until the main window stands with its first page. */
  starting: boolean
  /** The main window is being closed, and work that the close would wait for is refused. */
  closing: boolean
  /** Held while the show lock is on. */
  displayBlocker: PowerBlocker | null
}
