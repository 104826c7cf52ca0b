import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import type { StorageSwitch } from './storage-switch'

/** Lets the operator choose where the project lies. */
export function projectStorageSubject(
  { projectStorage, library }: DesktopContext,
  storageSwitch: StorageSwitch,
): Subject {
  return {
    operations: {
      'ombrixDesktop.getProjectStorage': () => projectStorage.status(),
      'ombrixDesktop.setProjectStorage': (_, enabled) => storageSwitch.request(enabled),
      'ombrixDesktop.confirmProjectStorageStartup': () => storageSwitch.confirmStartup(library.loaded),
    },
  }
}
