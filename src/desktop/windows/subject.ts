/*
 * Merges both groups of window operations into one subject; for an equal name, windowActions,
 * spread last, would win.
 */
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { auxiliaryWindowOperations } from './auxiliary-operations'
import { windowActions } from './window-actions'

export function windowsSubject(context: DesktopContext): Subject {
  return { operations: { ...auxiliaryWindowOperations(context), ...windowActions(context) } }
}
