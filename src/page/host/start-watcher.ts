import { createPointerHold } from './pointer-hold'
import { createScreenWake } from './screen-wake'
import { type WatcherStart, watchPage } from './watcher'

/** Written around this script by the host. */
declare const watcherStart: WatcherStart

watchPage(
  watcherStart,
  (globalThis as unknown as Record<string, (text: string) => void>)[watcherStart.binding]!,
)
// Called by the host in this world.
Object.assign(globalThis, { keepScreenOn: createScreenWake(), holdPointer: createPointerHold() })
