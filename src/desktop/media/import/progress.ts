import type { AudioImportProgress } from '#shared/media/records'

const SPACING_MS = 100

export type ReportProgress = (progress: AudioImportProgress) => void

/**
 * Sends the progress of one request, at most every 100 ms; a new phase and the final count go at
 * once, and of what comes too fast only the newest.
 */
export function createAudioImportReporter(
  send: (progress: AudioImportProgress) => void,
  importRequestId?: string,
  now: () => number = performance.now.bind(performance),
): ReportProgress {
  let lastPhase: string | undefined
  let lastSent = Number.NEGATIVE_INFINITY
  let waiting: AudioImportProgress | undefined
  let timer: NodeJS.Timeout | undefined

  const sendNow = (progress: AudioImportProgress) => {
    clearTimeout(timer)
    timer = undefined
    waiting = undefined
    lastPhase = progress.phase
    lastSent = now()
    send(importRequestId ? { ...progress, importRequestId } : progress)
  }
  return (progress) => {
    const elapsed = now() - lastSent
    const final = Number.isFinite(progress.total) && progress.done === progress.total
    if (progress.phase !== lastPhase || final || elapsed >= SPACING_MS) return sendNow(progress)
    waiting = progress
    timer ??= setTimeout(
      () => {
        timer = undefined
        if (waiting) sendNow(waiting)
      },
      Math.max(1, SPACING_MS - elapsed),
    ).unref()
  }
}
