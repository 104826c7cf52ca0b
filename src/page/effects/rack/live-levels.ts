import type { Observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import type { OutputSpectrumStore } from '../../audio/meters/analysis-store'
import { observeAnalysisVisibility } from '../../windows/analysis-visibility'

/** What the displays of an effect show of the sound. Only the leaf that shows it is drawn anew. */
export interface LiveLevels {
  /** Peaks of left and right, where 1 is full scale; none while nothing is measured. */
  readonly levels: readonly [left: number, right: number] | null
  /** What the compressor takes away, in dB, 0 or negative. */
  readonly reduction: number
}

export const NO_LEVELS: LiveLevels = { levels: null, reduction: 0 }

const PAINT_EVERY_MS = 95

interface Source {
  readonly analysis: OutputSpectrumStore
  getReduction(): number
  now(): number
}

/** Fills the levels about ten times a second, for as long as the element can be seen and something plays. */
export function followLevels(
  element: Element,
  { analysis, getReduction, now }: Source,
  into: Observable<LiveLevels> & { set(levels: LiveLevels): void },
  active: boolean,
): Stop {
  let painted = Number.NEGATIVE_INFINITY

  function reduction(): number {
    try {
      const db = getReduction()
      return Number.isFinite(db) ? db : 0
    } catch {
      return 0
    }
  }

  const subscription = analysis.subscribeMeters(({ available, levels: [left, right] }) => {
    if (available && now() - painted < PAINT_EVERY_MS) return
    painted = now()
    into.set(active ? { levels: available ? [left, right] : null, reduction: reduction() } : NO_LEVELS)
  }, false)
  const visibility = observeAnalysisVisibility(element, subscription.setActive, active)
  return () => {
    visibility.dispose()
    subscription.dispose()
  }
}
