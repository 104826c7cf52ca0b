import type { DesktopBridge } from '#shared/bridge/table'
import type { PageEnv } from '../../env'
import { importCanceled } from '../audio-errors'
import type { ImportProgress } from './import-host'

type Phase = ImportProgress['phase']

/** What of the progress changed; the session adds its own fields. */
export type ProgressUpdate = Omit<ImportProgress, 'importRequestId' | 'updatedAt' | 'startedAt'> & {
  readonly startedAt?: number | undefined
}

/**
 * One import as the page holds it. The page's part ends with the first `cancel`; the desktop side's part
 * has ended only when it says so, which can take several tries.
 */
export interface AudioImportSession {
  /** Names the import in every request and progress record. */
  readonly requestId: string
  /** Aborted by the first `cancel`. */
  readonly signal: AbortSignal
  /** The desktop side has opened its task, or refused to. */
  readonly ready: Promise<void>
  readonly finished: Promise<void>
  /** `finish` was called: nothing more is wanted of the session. */
  readonly workFinished: boolean
  update(progress: ProgressUpdate): void
  /** Answers whether none of the import's work can write any more. */
  cancel(): Promise<boolean>
  /** Completes when the desktop side's task is over; until then the session stays open for another try. */
  finish(): Promise<void>
  /** Fails once the import is cancelled or closed. */
  assertActive(): void
}

export interface ImportSessionOptions {
  /** Absent in an ordinary browser: then there is nothing to wait for. */
  desktop: DesktopBridge | undefined
  env: Pick<PageEnv, 'wallClock'>
  phase: Phase
  publish(progress: ImportProgress): void
}

const contentOf = ({ phase, done, total, fileName, stage, bytes, activeFiles = [] }: ProgressUpdate) =>
  JSON.stringify([
    ...[phase, done, total, fileName, stage, bytes],
    ...activeFiles.map((file) => [file.id, file.phase, file.startedAt]),
  ])

export function createAudioImportSession(options: ImportSessionOptions): AudioImportSession {
  const { env, phase, publish } = options
  const desktop = options.desktop?.ombrixDesktop
  const requestId = crypto.randomUUID()
  const controller = new AbortController()
  const { signal } = controller
  const now = env.wallClock()
  let progress: ImportProgress = { phase, importRequestId: requestId, startedAt: now, updatedAt: now }
  let content = contentOf(progress)
  let closed = false
  let workFinished = false
  let safe = !desktop
  let becomeSafe = () => {}
  const safety = new Promise<void>((resolve) => {
    becomeSafe = resolve
  })
  let close = () => {}
  const finished = new Promise<void>((resolve) => {
    close = resolve
  })
  let canceling: Promise<boolean> | null = null
  let finishing: Promise<void> | null = null

  const ready = Promise.resolve().then(async () => {
    await desktop?.beginAudioImport({ requestId })
  })
  // Whoever waits for it hears of the refusal; nobody has to.
  ready.catch(() => {})

  const show = (patch: Partial<ImportProgress>) => {
    if (closed) return
    progress = { ...progress, ...patch }
    publish(progress)
  }

  async function askToCancel(): Promise<boolean> {
    show({ canceling: true, cancelConfirming: true, cancelPending: false })
    try {
      await ready.catch(() => {})
      if (desktop) safe = (await desktop.cancelAudioImport(requestId)).safeToContinue === true
      if (safe) becomeSafe()
      return safe
    } finally {
      show({ cancelConfirming: false, cancelPending: !safe })
    }
  }

  /** Can take as long as the operator tries again. */
  async function cancelUntilSafe(): Promise<void> {
    await session.cancel().catch(() => {})
    if (!safe) await safety
  }

  async function isOver(): Promise<boolean> {
    if (!desktop) return true
    const answer = await desktop.finishAudioImport(requestId)
    return answer.finished && !answer.pending
  }

  async function askToFinish(): Promise<void> {
    try {
      if (signal.aborted && !safe) await cancelUntilSafe()
      if (!(await isOver())) {
        await cancelUntilSafe()
        if (!(await isOver())) throw new Error('导入任务尚未结束，请再次确认取消')
      }
      closed = true
      close()
    } catch (error) {
      show({ cancelConfirming: false, cancelPending: true })
      throw error
    }
  }

  const session: AudioImportSession = {
    requestId,
    signal,
    ready,
    finished,
    get workFinished() {
      return workFinished
    },
    update(next) {
      if (closed || signal.aborted) return
      const before = content
      content = contentOf(next)
      const changedAt = content === before ? 0 : env.wallClock()
      progress = {
        ...next,
        importRequestId: requestId,
        startedAt: next.startedAt ?? progress.startedAt,
        updatedAt: Math.max(progress.updatedAt, next.lastProgressAt ?? 0, changedAt),
      }
      publish(progress)
    },
    async cancel() {
      if (closed) return false
      controller.abort()
      canceling ??= askToCancel().finally(() => {
        canceling = null
      })
      return canceling
    },
    async finish() {
      workFinished = true
      if (closed) return
      finishing ??= askToFinish().finally(() => {
        finishing = null
      })
      return finishing
    },
    assertActive() {
      if (closed || signal.aborted) throw importCanceled()
    },
  }
  return session
}
