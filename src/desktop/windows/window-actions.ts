import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import { isWindowVisible } from './visibility'

/** The window buttons that the page draws where the program has no title bar of the system. */
export function windowActions(context: Pick<DesktopContext, 'host' | 'mainWindow'>): Operations {
  const { platform } = context.host.info
  const supported = platform === 'win32'
  return {
    'ombrixDesktop.getWindowVisibility': (window) => isWindowVisible(window),
    'ombrixDesktop.toggleFullScreen': (window) => {
      // On macOS the system fills the screen, and the page has to leave it before it opens a further window.
      if (!supported && platform !== 'darwin') return { supported, fullScreen: false }
      const fullScreen = !window.fullScreen
      window.setFullScreen(fullScreen)
      return { supported: true, fullScreen }
    },
    'ombrixDesktop.toggleMaximizeWindow': (window) => {
      if (!supported) return { supported, maximized: false }
      if (window.fullScreen) window.setFullScreen(false)
      const maximized = !window.maximised
      if (maximized) window.maximise()
      else window.unmaximise()
      return { supported, maximized }
    },
    'ombrixDesktop.minimizeWindow': (window) => {
      if (supported) window.minimise()
      return { supported }
    },
    'ombrixDesktop.closeWindow': (window) => {
      if (supported) window.close()
      return { supported }
    },
    'ombrixDesktop.focusWindow': (window) => {
      // Whoever has put it away wants it to stay there.
      if (!isWindowVisible(window)) return false
      window.focus()
      return true
    },
  }
}
