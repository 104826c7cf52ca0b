import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { preventSleep } from './display-sleep'
import { systemOperations } from './operations'

export function systemSubject(context: DesktopContext): Subject {
  return {
    operations: systemOperations(context),
    // The next page begins with its show unlocked.
    pageEndings: [{ on: ['closed', 'documentStart', 'pageGone'], run: () => preventSleep(context, false) }],
    quit: { steps: [{ run: () => context.displayBlocker?.release() }] },
  }
}
