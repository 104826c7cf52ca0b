import { SMALL } from '../settings/areas'
import type { Subject } from '../subject'

export function effectsSubject(): Subject {
  return { settings: [{ key: 'outputFx', maxBytes: SMALL }] }
}
