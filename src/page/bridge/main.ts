import type { PageLink } from '#shared/host/page-link'
import { createBridge } from './client'

/** Given by the window host to this script alone, which runs before any script of the page. */
declare const hostLink: PageLink

const bridge = createBridge(hostLink, {
  drops: window,
  now: () => performance.now(),
  wallClock: () => Date.now(),
  inUserGesture: () => navigator.userActivation.isActive,
})

for (const [name, object] of Object.entries(bridge)) {
  Object.defineProperty(window, name, { value: object, enumerable: true })
}
