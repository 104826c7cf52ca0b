import { normalizeSchedule } from '#shared/schedule/document'
import { SMALL } from '../settings/areas'
import type { Subject } from '../subject'

export function scheduleSubject(): Subject {
  return {
    settings: [
      {
        key: 'schedule',
        maxBytes: SMALL,
        normaliseWrite: normalizeSchedule,
        normaliseRead: (value) => value && { ...normalizeSchedule(value) },
      },
    ],
  }
}
