import { completeContext } from './complete-context'
import type { OpeningContext } from './context'
import { StorageSwitch } from './project-storage/storage-switch'
import { joinSubjects } from './subject'
import { subjectsOf } from './subjects'

/** All that is loaded only once the window is on its way, since the platform needs longer for that. */
export function createRest(opening: OpeningContext) {
  const context = completeContext(opening)
  const storageSwitch = new StorageSwitch({
    context,
    storage: context.projectStorage,
    gate: context.restartGate,
  })
  return { context, storageSwitch, subjects: joinSubjects(subjectsOf(context, storageSwitch)) }
}

export type Rest = ReturnType<typeof createRest>
