import type { Stop } from '#shared/scope'
import {
  isMonitorDisplay,
  type MonitorDisplayDocument,
  type MonitorDisplayFields,
  mergeMonitorDisplay,
  monitorSlot,
  NO_MONITORS,
  normalizeMonitorDisplay,
} from '#shared/stage/monitor-display'
import type { PlayerHost } from '../player/player'
import { readBrowserDisplay, writeBrowserDisplay } from './browser-display'

const NOT_SAVED = '监控显示设置未保存，请检查磁盘空间或权限后重试。'

/** How one board is set; the same record until something changes. */
export type MonitorPreferences = Readonly<
  Required<MonitorDisplayFields> & {
    /** What went wrong last, as a source text; empty when nothing did. */
    error: string
  }
>

/** Changes what is set on one board. */
export type ChangeDisplay = (fields: MonitorDisplayFields) => void

export interface DisplaySettings {
  subscribeMonitorPreferences(listener: () => void): Stop
  getMonitorPreferences(monitorNumber: number): MonitorPreferences
  /** In force at once; saved behind it. */
  change(monitorNumber: number, fields: MonitorDisplayFields): void
}

const sameText = (a: object, b: object) => JSON.stringify(a) === JSON.stringify(b)

/** Sizes and lyric timing of the boards, by the number of each. */
export function createDisplaySettings({
  env,
  desktop,
}: Pick<PlayerHost, 'env' | 'desktop'>): DisplaySettings {
  const listeners = new Set<() => void>()
  const views = new Map<string, MonitorPreferences>()
  const initial = desktop?.ombrixDesktop.initialMonitorPreferences
  const kept = isMonitorDisplay(initial) ? initial : null
  const inBrowser = readBrowserDisplay(env.storage)
  let display = mergeMonitorDisplay(kept ?? NO_MONITORS, inBrowser, true)
  let error = kept?.error ?? ''
  let revision = 0
  /** What only the browser knew is told once; else an empty patch brings what was set before a reload. */
  let greeting =
    kept && !kept.unavailable
      ? sameText(display, normalizeMonitorDisplay(kept))
        ? NO_MONITORS
        : inBrowser
      : null

  function publish(): void {
    views.clear()
    for (const listener of [...listeners]) listener()
  }

  async function save(patch: MonitorDisplayDocument, missingOnly = false): Promise<void> {
    if (!desktop || !kept) return
    revision += 1
    const own = revision
    const answer = await desktop.ombrixDesktop
      .saveMonitorPreferences(patch, missingOnly)
      .catch(() => ({ ok: false as const, error: NOT_SAVED }))
    if (own !== revision) return
    const before = display
    if (answer.ok) display = normalizeMonitorDisplay(answer.state)
    const told = answer.ok ? '' : answer.error || NOT_SAVED
    if (told === error && sameText(before, display)) return
    error = told
    publish()
  }

  function greet(): void {
    if (!greeting) return
    void save(greeting, true)
    greeting = null
  }

  function readAgain(): void {
    display = readBrowserDisplay(env.storage)
    publish()
  }

  return {
    subscribeMonitorPreferences(listener) {
      // Another tab of an ordinary browser has changed something.
      if (listeners.size === 0 && !kept) globalThis.addEventListener?.('storage', readAgain)
      listeners.add(listener)
      greet()
      return () => {
        listeners.delete(listener)
        if (listeners.size === 0) globalThis.removeEventListener?.('storage', readAgain)
      }
    },
    getMonitorPreferences(monitorNumber) {
      const slot = monitorSlot(monitorNumber)
      let view = views.get(slot)
      if (!view) {
        const defaults = { scale: 100, lyrics: 100, cue: 100, lyricTrimMs: 0 }
        view = Object.freeze({ ...defaults, ...display.monitors[slot], error })
        views.set(slot, view)
      }
      return view
    },
    change(monitorNumber, fields) {
      const slot = monitorSlot(monitorNumber)
      const patch = normalizeMonitorDisplay({ version: 1, monitors: { [slot]: fields } })
      writeBrowserDisplay(env.storage, slot, patch.monitors[slot] ?? {})
      greet()
      display = mergeMonitorDisplay(display, patch)
      publish()
      void save(patch)
    },
  }
}
