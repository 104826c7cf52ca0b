import { Scope, type Stop } from '#shared/scope'
import type { PageEnv } from '../env'

/** Positions of all cards are published about thirty times a second; the stage waveform moves at sixty. */
const PAINT_MS = 33
const SMOOTH_MS = 1000 / 60
/** Displays differ a little from their rate: a frame this much early is still in time. */
const SMOOTH_TOLERANCE_MS = 1e-4
const REPORT_MS = 5000

export interface PaintLoopOptions {
  /** Publishes what every view may need. */
  paint(): void
  /** Runs only while a view asks for it. */
  smooth: { paint(): void; active(): boolean; subscribe(changed: () => void): Stop }
  onError(error: unknown): void
}

/** Paints while the window is visible, and sleeps while it isn't. Failures never stop it. */
export function startVisualPlaybackLoop(
  env: Pick<PageEnv, 'now' | 'frame' | 'visible' | 'onVisible' | 'onFocus'>,
  { paint, smooth, onError }: PaintLoopOptions,
): Stop {
  const scope = new Scope()
  let cancelFrame: Stop | null = null
  let painting = false
  let paintedAt = Number.NEGATIVE_INFINITY
  let smoothDue = Number.NEGATIVE_INFINITY
  let reportedAt = Number.NEGATIVE_INFINITY

  function run(painter: () => void, now: number): void {
    // A painter may wake a view that focuses the window, which would paint inside the paint.
    if (painting || scope.ended || !env.visible()) return
    painting = true
    try {
      painter()
    } catch (error) {
      if (now - reportedAt >= REPORT_MS) {
        reportedAt = now
        onError(error)
      }
    } finally {
      painting = false
    }
  }

  function paintSmooth(now: number, immediate: boolean): void {
    if (!smooth.active() || (!immediate && now + SMOOTH_TOLERANCE_MS < smoothDue)) return
    // Keeps the phase after a short delay, and starts anew after a long one.
    const late = immediate || !Number.isFinite(smoothDue) || now >= smoothDue + SMOOTH_MS
    smoothDue = (late ? now : smoothDue) + SMOOTH_MS
    run(smooth.paint, now)
  }

  function tick(): void {
    cancelFrame = null
    const now = env.now()
    if (now - paintedAt >= PAINT_MS) {
      paintedAt = now
      run(paint, now)
    }
    paintSmooth(now, false)
    request()
  }

  function request(): void {
    if (!cancelFrame && !scope.ended && env.visible()) cancelFrame = env.frame(tick)
  }

  function recover(): void {
    if (painting) return
    cancelFrame?.()
    cancelFrame = null
    const now = env.now()
    paintedAt = now
    run(paint, now)
    paintSmooth(now, true)
    request()
  }

  scope.add(() => cancelFrame?.())
  scope.add(env.onVisible(recover))
  scope.add(env.onFocus(recover))
  scope.add(smooth.subscribe(() => paintSmooth(env.now(), true)))
  recover()
  return () => scope.dispose()
}
