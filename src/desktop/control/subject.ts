/*
 * Declares a single settings area, `control`, limited to SMALL bytes.
 */
import { SMALL } from '../settings/areas'
import type { Subject } from '../subject'

export function controlSubject(): Subject {
  return { settings: [{ key: 'control', maxBytes: SMALL }] }
}
