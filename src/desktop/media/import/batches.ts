/*
 * Cuts one import into batches that the page asks for one by one. Starting runs the discovery
 * once, keeps its result as a plan under a random id and imports the first batch; each later
 * request names the plan and the next index. The plan carries the position in the list of paths
 * from batch to batch, and stays in memory until its session is retired.
 */
import { randomUUID } from 'node:crypto'
import type { AudioImportResult } from '#shared/media/records'
import { audioError } from '../../jobs/errors'
import type { Discovery } from './discovery'
import type { ReportProgress } from './progress'

interface BatchLimit {
  files: number
  bytes: number
}

const MB = 1024 * 1024
/** Small, so that the first cards appear at once. */
const FIRST: BatchLimit = { files: 8, bytes: 64 * MB }
const LATER: BatchLimit = { files: 32, bytes: 512 * MB }

export interface BatchOptions {
  signal?: AbortSignal
  importRequestId?: string
}

export interface BatchWork {
  discover: (paths: readonly string[], options: BatchOptions) => Promise<Discovery>
  importBatch: (paths: string[], report: ReportProgress, options: BatchOptions) => Promise<AudioImportResult>
}

interface Plan {
  id: string
  importRequestId?: string
  discovery: Discovery
  processed: number
  batchIndex: number
  /** The answer of the newest batch: asked for twice, it is the same. */
  latest: Promise<AudioImportResult>
}

/** Large imports in pieces: the page makes cards of the first songs while later ones are copied. */
export class AudioImportBatches {
  readonly #plans = new Map<string, Plan>()
  readonly #work: BatchWork

  constructor(work: BatchWork) {
    this.#work = work
  }

  async start(
    paths: readonly string[],
    report: ReportProgress,
    options: BatchOptions,
  ): Promise<AudioImportResult> {
    report({ phase: 'discovering', startedAt: Date.now() })
    const discovery = await this.#work.discover(paths, options)
    const { importRequestId } = options
    const id = randomUUID()
    // The cast covers the field latest, which is still missing here and is set two statements
    // later, before anything is awaited.
    const plan = { id, importRequestId, discovery, processed: 0, batchIndex: 0 } as Plan
    this.#plans.set(id, plan)
    plan.latest = this.#next(plan, report, options)
    return plan.latest
  }

  async next(
    { planId, batchIndex }: { planId: string; batchIndex: number },
    report: ReportProgress,
    options: BatchOptions,
  ): Promise<AudioImportResult> {
    const plan = this.#plans.get(planId)
    if (!plan || plan.importRequestId !== options.importRequestId) {
      throw audioError('导入任务已结束，请重新导入', 'import_canceled')
    }
    // A repeated request gets the same promise, so no file is imported twice, and a batch that
    // failed fails again.
    if (batchIndex === plan.batchIndex) return plan.latest
    // The batch before must have ended, because only then is the processed count right for the
    // next cut.
    const before = await plan.latest
    if (before.batch?.done || batchIndex !== plan.batchIndex + 1) {
      throw audioError('导入批次信息不一致，已停止继续导入，请重试')
    }
    // The index is set first, because the next call reads it at once to choose the limit and label
    // the answer.
    plan.batchIndex = batchIndex
    plan.latest = this.#next(plan, report, options)
    return plan.latest
  }

  /** Forgets the plans of a session. */
  retire(importRequestId: string): void {
    for (const [id, plan] of this.#plans) {
      if (plan.importRequestId === importRequestId) this.#plans.delete(id)
    }
  }

  async #next(plan: Plan, report: ReportProgress, options: BatchOptions): Promise<AudioImportResult> {
    const { batchIndex, processed, discovery } = plan
    const { paths, errors } = discovery
    const batch = cut(discovery, processed, batchIndex === 0 ? FIRST : LATER)
    const result = await this.#work.importBatch(batch, report, options)
    // The position moves only after the batch succeeded. With no paths at all, 0 of 0 counts as
    // done in the first answer.
    plan.processed = processed + batch.length
    return {
      ...result,
      errors: batchIndex === 0 ? [...errors, ...result.errors] : result.errors,
      batch: {
        planId: plan.id,
        batchIndex,
        total: paths.length,
        processed: plan.processed,
        done: plan.processed === paths.length,
      },
    }
  }
}

/** The next files up to either limit, and always one. */
function cut({ paths, sizes }: Discovery, from: number, limit: BatchLimit): string[] {
  let bytes = 0
  let to = from
  while (to < paths.length && to - from < limit.files) {
    bytes += sizes[to] ?? 0
    // The first file is taken whatever its size. With 1-byte files and one of 600 MB at index 39,
    // a later batch from 8 stops before 39; the next takes that file alone.
    if (to > from && bytes > limit.bytes) break
    to += 1
  }
  return paths.slice(from, to)
}
