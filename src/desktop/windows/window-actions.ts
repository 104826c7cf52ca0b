import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import { isWindowVisible } from './visibility'

/** The window buttons that the page draws where the program has no title bar of the system. */
export function windowActions(context: Pick<DesktopContext, 'host' | 'mainWindow'>): Operations {
  const supported = context.host.info.platform === 'win32'
  return {
    'ombrixDesktop.getWindowVisibility': (window) => isWindowVisible(window),
    'ombrixDesktop.toggleFullScreen': (window) => {
      if (!supported) return { supported, fullScreen: false }
      const fullScreen = !window.fullScreen
      window.setFullScreen(fullScreen)
      return { supported, fullScreen }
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
  }
}
