import { pack } from '#shared/host/messages'
import { shortcutFromEvent } from '#shared/keyboard/shortcuts'
import { refuseBrowserHabits } from '../keyboard/browser-keys'

export interface WatcherStart {
  /** The name of the global function that reaches the host from the watcher's world. */
  binding: string
  escapeLeavesFullScreen: boolean
  /** The keys for the browser's tools and for reloading stay. */
  developerTools: boolean
}

/**
 * Runs beside the page of every window, in a world of its own: tells the host what the browser tells nobody
 * else, and keeps away what a browser does and an application doesn't.
 */
export function watchPage(start: WatcherStart, call: (text: string) => void): void {
  const tell = (event: string, value?: unknown) => call(pack([event], value))

  tell('started')
  const tellState = () => {
    const { availWidth, availHeight } = screen
    tell('state', { innerWidth, innerHeight, availWidth, availHeight })
  }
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
  // Elsewhere the system or the browser has a key for it already. A card's own play key goes first.
  if (/Linux/.test(navigator.platform)) {
    addEventListener('keydown', (event) => {
      if (shortcutFromEvent(event) !== 'Mod+KeyQ' || event.metaKey || event.repeat) return
      setTimeout(() => event.defaultPrevented || tell('quit'))
    })
  }
  refuseBrowserHabits(window, /Mac/.test(navigator.platform) ? 'darwin' : 'web', start.developerTools)
  // Dropped on a place that takes none, a file would open instead of the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
  // To save power, browsers stop a page that has been hidden and silent for minutes, and its plans with it, unless it
  // holds a lock. The blank page that comes before it can have none.
  navigator.locks?.request('awake', { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})
}
