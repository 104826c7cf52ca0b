import { operation } from '#shared/bridge/table'
import type { ShowTransferProgress } from '#shared/packages/records'
import type { HostWindow } from '../../host/host'
import type { ReportStep, StepProgress } from '../format/step-progress'
import type { TransferTask } from './transfer-tasks'

const SPACING_MS = 150

export interface Reporter {
  readonly window: HostWindow
  readonly operation: ShowTransferProgress['operation']
  readonly task: TransferTask
  /** Sound plays now. */
  readonly sounding: () => boolean
  readonly now?: () => number
}

/**
 * Tells the window how far its transfer is: each phase at once, and within a phase at most every 150 ms, but
 * always its last step.
 */
export function showPackageReporter({
  window,
  task,
  sounding,
  now = performance.now.bind(performance),
  ...transfer
}: Reporter): ReportStep {
  const { channel } = operation('ombrixDesktop.onShowPackageProgress')
  let last: StepProgress | undefined
  let sentPhase: string | undefined
  let sentAt = Number.NEGATIVE_INFINITY

  const send = (progress: StepProgress, forced = false) => {
    last = progress
    const { phase, done, total } = progress
    if (!forced && phase === sentPhase && now() - sentAt < SPACING_MS && done !== total) return
    sentPhase = phase
    sentAt = now()
    if (window.destroyed) return
    const { cancellable } = task
    window.send(channel, {
      ...progress,
      operation: transfer.operation,
      transferId: task.id,
      cancellable,
      playbackProtected: task.kind === 'music-export' && phase === 'copying' && cancellable && sounding(),
    } satisfies ShowTransferProgress)
  }
  task.setRefreshProgress(() => {
    if (last) send(last, true)
  })
  return (progress) => send(progress)
}
