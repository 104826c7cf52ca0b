import { normalizeUiPreferences, type UiPreferences } from '#shared/preferences/ui-preferences'
import type { PageEnv } from '../env'
import { ManualClock } from './clock'

const FRAME_MS = 1000 / 60

function listeners() {
  const set = new Set<() => void>()
  return {
    add(listener: () => void) {
      set.add(listener)
      return () => void set.delete(listener)
    },
    tell() {
      for (const listener of [...set]) listener()
    },
  }
}

/** The page's surroundings in a test: a clock moved by hand, and a window to hide or leave. */
export interface TestEnv extends PageEnv {
  readonly clock: ManualClock
  /** Moves the clock, in seconds. */
  advance(seconds: number): Promise<void>
  show(visible: boolean): void
  focus(focused: boolean): void
  /** What the page stored by itself. */
  readonly stored: Map<string, string>
}

export function createTestEnv(preferences: Partial<UiPreferences> = {}, clock = new ManualClock()): TestEnv {
  const stored = new Map<string, string>()
  const visibility = listeners()
  const focusing = listeners()
  const preferring = listeners()
  const frames = new Set<(now: number) => void>()
  let visible = true
  let focused = true
  let current = normalizeUiPreferences(preferences)
  let frameDue = false

  // Like a browser, a hidden window gets no frames until it is seen again.
  const drawFrame = () => {
    frameDue = false
    if (!visible) return
    const due = [...frames]
    frames.clear()
    for (const run of due) run(clock.now())
  }
  const askForFrame = () => {
    if (frameDue || !visible || frames.size === 0) return
    frameDue = true
    clock.timer(FRAME_MS, drawFrame)
  }

  return {
    clock,
    stored,
    advance: (seconds) => clock.advance(seconds),
    show(next) {
      visible = next
      visibility.tell()
      askForFrame()
    },
    focus(next) {
      focused = next
      focusing.tell()
    },
    now: clock.now,
    wallClock: () => Date.UTC(2024, 0, 1) + clock.now(),
    timer: clock.timer,
    frame(run) {
      const once = (now: number) => run(now)
      frames.add(once)
      askForFrame()
      return () => void frames.delete(once)
    },
    idle: (run) => clock.timer(1, run),
    storage: { get: (key) => stored.get(key) ?? null, set: (key, value) => void stored.set(key, value) },
    visible: () => visible,
    onVisible: visibility.add,
    focused: () => focused,
    onFocus: focusing.add,
    preferences: {
      get: () => current,
      set(patch) {
        current = normalizeUiPreferences({ ...current, ...patch })
        preferring.tell()
      },
      onChange: preferring.add,
    },
  }
}
