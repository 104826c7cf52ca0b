import type { DesktopContext } from '../context'
import type { Subject } from '../subject'

export function preferencesSubject({ preferences }: DesktopContext): Subject {
  return {
    operations: {
      'ombrixDesktop.getUiPreferences': () => preferences.getUiPreferences(),
      'ombrixDesktop.setUiPreferences': (_, record) => preferences.setUiPreferences(record),
    },
    closing: { queues: [preferences.writes] },
  }
}
