import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'

/** What the page keeps on disk: the library, its settings areas and the interface preferences. */
export function storedDataOperations({
  library,
  settings,
  preferences,
}: Pick<DesktopContext, 'library' | 'settings' | 'preferences'>): Operations {
  return {
    'ombrixDesktop.loadState': () => library.loadState(),
    'ombrixDesktop.saveState': (_, state) => library.saveState(state),
    'ombrixProSettings.get': (_, key) => settings.get(key),
    'ombrixProSettings.set': (_, key, value) => settings.set(key, value),
    'ombrixDesktop.getUiPreferences': () => preferences.getUiPreferences(),
    'ombrixDesktop.setUiPreferences': (_, record) => preferences.setUiPreferences(record),
  }
}
