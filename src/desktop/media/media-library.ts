import { join } from 'node:path'
import { observable } from '#shared/observable'
import type { PersistedState } from '#shared/show/records'
import type { ForeignFiles } from '../foreign/foreign-files'
import { AudioPreparationQueue } from '../jobs/preparation-queue'
import { cleanupAudioJobTemps } from '../jobs/work-folders'
import type { SavedLibrary } from '../show/saved-library'
import type { Log, StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'
import { MediaChecks } from './checks/media-checks'
import { recoverCompatibilityOrigins } from './copies/origins'
import { PlaybackCopies } from './copies/playback-copies'
import { convertForPlayback } from './copies/producers'
import { AudioImportBatches } from './import/batches'
import { DropFileGrants } from './import/drop-grants'
import { discover, queueMediaImport } from './import/import-paths'
import { AudioImportTasks } from './import/sessions'
import { ImportTimings } from './import/timing-record'
import type { MediaTools } from './media-tools'
import { MediaCollector } from './store/collector'
import { cleanupImportTemps } from './store/import-files'
import { cleanupTemporaryMedia } from './store/left-overs'
import { LoopSounds } from './store/loop-sounds'
import { MediaStore } from './store/media-store'
import type { StoredMedia } from './store/records'

export interface MediaLibraryOptions {
  foreign: ForeignFiles
  /** The folder of shows, media and settings. */
  project: string
  /** The folder of logs. */
  user: string
  storage: StateStorage
  library: Pick<SavedLibrary, 'writes' | 'savedMediaIds'>
  ffmpegPath: string
  flacWorker: string
  version: string
  log: Log
}

const CLOSE_LIMIT_MS = 30_000
/** Checks that the operator waits for count 1, those in the background 0. */
const BEFORE_BACKGROUND = 0.5

/** All music of the player: brought in once, checked to its end, and kept while anything names it. */
export class MediaLibrary {
  readonly store: MediaStore
  readonly tools: MediaTools
  readonly checks: MediaChecks
  readonly copies: PlaybackCopies
  readonly loopSounds: LoopSounds
  readonly sessions = new AudioImportTasks()
  readonly grants = new DropFileGrants()
  readonly batches: AudioImportBatches
  /** Music is heard now; the show lock alone, which also holds work back, doesn't count. */
  readonly sounding = observable(false)
  readonly collector: MediaCollector
  /** Other subjects add what must not be overlapped by a collection, and what it must not take. */
  readonly busy: (() => boolean)[]
  readonly pins: (() => Iterable<string>)[] = []
  /** Files that other subjects let the page hear without storing them, such as a fresh recording. */
  readonly unstored: ((mediaId: string) => { path: string; mimeType: string } | null)[] = []
  /** What an import session holds until none of its work can write any more. */
  readonly sessionHolds: ((requestId: string) => void)[] = [
    (requestId) => this.checks.indexWriter.endBatch(requestId),
  ]
  readonly #proAudio: string

  constructor({
    foreign,
    project,
    user,
    storage,
    library,
    ffmpegPath,
    flacWorker,
    version,
    log,
  }: MediaLibraryOptions) {
    this.store = new MediaStore({ root: project, storage })
    this.#proAudio = join(project, 'pro-audio')
    const timingFile = join(user, 'logs', 'audio-import.json')
    this.tools = {
      foreign,
      store: this.store,
      slot: new AudioPreparationQueue(),
      timings: new ImportTimings({ file: timingFile, version, storage, log }),
      ffmpegPath,
      flacWorker,
      folders: {
        extraction: join(project, 'audio-extraction'),
        recovery: join(project, 'audio-recovery'),
        waveforms: join(project, 'waveform-details'),
      },
      log,
    }
    this.checks = new MediaChecks(this.tools)
    this.copies = new PlaybackCopies(this.tools, this.checks)
    this.loopSounds = new LoopSounds({
      folder: join(project, 'loop-sounds'),
      resolve: (id) => this.store.resolve(id),
      decode: ({ path }, signal) =>
        this.tools.slot.enqueue(
          () => convertForPlayback(path, { ffmpegPath, tempRoot: this.tools.folders.recovery, signal }),
          { signal, priority: () => BEFORE_BACKGROUND },
        ),
      log,
    })
    this.batches = new AudioImportBatches({
      discover: (paths, options) => discover(this.tools, paths, { ...options, traced: true }),
      importBatch: (paths, report, options) =>
        queueMediaImport(this.tools, paths, report, { ...options, discovered: { paths, errors: [] } }),
    })
    this.busy = [
      () => this.sessions.active,
      () => this.checks.playbackActive,
      () => this.copies.active,
      () => !this.loopSounds.idle,
    ]
    this.collector = new MediaCollector({
      store: this.store,
      storage,
      ledgerFile: join(project, 'media-gc-candidates.json'),
      library,
      busy: this.busy,
      pins: this.pins,
      removeCaches: async (id) => {
        await this.checks.fineWaveforms.remove(id)
        await this.loopSounds.remove(id)
      },
      log,
    })
  }

  /** The stored file of an identifier, by which the page's addresses are served. */
  resolve(mediaId: unknown): StoredMedia | null {
    return this.store.resolve(mediaId)
  }

  /** Whatever the page may hear under an identifier. */
  served(mediaId: string): StoredMedia | { path: string; mimeType: string } | null {
    for (const find of this.unstored) {
      const file = find(mediaId)
      if (file) return file
    }
    return this.resolve(mediaId)
  }

  /** Reads the index, then clears what interrupted work has left. */
  async load(): Promise<void> {
    const { folders, log } = this.tools
    const copied = await this.store.load()
    await this.collector.keepCopied(copied).catch((error) => log(t('清理未使用的素材失败，稍后重试'), error))
    const goOn = (error: unknown) => log(t('清理上次导入临时文件失败'), error)
    await cleanupImportTemps(this.store.folder).catch(goOn)
    await this.loopSounds.trim().catch(goOn)
    for (const folder of [folders.extraction, folders.recovery])
      await cleanupAudioJobTemps(folder).catch(goOn)
    await cleanupTemporaryMedia(
      { mediaDirectory: this.store.folder, proAudioDirectory: this.#proAudio },
      (message, error) => log(t(message), error),
    )
  }

  /** Gives cards that play a copy the link to the operator's own file, where it can be proven. */
  recoverOrigins(data: PersistedState): Promise<PersistedState> {
    const { store } = this
    return recoverCompatibilityOrigins(data, { files: store.files, resolve: (id) => store.resolve(id) })
  }

  releaseSession(requestId: string): void {
    for (const release of this.sessionHolds) release(requestId)
  }

  /** Stops what a close would wait for; what is done of it stays. */
  async endForClose(): Promise<void> {
    this.sessions.requestCancelAll()
    this.copies.stopForClose()
    this.loopSounds.stopForClose()
    await this.sessions.waitAll(CLOSE_LIMIT_MS)
  }

  dispose(): void {
    this.checks.dispose()
    this.sessions.requestCancelAll()
    this.copies.stopForClose()
    this.loopSounds.stopForClose()
  }
}
