import type { Mode } from '../page'

/** A second tap on the same card within this time plays it, where a double tap does. */
const DOUBLE_MS = 360

export interface TrackPressOptions {
  mode(): Mode
  /** What the finger saw when it tapped; a tap that waits is void under another one. */
  context(): string
  select(id: string): void
  play(id: string): void
}

/**
 * A tap on a card selects it. In the prompter a double tap plays it, and the first tap waits for the second, so that
 * selecting never races playing.
 */
export function createTrackPress({ mode, context, select, play }: TrackPressOptions): (id: string) => void {
  let waiting: { readonly id: string; readonly context: string } | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  return (id) => {
    clearTimeout(timer)
    if (mode() === 'control') return select(id)
    const first = waiting
    if (first?.id === id && first.context === context()) {
      waiting = null
      return play(id)
    }
    const tap = { id, context: context() }
    waiting = tap
    timer = setTimeout(() => {
      waiting = null
      if (tap.context === context()) select(id)
    }, DOUBLE_MS)
  }
}
