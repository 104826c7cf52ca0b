import { Scope, type Stop } from '#shared/scope'
import { byClass, CLASS } from '../marks'
import { coveredBy } from './window-modal-state'

export interface DragRecoveryBridge {
  readonly platform?: string
  onWindowDragRecovery?(handler: () => void): Stop
}

const DRAG = 'app-region'

/**
 * On Windows the system can keep a stale drag area after the header's layout has changed. Toggling the
 * mark of one invisible element for a frame makes it look again; the real surfaces never change.
 */
export function installWindowDragRegionRecovery(
  header: Element,
  bridge?: DragRecoveryBridge,
): Stop | undefined {
  const shell = header.closest<HTMLElement>(byClass(CLASS.shell))
  const space = shell?.querySelector<HTMLElement>(byClass(CLASS.dragSpace))
  if (bridge?.platform !== 'win32' || !bridge.onWindowDragRecovery || !shell || !space) return undefined
  const page = shell.ownerDocument
  const view = page.defaultView!
  const scope = new Scope()

  const marker = page.createElement('i')
  marker.className = CLASS.dragRefresh
  marker.setAttribute('aria-hidden', 'true')
  space.append(marker)
  scope.add(() => marker.remove())

  let pending = 0
  scope.add(cancel)

  function cancel() {
    view.cancelAnimationFrame(pending)
    pending = 0
    marker.style.removeProperty(DRAG)
  }
  function blocked() {
    const { dialog, program } = coveredBy(shell!)
    return shell!.inert || dialog || program
  }

  function refresh() {
    if (scope.ended) return
    if (blocked()) return cancel()
    if (pending) return
    pending = view.requestAnimationFrame(() => {
      if (blocked()) return cancel()
      marker.style.setProperty(DRAG, 'no-drag')
      marker.getBoundingClientRect()
      pending = view.requestAnimationFrame(() => {
        cancel()
        marker.getBoundingClientRect()
      })
    })
  }

  let wasBlocked = blocked()
  const changes = new MutationObserver((records) => {
    const now = blocked()
    const matters = now !== wasBlocked || records.some(({ type }) => type === 'attributes')
    wasBlocked = now
    if (matters) refresh()
  })
  changes.observe(shell, { childList: true, attributes: true, attributeFilter: ['inert', 'class'] })
  changes.observe(page.body, { childList: true })
  scope.add(() => changes.disconnect())

  const sizes = new ResizeObserver(refresh)
  for (const element of [header, ...header.children]) sizes.observe(element)
  scope.add(() => sizes.disconnect())

  scope.add(bridge.onWindowDragRecovery(refresh))
  view.addEventListener('focus', refresh)
  scope.add(() => view.removeEventListener('focus', refresh))
  refresh()
  return () => scope.dispose()
}
