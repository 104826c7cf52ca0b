/*
 * Builds the whole shared context in one call, from the host and a few services that exist
 * already. Some parts need each other, or a main window that does not exist yet, so they receive
 * functions that look into the context when called instead of values taken now. The fields that
 * change during a run start empty: no server, no windows, not closing. Events for the page go
 * through the context as well, and so reach whichever main window is set at that moment.
 */
import { join } from 'node:path'
import { operation } from '#shared/bridge/table'
import { VERSION } from '#shared/text/product'
import type { DesktopContext } from './context'
import { PlaybackDiagnostics } from './diagnostics/playback-diagnostics'
import { ForeignProcesses } from './foreign/foreign-files'
import { MediaLibrary } from './media/media-library'
import { preferenceEffects } from './preferences/effects'
import { Preferences } from './preferences/ui-preferences'
import { ProjectRestartGate } from './project-storage/restart-gate'
import { Settings } from './settings/areas'
import { SavedLibrary } from './show/saved-library'
import { MonitorDisplayStore } from './stage/monitor-display'
import { RotatingLog } from './storage/rotating-log'
import { findProgram } from './system/find-program.mjs'
import { ImportLocations } from './system/import-locations'
import { programPath } from './system/side-programs'
import { createMenu } from './windows/menu'

/**
 * What must exist before the context does. The project folder is not among the fields, since it
 * comes from the root of the project storage.
 */
export interface Beginnings
  extends Pick<DesktopContext, 'host' | 'log' | 'environment' | 'storage' | 'projectStorage'> {
  buildFolder: string
  userFolder: string
}

/** Makes everything that the desktop half shares. Nothing here reads or writes yet: the start does that. */
export function createContext({
  host,
  log,
  environment,
  storage,
  projectStorage,
  buildFolder,
  userFolder,
}: Beginnings): DesktopContext {
  const { platform, arch, systemRelease, runtime, engine } = host.info
  // Taken once: the paths built from it below are plain strings and would not follow a later
  // change of the root.
  const project = projectStorage.root
  const file = (...names: string[]) => join(project, ...names)
  // The same function becomes part of the context and also serves the preferences, which use it to
  // rebuild the menu.
  const showMenu = createMenu(host)
  const library = new SavedLibrary({
    file: file('state.json'),
    storage,
    log,
    // Refers to a constant that is assigned further down. This is fine as long as the library
    // calls it after this function has got that far; an earlier call would throw.
    repair: (data) => context.media.recoverOrigins(data),
    keepMusic: () => context.media.collector.keepFound(),
  })
  // One instance for both the media library and the import locations.
  const foreign = new ForeignProcesses({ worker: join(buildFolder, 'desktop', 'foreign-worker.js'), log })
  const context: DesktopContext = {
    host,
    log,
    environment,
    foreign,
    storage,
    projectStorage,
    restartGate: new ProjectRestartGate(),
    folders: { build: buildFolder, user: userFolder, project },
    diagnostics: new PlaybackDiagnostics({
      runtime: { version: VERSION, system: `${platform} ${systemRelease}`, arch, runtime, engine },
      file: new RotatingLog(join(userFolder, 'logs', 'playback.log')),
    }),
    preferences: new Preferences({
      file: file('ui-preferences.json'),
      storage,
      effects: preferenceEffects({
        host,
        // Passed as a function because the field is still null here; a value read now would stay
        // null after the window opens.
        mainWindow: () => context.mainWindow,
        rebuildMenu: showMenu,
      }),
    }),
    settings: new Settings({ folder: project, storage }),
    monitorDisplay: new MonitorDisplayStore({
      file: file('pro-settings-monitorDisplay.json'),
      storage,
      log,
    }),
    media: new MediaLibrary({
      foreign,
      project,
      user: userFolder,
      storage,
      library,
      // A development run takes the installed one where it lies: elsewhere it could miss its libraries.
      ffmpegPath: host.info.packaged
        ? programPath(host.info, buildFolder, 'ffmpeg', 'ffmpeg')
        : (findProgram('ffmpeg') ?? 'ffmpeg'),
      flacWorker: join(buildFolder, 'desktop', 'flac-worker.js'),
      version: VERSION,
      log,
    }),
    library,
    importLocations: new ImportLocations({
      foreign,
      file: file('import-locations.json'),
      storage,
      // Evaluated on demand, so building the context does not ask the host for these folders.
      fallbacks: () => [host.path('downloads'), host.path('home')],
      log,
    }),
    showMenu,
    // Translates the name of an event into its channel by the bridge's table. Nothing is queued:
    // an event sent before the window exists, or after it is gone, is lost.
    emit(name, value) {
      const window = context.mainWindow
      // The field can still hold a window that was destroyed, so a check for null alone is not
      // enough.
      if (window && !window.destroyed) window.send(operation(name).channel, value)
    },
    server: null,
    mainWindow: null,
    auxiliaryWindows: new Map(),
    closing: false,
    displayBlocker: null,
  }
  return context
}
