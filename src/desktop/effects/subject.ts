/*
 * Connects the audio service to the app: it is built from the media library, the project folder
 * and the storage, and its calls are offered as named operations. The end of a page cancels the
 * jobs, while quitting disposes of the service.
 */
import { join } from 'node:path'
import type { DesktopContext } from '../context'
import { queueMediaImport } from '../media/import/import-paths'
import { type SettingsArea, SMALL } from '../settings/areas'
import type { Subject } from '../subject'
import { createProAudioService } from './processing'

export const outputFxSettings: SettingsArea = { key: 'outputFx', maxBytes: SMALL }

/**
 * Each call builds a service with its own line of jobs and adds another entry to `media.busy`, so
 * one call for each context is enough.
 */
export function effectsSubject({ media, folders, storage }: DesktopContext): Subject {
  const audio = createProAudioService({
    ffmpegPath: media.tools.ffmpegPath,
    cacheRoot: join(folders.project, 'pro-audio'),
    resolveMedia: (id) => media.resolve(id),
    inspectMediaAsset: (id) => media.checks.inspectMediaAsset(id),
    importAudioPaths: (paths, options) => queueMediaImport(media.tools, paths, undefined, options),
    writeAtomic: (file, text) => storage.writeAtomic(file, text),
  })
  const proAudioJobsActive = () => audio.active
  // The function is handed over and not its value, so whoever goes through the list learns the
  // state of that moment.
  media.busy.push(proAudioJobsActive)

  return {
    operations: {
      'ombrixProAudio.prepare': (_, mediaId, options) => audio.prepare(mediaId, options),
      'ombrixProAudio.analyze': (_, mediaId, options) => audio.analyze(mediaId, options),
      'ombrixProAudio.analyzeChannels': (_, mediaId, options) => audio.analyzeChannels(mediaId, options),
      'ombrixProAudio.cancel': (_, jobId) => audio.cancel(jobId),
    },
    settings: [outputFxSettings],
    // Nobody waits for the answers any more, and the next page would wait behind them.
    pageEndings: [{ on: ['closed', 'documentStart', 'pageGone'], run: () => audio.cancelAll() }],
    quit: { steps: [{ run: () => audio.dispose() }] },
  }
}
