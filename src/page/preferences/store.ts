import { useSyncExternalStore } from 'react'
import { normalizeUiPreferences, type UiPreferences } from '#shared/preferences/ui-preferences'
import type { Stop } from '#shared/scope'
import { WINDOW_TITLE } from '#shared/text/product'
import { dressDocument } from './document-look'
import { type PreferenceHost, storedUiPreferences, UI_PREFERENCES_KEY } from './stored'

export function createUiPreferenceStore(host: PreferenceHost) {
  const defaults = normalizeUiPreferences()
  const listeners = new Set<() => void>()
  let current = defaults
  let revision = 0
  let initialized = false

  function apply(next: UiPreferences): void {
    current = next
    if (host.document) {
      dressDocument(host.document, next)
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
  desktop: globalThis.window?.ombrixDesktop,
})

export const { defaults, getUiPreferences, subscribe, setUiPreferences, restoreUiPreferences } = store

/** The current record; the component is drawn again with each change. */
export function useUiPreferences(): UiPreferences {
  return useSyncExternalStore(subscribe, getUiPreferences, () => defaults)
}
