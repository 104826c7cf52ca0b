import type { ImportHost, ImportProgress, ImportView } from './import-host'
import { type ImportCounts, NO_COUNTS } from './import-progress'
import type { AudioImportSession } from './import-session'
import type { FileFailure } from './name-failures'

/** The import that is under way, from its first request to its confirmed end. */
export class ImportRun {
  readonly session: AudioImportSession
  readonly startedAt: number
  /** The selection that its first cards replace. Who has selected something else since is at work, and keeps it. */
  replaces: ImportView['selection'] | null
  counts: ImportCounts = NO_COUNTS
  /** Cards that are in: the next one's place in colours and import order. */
  ordinal = 0
  /** Files that could not be brought in or can't be played; they are named together at the end. */
  readonly failures: FileFailure[] = []
  /** A failure has ended it, and the operator was told. */
  failed = false

  constructor(session: AudioImportSession, startedAt: number, replaces: ImportRun['replaces']) {
    this.session = session
    this.startedAt = startedAt
    this.replaces = replaces
  }

  show(progress: Partial<ImportProgress> & Pick<ImportProgress, 'phase'>): void {
    const { done, total } = this.counts
    this.session.update({ ...progress, done, total })
  }
}

/** What the steps of an import work with. */
export interface Importing {
  readonly host: ImportHost
  /** Its session has the window's one place for imports. */
  readonly current: () => ImportRun | null
}
