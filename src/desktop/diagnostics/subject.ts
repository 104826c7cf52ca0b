/*
 * Offers the diagnostics operations as a subject, without settings or closing work.
 */
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { diagnosticsOperations } from './operations'

export function diagnosticsSubject(context: DesktopContext): Subject {
  return { operations: diagnosticsOperations(context) }
}
