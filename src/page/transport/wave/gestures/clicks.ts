import type { PageEnv } from '../../../env'

const SUPPRESS_MS = 500
const DOUBLE_TAP = { ms: 500, pixels: 12 }
const SAME_SPOT = 6

type Click =
  | { pointerType: 'touch'; at: number; x: number; trackId: string }
  | { pointerType: 'mouse'; x: number; trackId: string }

/**
 * Tells a double click that means a seek from one that is the tail of something else: a hold, a drag, a
 * marker. Browsers join any two clicks that come soon enough after each other.
 */
export function createClicks({ now }: Pick<PageEnv, 'now'>) {
  let last: Click | null = null
  let ignoredUntil = 0
  let markerUntil = 0

  const isSuppressed = () => now() < ignoredUntil
  function suppress(): void {
    last = null
    ignoredUntil = now() + SUPPRESS_MS
  }

  return {
    forget(): void {
      last = null
    },
    /** Whatever the browser makes of the next clicks is no double click. */
    suppress,
    /** A marker took the pointer: the presses that belong to it are swallowed. */
    takenByMarker(): void {
      suppress()
      markerUntil = ignoredUntil
    },
    get belongToMarker(): boolean {
      return now() < markerUntil
    },
    get suppressed(): boolean {
      return isSuppressed()
    },
    /** Answers whether this tap is the second one at its place. */
    tapped(x: number, trackId: string): boolean {
      const first = last?.pointerType === 'touch' && last.trackId === trackId ? last : null
      const second =
        first !== null && now() - first.at <= DOUBLE_TAP.ms && Math.abs(x - first.x) <= DOUBLE_TAP.pixels
      suppress()
      if (!second) last = { pointerType: 'touch', at: now(), x, trackId }
      return second
    },
    /** Two clicks at one spot soon after a gesture are meant together. */
    clicked(x: number, trackId: string): void {
      if (!isSuppressed()) return
      const first = last?.pointerType === 'mouse' && last.trackId === trackId ? last : null
      if (first && Math.abs(x - first.x) <= SAME_SPOT) ignoredUntil = 0
      last = { pointerType: 'mouse', x, trackId }
    },
  }
}

export type Clicks = ReturnType<typeof createClicks>
