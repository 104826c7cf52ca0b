import type { PackageSummary } from '#shared/packages/records'
import type { ExportSources } from '../content/build'
import type { StepProgress } from '../format/step-progress'
import type { MediaSnapshot } from './media-list'

/** The finished package in its staging folder. */
export const STAGED_NAME = 'package.ombrix'

/** What an export is, beside the shows, whose text goes ahead in pieces. */
export interface ExportTask {
  readonly stagingDirectory: string
  readonly mediaRoot: string
  readonly mediaEntries: MediaSnapshot
  /** The settings that this computer has stored. */
  readonly content: Pick<ExportSources, 'outputFx' | 'schedule'>
  readonly locale: string
}

export type ToWorker =
  | { readonly type: 'text'; readonly piece: string }
  | ({ readonly type: 'start' } & ExportTask)
  /** The outcome has arrived. */
  | { readonly type: 'ack' }

export type FromWorker =
  | { readonly type: 'ready' }
  | { readonly type: 'progress'; readonly progress: StepProgress }
  | { readonly type: 'result'; readonly result: PackageSummary }
  | { readonly type: 'failure'; readonly message: string }
