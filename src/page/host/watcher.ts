import { pack } from '#shared/host/messages'

export interface WatcherStart {
  /** The name of the global function that reaches the host from the watcher's world. */
  binding: string
  escapeLeavesFullScreen: boolean
  developerTools: boolean
}

/**
 * Runs beside the page of every window, in a world of its own: tells the host what the browser tells nobody
 * else, and keeps away what a browser does and an application doesn't.
 */
export function watchPage(start: WatcherStart, call: (text: string) => void): void {
  const tell = (event: string, value?: unknown) => call(pack([event], value))

  tell('started')
  const tellState = () => tell('state', { innerWidth, innerHeight })
  addEventListener('resize', tellState)
  document.addEventListener('visibilitychange', tellState)
  addEventListener('focus', () => tell('focus'))
  tellState()

  // The browser now asks before it closes the window, and the host answers.
  addEventListener('beforeunload', (event) => event.preventDefault())

  addEventListener(
    'keydown',
    (event) => {
      const leaves = start.escapeLeavesFullScreen && matchMedia('(display-mode: fullscreen)').matches
      if (!leaves || event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
      tell('escape')
    },
    true,
  )
  addEventListener('keydown', (event) => {
    const inspects = start.developerTools && event.key === 'F12'
    if (isBrowserShortcut(event) && !inspects) event.preventDefault()
  })
  addEventListener('contextmenu', (event) => event.preventDefault())
  // Dropped on a place that takes none, a file would open instead of the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

/** Reload, print, find, zoom, inspect, new windows and the like; editing text and closing the window remain. */
export function isBrowserShortcut({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (/^F\d+$/.test(key)) return true
  if (altKey && ['ArrowLeft', 'ArrowRight', 'Home'].includes(key)) return true
  if (!ctrlKey && !metaKey) return false
  const editing = shiftKey ? /^[vzw]$/i : /^[acvxyzwq]$/i
  return !editing.test(key) && !/^(Arrow.+|Backspace|Delete|Home|End|Control|Meta|Shift|Alt)$/.test(key)
}
