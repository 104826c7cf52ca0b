import type { DesktopContext } from '../context'
import type { Subject } from '../subject'

export function showSubject({ library }: DesktopContext): Subject {
  return {
    operations: {
      'ombrixDesktop.loadState': () => library.loadState(),
      'ombrixDesktop.saveState': (_, state) => library.saveState(state),
    },
    closing: { queues: [library.writes] },
  }
}
