import type { DesktopContext } from '../context'
import type { Subject } from '../subject'

/** Keeps how the boards around the stage are set. */
export function stageSubject({ monitorDisplay }: DesktopContext): Subject {
  return {
    // The main window is opened with them.
    start: [{ early: true, run: () => monitorDisplay.load() }],
    operations: {
      'ombrixDesktop.saveMonitorPreferences': (_, patch, missingOnly) =>
        monitorDisplay.save(patch, missingOnly === true),
    },
    closing: { queues: [monitorDisplay] },
  }
}
