import type { ForeignFiles } from '../foreign/foreign-files'
import type { AudioPreparationQueue } from '../jobs/preparation-queue'
import type { Log } from '../storage/state-storage'
import type { ImportTimings } from './import/timing-record'
import type { MediaStore } from './store/media-store'

/** What every part of the media library works with. */
export interface MediaTools {
  foreign: ForeignFiles
  store: MediaStore
  /** The one place in which FFmpeg works. A job on it never waits for the store's queue. */
  slot: AudioPreparationQueue
  timings: ImportTimings
  ffmpegPath: string
  /** The built thread that walks through FLACs. */
  flacWorker: string
  folders: {
    /** Work root of the sound of videos. */
    extraction: string
    /** Work root of playback copies. */
    recovery: string
    /** Cache of the fine waveforms. */
    waveforms: string
  }
  log: Log
}
