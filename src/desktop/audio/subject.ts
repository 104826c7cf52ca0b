import { normalizeMonitorSettings } from '#shared/audio/monitor-settings'
import { SMALL } from '../settings/areas'
import type { Subject } from '../subject'

export function audioSubject(): Subject {
  return {
    settings: [
      {
        key: 'monitor',
        maxBytes: SMALL,
        // "No monitor" takes the marks off all cards, so it must not come from a damaged file.
        damaged: 'unreadable',
        normaliseRead: (value) => ({ ...normalizeMonitorSettings(value) }),
        normaliseWrite: normalizeMonitorSettings,
      },
    ],
  }
}
