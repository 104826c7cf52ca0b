/**
 * Where an import stands. One pair of numbers counts its files from the first copy to the last check,
 * through all its requests: the total only grows, what is done never passes it and never runs back.
 */
export interface ImportCounts {
  /** Files that are expected so far. */
  readonly total: number
  /** Files that are over: checked, failed or skipped. */
  readonly completed: number
  /** The total when the latest request was sent. */
  readonly copyBase: number
  /** New cards are being checked: how far the next batch is copied is not told meanwhile. */
  readonly checking: boolean
  readonly done: number
}

export const NO_COUNTS: ImportCounts = { total: 0, completed: 0, copyBase: 0, checking: false, done: 0 }

const reached = (counts: ImportCounts, done: number): ImportCounts => ({
  ...counts,
  done: Math.min(counts.total, Math.max(counts.done, done)),
})

const expecting = (counts: ImportCounts, total: number): ImportCounts => ({
  ...counts,
  total: Math.max(counts.total, total),
})

/** Another request begins: its files come on top of all that were expected before. */
export const requestSent = (counts: ImportCounts): ImportCounts => ({
  ...counts,
  copyBase: counts.total,
  checking: false,
})

/** Copying counts only until the first cards are in: from then on their checks do. */
export function copied(
  counts: ImportCounts,
  { done = 0, total = 0 }: { done?: number | undefined; total?: number | undefined },
  hasCards: boolean,
): ImportCounts {
  const { copyBase, completed } = counts
  return reached(expecting(counts, copyBase + total), hasCards ? completed : copyBase + done)
}

/** `lost` files of the batch became no card. */
export function batchArrived(counts: ImportCounts, total: number, lost: number): ImportCounts {
  return expecting({ ...counts, completed: counts.completed + lost }, total)
}

export const checksBegan = (counts: ImportCounts, cards: number): ImportCounts =>
  checked({ ...expecting(counts, counts.completed + cards), checking: true }, 0)

/** So many of the cards that are being checked are through. */
export const checked = (counts: ImportCounts, cards: number): ImportCounts =>
  reached(counts, counts.completed + cards)

export const checksEnded = (counts: ImportCounts, cards: number): ImportCounts =>
  checked({ ...counts, completed: counts.completed + cards, checking: false }, 0)
