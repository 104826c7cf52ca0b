/*
 * Makes complete general settings out of any value. Each member goes through its own normaliser or
 * check, so a bad one doesn't affect the others. What isn't a record is read as empty, and an
 * unusable uiScale becomes 100.
 */
import { normalizeShortcuts } from '#shared/keyboard/shortcuts'
import type { GeneralSettings } from '#shared/packages/settings'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import { normalizeGridDimension } from '#shared/show/saved/grid-dimension'
import { isValidUiScale } from '#shared/show/saved/saved-form'
import { isRecord } from '#shared/values'

/** The complete section out of any value. */
export function normalizeGeneral(value: unknown): GeneralSettings {
  const { uiPreferences, shortcuts, uiScale, columns, gridRows } = isRecord(value) ? value : {}
  return {
    uiPreferences: normalizeUiPreferences(uiPreferences),
    shortcuts: normalizeShortcuts(shortcuts),
    uiScale: isValidUiScale(uiScale) ? uiScale : 100,
    columns: normalizeGridDimension(columns),
    gridRows: normalizeGridDimension(gridRows),
  }
}
