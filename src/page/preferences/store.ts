import { useSyncExternalStore } from 'react'
import { normalizeUiPreferences, type UiPreferences } from '#shared/preferences/ui-preferences'
import type { Stop } from '#shared/scope'
import { WINDOW_TITLE } from '#shared/text/product'

/** The page's own copy of the record, in its local storage. */
export const UI_PREFERENCES_KEY = 'ombrix-ui-preferences-v1'

/** What the store works on. Each part may be missing: the page then goes on without it. */
export interface PreferenceHost {
  document?: Document
  /** Called for each use, since the mere access can fail. */
  storage(): Pick<Storage, 'getItem' | 'setItem'>
  desktop?: {
    readonly initialUiPreferences?: unknown
    getUiPreferences?(): Promise<unknown>
    setUiPreferences?(value: UiPreferences): Promise<unknown>
  }
}

/** The record as the page can know it before any answer: its own copy, else the snapshot of the start arguments. */
export function storedUiPreferences(host: Pick<PreferenceHost, 'storage' | 'desktop'>): unknown {
  try {
    const stored: unknown = JSON.parse(host.storage().getItem(UI_PREFERENCES_KEY) ?? 'null')
    if (stored !== null) return stored
  } catch {
    // Storage is switched off, or the entry is no JSON: the snapshot serves as well.
  }
  return host.desktop?.initialUiPreferences
}

export function createUiPreferenceStore(host: PreferenceHost) {
  const defaults = normalizeUiPreferences()
  const listeners = new Set<() => void>()
  let current = defaults
  let revision = 0
  let initialized = false

  function apply(next: UiPreferences): void {
    current = next
    if (host.document) {
      host.document.documentElement.dataset.theme = next.theme
      host.document.documentElement.lang = next.locale === 'en' ? 'en' : 'zh-CN'
      host.document.title = WINDOW_TITLE
    }
    try {
      host.storage().setItem(UI_PREFERENCES_KEY, JSON.stringify(next))
    } catch {
      // Storage is switched off or full: the desktop side keeps the record.
    }
    for (const listener of [...listeners]) listener()
  }

  return {
    defaults,

    /** The current record: the same object until the next change. */
    getUiPreferences: (): UiPreferences => current,

    subscribe(listener: () => void): Stop {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },

    /** Changes some fields. A nested record is replaced whole, so give it whole. */
    setUiPreferences(patch: Partial<UiPreferences>): void {
      revision += 1
      const next = normalizeUiPreferences({ ...current, ...patch })
      apply(next)
      host.desktop?.setUiPreferences?.(next).catch(() => {})
    },

    /** Once at start: first what the page has at hand, then the desktop side's record, unless the operator was faster. */
    async restoreUiPreferences(): Promise<void> {
      if (initialized) return
      initialized = true
      const before = revision
      apply(normalizeUiPreferences(storedUiPreferences(host)))
      try {
        const answer = await host.desktop?.getUiPreferences?.()
        if (answer && revision === before) apply(normalizeUiPreferences(answer))
      } catch {
        // The record at hand stays in force.
      }
    },
  }
}

const store = createUiPreferenceStore({
  document: globalThis.document,
  storage: () => globalThis.localStorage,
  desktop: (globalThis as { ombrixDesktop?: PreferenceHost['desktop'] }).ombrixDesktop,
})

export const { defaults, getUiPreferences, subscribe, setUiPreferences, restoreUiPreferences } = store

/** The current record; the component is drawn again with each change. */
export function useUiPreferences(): UiPreferences {
  return useSyncExternalStore(subscribe, getUiPreferences, () => defaults)
}
