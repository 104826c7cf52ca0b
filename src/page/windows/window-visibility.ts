import { useSyncExternalStore } from 'react'
import { Scope, type Stop } from '#shared/scope'

interface VisibilityHost {
  document: Document
  desktop?: {
    getWindowVisibility?(): Promise<unknown>
    onWindowVisibility?(handler: (visible: boolean) => void): Stop
  }
}

/** After a change the desktop side's report can lag behind: ask at once and three times more. */
const ASK_AGAIN_MS = [100, 350, 900]

/** One answer for the whole page to whether the main window can be seen; true until something says otherwise. */
export function createWindowVisibility({ document: page, desktop }: VisibilityHost) {
  const view = page.defaultView!
  const scope = new Scope()
  const listeners = new Set<() => void>()
  let visible = true
  let events = 0
  let queries = 0
  let recheck = new Scope()

  function publish(next: boolean) {
    if (next === visible) return
    visible = next
    for (const listener of [...listeners]) listener()
  }

  async function query(ask: () => Promise<unknown>) {
    const eventsBefore = events
    const number = ++queries
    try {
      const answer = await ask()
      const latest = !scope.ended && events === eventsBefore && queries === number
      if (latest && typeof answer === 'boolean') publish(answer)
    } catch {
      // The next event or question corrects the value.
    }
  }

  function on(target: EventTarget, type: string, listen: () => void) {
    target.addEventListener(type, listen)
    scope.add(() => target.removeEventListener(type, listen))
  }

  const ask = desktop?.getWindowVisibility
  const report = desktop?.onWindowVisibility
  if (ask && report) {
    const burst = () => {
      if (scope.ended) return
      recheck.dispose()
      recheck = new Scope()
      query(ask)
      for (const delay of ASK_AGAIN_MS) {
        const timer = view.setTimeout(() => query(ask), delay)
        recheck.add(() => view.clearTimeout(timer))
      }
    }
    scope.add(() => recheck.dispose())
    scope.add(
      report((next) => {
        if (scope.ended) return
        events += 1
        const hidden = visible && !next
        publish(next)
        if (hidden) burst()
      }),
    )
    on(view, 'focus', burst)
    on(view, 'pageshow', burst)
    on(page, 'visibilitychange', () => {
      if (page.visibilityState === 'visible') burst()
    })
    burst()
  } else {
    const follow = () => publish(page.visibilityState !== 'hidden')
    on(page, 'visibilitychange', follow)
    follow()
  }

  return {
    getWindowVisible: () => visible,
    subscribe(listener: () => void): Stop {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    dispose: () => scope.dispose(),
  }
}

const shared = globalThis.document?.defaultView
  ? createWindowVisibility({ document, desktop: window.ombrixDesktop })
  : null

/** Read without subscribing, for work that looks at it from time to time. */
export const getWindowVisible = (): boolean => shared?.getWindowVisible() ?? true

export const onWindowVisible = (changed: () => void): Stop => shared?.subscribe(changed) ?? (() => {})

/** The component is drawn again when the window appears or disappears. */
export function useWindowVisible(): boolean {
  return useSyncExternalStore(onWindowVisible, getWindowVisible, () => true)
}
