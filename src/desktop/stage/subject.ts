import type { DesktopContext } from '../context'
import type { Subject } from '../subject'

/** Keeps how the boards around the stage are set. */
export function stageSubject({ monitorDisplay }: DesktopContext): Subject {
  return {
    operations: {
      'ombrixDesktop.saveMonitorPreferences': (_, patch, missingOnly) =>
        monitorDisplay.save(patch, missingOnly === true),
    },
    closing: { queues: [monitorDisplay] },
  }
}
