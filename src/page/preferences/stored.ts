import type { UiPreferences } from '#shared/preferences/ui-preferences'

/** The page's own copy of the record, in its local storage. */
export const UI_PREFERENCES_KEY = 'ombrix-ui-preferences-v1'

/** What the preferences work on. Each part may be missing: the page then goes on without it. */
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

/** The record as the page knows it before any answer: its own copy, else the snapshot of the start arguments. */
export function storedUiPreferences(host: Pick<PreferenceHost, 'storage' | 'desktop'>): unknown {
  try {
    const stored: unknown = JSON.parse(host.storage().getItem(UI_PREFERENCES_KEY) ?? 'null')
    if (stored !== null) return stored
  } catch {
    // Storage is switched off, or the entry is no JSON: the snapshot serves as well.
  }
  return host.desktop?.initialUiPreferences
}
