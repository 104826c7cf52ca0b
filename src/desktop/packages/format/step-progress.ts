import type { TransferPhase } from '#shared/packages/records'

/** How far a step of writing or reading a package is. */
export interface StepProgress {
  readonly phase: TransferPhase
  readonly done?: number
  readonly total?: number
}

export type ReportStep = (progress: StepProgress) => void

/** Whoever follows the work is no reason to end it. */
export function quietly(report: ReportStep = () => {}): ReportStep {
  return (progress) => {
    try {
      report(progress)
    } catch {
      // It goes on unseen.
    }
  }
}
