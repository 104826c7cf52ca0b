/*
 * Turns the context that opened the window into the full one, by adding the remaining parts to the
 * same object. Whoever already holds the opening context therefore shares its window, server and
 * closing flag with the holders of the full one. The show library and the media library need each
 * other: media receives the library directly, while the library receives functions that find media
 * through the context when they are called.
 */
import { join } from 'node:path'
import { VERSION } from '#shared/text/product'
import type { DesktopContext, OpeningContext } from './context'
import { PlaybackDiagnostics } from './diagnostics/playback-diagnostics'
import { ForeignProcesses } from './foreign/foreign-files'
import { MediaLibrary } from './media/media-library'
import { ProjectRestartGate } from './project-storage/restart-gate'
import { Settings } from './settings/areas'
import { SavedLibrary } from './show/saved-library'
import { RotatingLog } from './storage/rotating-log'
import { findProgram } from './system/find-program.mjs'
import { ImportLocations } from './system/import-locations'
import { programPath } from './system/side-programs'

/** Adds everything else that the desktop half shares. Nothing here reads or writes yet: the start does that. */
export function completeContext(opening: OpeningContext): DesktopContext {
  const { host, log, storage, folders } = opening
  const { platform, arch, systemRelease, runtime, engine } = host.info
  // Fixes each path under the project folder at the time of this call.
  const file = (...names: string[]) => join(folders.project, ...names)
  const library = new SavedLibrary({
    file: file('state.json'),
    storage,
    log,
    // May run only after the context below is assigned; a call during the construction would hit
    // the constant before it has a value and throw.
    repair: (data) => context.media.recoverOrigins(data),
    keepMusic: () => context.media.collector.keepFound(),
  })
  // Made ahead of the context because the media library and the import locations both take this
  // one instance.
  const foreign = new ForeignProcesses({ worker: join(folders.build, 'desktop', 'foreign-worker.js'), log })
  // Object.assign returns its first argument, so this is the opening object itself and not a copy.
  const context: DesktopContext = Object.assign(opening, {
    foreign,
    restartGate: new ProjectRestartGate(),
    diagnostics: new PlaybackDiagnostics({
      runtime: { version: VERSION, system: `${platform} ${systemRelease}`, arch, runtime, engine },
      file: new RotatingLog(join(folders.user, 'logs', 'playback.log')),
    }),
    settings: new Settings({ folder: folders.project, storage }),
    media: new MediaLibrary({
      foreign,
      project: folders.project,
      user: folders.user,
      storage,
      library,
      // A development run takes the installed one where it lies: elsewhere it could miss its libraries.
      ffmpegPath: host.info.packaged
        ? programPath(host.info, folders.build, 'ffmpeg', 'ffmpeg')
        : (findProgram('ffmpeg') ?? 'ffmpeg'),
      flacWorker: join(folders.build, 'desktop', 'flac-worker.js'),
      version: VERSION,
      log,
    }),
    library,
    importLocations: new ImportLocations({
      foreign,
      file: file('import-locations.json'),
      storage,
      // A function, so the host is asked for these folders when they are needed and not while the
      // context is built.
      fallbacks: () => [host.path('downloads'), host.path('home')],
      log,
    }),
  })
  return context
}
