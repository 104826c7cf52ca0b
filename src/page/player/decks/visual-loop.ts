import { Scope, type Stop } from '#shared/scope'
import type { PageEnv } from '../../env'

/** Positions of all cards are published about thirty times a second; the stage waveform moves at sixty. */
const PAINT_MS = 33
const MONITOR_PAINT_MS = 50
const SMOOTH_MS = 1000 / 60
/** Times of frames are rounded a little. */
const SMOOTH_TOLERANCE_MS = 1e-4
const REPORT_MS = 5000

export interface VisualLoopOptions {
  /** Publishes what every view may need. */
  paint(): void
  /** Runs only while a view asks for it. */
  smooth?: { paint(): void; active(): boolean; subscribe(changed: () => void): Stop }
  /** A further window shows the show: positions are published at a steady pace, even while this one is hidden. */
  monitor?: boolean
  onError(error: unknown): void
}

/**
 * Paints while somebody looks, and sleeps while nobody does. The smooth painter keeps a due time of its
 * own: "time since the last paint" would be uneven on displays of 120 or 144 Hz. Failures never stop it.
 */
export function startVisualPlaybackLoop(
  env: Pick<PageEnv, 'now' | 'frame' | 'timer' | 'visible' | 'onVisible' | 'onFocus'>,
  { paint, smooth, monitor = false, onError }: VisualLoopOptions,
): Stop {
  const scope = new Scope()
  let cancelFrame: Stop | null = null
  let cancelTimer: Stop | null = null
  let paintedAt = Number.NEGATIVE_INFINITY
  let smoothDue = Number.NEGATIVE_INFINITY
  let reportedAt = Number.NEGATIVE_INFINITY
  const running = new Set<() => void>()

  function run(painter: () => void, now: number): void {
    running.add(painter)
    try {
      painter()
    } catch (error) {
      if (now - reportedAt < REPORT_MS) return
      reportedAt = now
      onError(error)
    } finally {
      running.delete(painter)
    }
  }

  function paintAll(now: number): void {
    if (scope.ended || running.has(paint) || (!monitor && !env.visible())) return
    paintedAt = now
    run(paint, now)
  }

  function paintSmooth(now: number, immediate: boolean): void {
    if (!smooth || scope.ended || running.has(smooth.paint) || !env.visible() || !smooth.active()) return
    if (!immediate && now + SMOOTH_TOLERANCE_MS < smoothDue) return
    // Keeps the phase after a short delay, and starts anew after a long one.
    const afresh = immediate || now >= smoothDue + SMOOTH_MS
    smoothDue = (afresh ? now : smoothDue) + SMOOTH_MS
    run(smooth.paint, now)
  }

  const wantsFrames = () => !scope.ended && env.visible() && (!monitor || !!smooth?.active())

  function request(): void {
    if (!cancelFrame && wantsFrames()) cancelFrame = env.frame(tick)
  }

  function cancel(): void {
    cancelFrame?.()
    cancelFrame = null
  }

  function tick(now: number): void {
    cancelFrame = null
    if (!env.visible()) return
    if (!monitor && now - paintedAt >= PAINT_MS) paintAll(now)
    paintSmooth(now, false)
    request()
  }

  /** The window is seen again: nothing in it may show an old position. */
  function recover(): void {
    if (running.size > 0) return
    cancel()
    const now = env.now()
    paintAll(now)
    paintSmooth(now, true)
    request()
  }

  function demandChanged(): void {
    if (!wantsFrames()) {
      if (monitor) cancel()
      return
    }
    paintSmooth(env.now(), true)
    request()
  }

  function paintForMonitors(): void {
    cancelTimer = env.timer(MONITOR_PAINT_MS, () => {
      paintForMonitors()
      paintAll(env.now())
    })
  }

  scope.add(cancel)
  scope.add(() => cancelTimer?.())
  scope.add(env.onVisible(recover))
  scope.add(env.onFocus(recover))
  if (smooth) scope.add(smooth.subscribe(demandChanged))
  if (monitor) paintForMonitors()
  recover()
  return () => scope.dispose()
}
