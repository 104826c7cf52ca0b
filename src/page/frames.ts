import type { Stop } from '#shared/scope'

interface Entry {
  run: ((now: number) => void) | null
}

let waiting: Entry[] = []

/** Whatever is asked for a frame runs together, so that the views are drawn once for all of it. */
export function frame(run: (now: number) => void): Stop {
  const entry: Entry = { run }
  if (waiting.push(entry) === 1) requestAnimationFrame(runAll)
  return () => {
    entry.run = null
  }
}

function runAll(now: number): void {
  const due = waiting
  waiting = []
  for (const entry of due) {
    try {
      entry.run?.(now)
    } catch (error) {
      reportError(error)
    }
  }
}
