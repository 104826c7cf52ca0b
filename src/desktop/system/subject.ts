import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { systemOperations } from './operations'

export function systemSubject(context: DesktopContext): Subject {
  return {
    operations: systemOperations(context),
    quit: { steps: [{ run: () => context.displayBlocker?.release() }] },
  }
}
