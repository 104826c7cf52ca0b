import { isUiTheme } from '#shared/preferences/ui-theme'
import type { ProWindowState } from '#shared/windows/bridge'
import { kindOfWindow, TITLE_BAR_HEIGHT } from '#shared/windows/kinds'
import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import type { HostWindow } from '../host/host'
import { windowAppearance } from '../preferences/window-appearance'
import { isWindowVisible } from './visibility'

/** What the page can ask of the windows that it opened, by the name that it gave them. */
export function auxiliaryWindowOperations(
  context: Pick<DesktopContext, 'auxiliaryWindows' | 'host'>,
): Operations {
  const find = (id: string): HostWindow | null => {
    const window = context.auxiliaryWindows.get(id)
    return window && !window.destroyed ? window : null
  }
  return {
    'ombrixProWindows.getState': (_, id): ProWindowState | null => {
      const window = find(id)
      return window && { id, fullscreen: window.fullScreen, visible: isWindowVisible(window) }
    },
    'ombrixProWindows.setTheme': (_, id, theme) => {
      const window = typeof id === 'string' && kindOfWindow(id)?.themed && isUiTheme(theme) ? find(id) : null
      if (!window) return false
      const { title, symbols } = windowAppearance(theme)
      window.setBackground(title)
      if (context.host.info.platform !== 'darwin') {
        window.setTitleBarColours({ background: title, symbols, height: TITLE_BAR_HEIGHT })
      }
      return true
    },
    'ombrixProWindows.command': (_, id, action) => {
      const window = find(id)
      if (!window) return false
      if (action === 'fullscreen') window.setFullScreen(!window.fullScreen)
      else if (action === 'minimise') window.minimise()
      else if (action === 'focus') {
        window.show()
        window.focus()
      } else if (action === 'close') window.close()
      else return false
      return true
    },
  }
}
