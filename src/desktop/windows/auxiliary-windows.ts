import { kindOfWindow, TITLE_BAR_HEIGHT, WINDOW_TITLE_END } from '#shared/windows/kinds'
import type { DesktopContext } from '../context'
import type { HostWindow, OpenRequest, WindowLook } from '../host/host'
import { type WindowAppearance, windowAppearance } from '../preferences/window-appearance'
import { t } from '../text/localization'
import { isAppUrl, openSafeExternal } from './links'
import { isWindowVisible } from './visibility'

type Shared = Pick<DesktopContext, 'host' | 'log' | 'server' | 'preferences' | 'auxiliaryWindows' | 'emit'>

/** How a window looks that the page may open, or null: it gets blank windows of the known kinds only. */
function auxiliaryLook(
  { address, frameName }: OpenRequest,
  appearance: WindowAppearance,
  platform: string,
): WindowLook | null {
  const kind = kindOfWindow(frameName)
  if (address !== 'about:blank' || !kind) return null
  const { title, themed, fixedScale: _, ...look } = kind
  return {
    ...look,
    title: t(title) + WINDOW_TITLE_END,
    width: kind.minWidth,
    height: kind.minHeight,
    background: appearance.auxiliary,
    escapeLeavesFullScreen: true,
    ...(themed && {
      titleBar: platform === 'darwin' ? ('hidden' as const) : ('overlay' as const),
      titleBarColours: {
        background: appearance.title,
        symbols: appearance.symbols,
        height: TITLE_BAR_HEIGHT,
      },
    }),
  }
}

/** Lets the main page open its monitors and panels, and sends every other link out of the program. */
export function installAuxiliaryWindows(context: Shared, mainWindow: HostWindow): void {
  mainWindow.setOpenRule((request) => {
    const { theme } = context.preferences.getUiPreferences()
    const look = auxiliaryLook(request, windowAppearance(theme), context.host.info.platform)
    if (!look && !isAppUrl(context, request.address)) openSafeExternal(context, request.address)
    return look
  })
  mainWindow.on('opened', ({ window, frameName }) => setUp(context, mainWindow, window, frameName))
}

function setUp(context: Shared, mainWindow: HostWindow, window: HostWindow, id: string): void {
  context.auxiliaryWindows.set(id, window)
  window.setZoom(1)
  window.on('navigate', (navigation) => navigation.prevent())
  const publish = () => {
    if (window.destroyed || mainWindow.destroyed) return
    const visible = isWindowVisible(window)
    context.emit('ombrixProWindows.onState', { id, fullscreen: window.fullScreen, visible })
  }
  for (const change of ['show', 'hide', 'minimise', 'restore', 'fullScreen', 'loaded'] as const) {
    window.on(change, publish)
  }
  window.on('closed', () => context.auxiliaryWindows.delete(id))
}
