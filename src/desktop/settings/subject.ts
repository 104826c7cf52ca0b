import type { DesktopContext } from '../context'
import type { Subject } from '../subject'

/** Keeps what the other subjects store for the page. */
export function settingsSubject({ settings }: DesktopContext): Subject {
  return {
    operations: {
      'ombrixProSettings.get': (_, key) => settings.get(key),
      'ombrixProSettings.set': (_, key, value) => settings.set(key, value),
    },
    closing: { queues: [settings.writes] },
  }
}
