import { SMALL } from '../settings/areas'
import type { Subject } from '../subject'

export function scheduleSubject(): Subject {
  return { settings: [{ key: 'schedule', maxBytes: SMALL }] }
}
