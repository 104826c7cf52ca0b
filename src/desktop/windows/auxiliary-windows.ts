import { EDITION, PROGRAM_NAME } from '#shared/text/product'
import type { DesktopContext } from '../context'
import type { HostWindow, OpenRequest, WindowLook } from '../host/host'
import { type WindowAppearance, windowAppearance } from '../preferences/window-appearance'
import { t } from '../text/localization'
import { isAppUrl, openSafeExternal } from './links'

const TITLE_BAR_HEIGHT = 38

interface Kind extends Pick<WindowLook, 'minWidth' | 'minHeight' | 'frame' | 'canEnterFullScreen'> {
  title: string
  /** The page draws up to the window's upper edge. */
  hiddenTitleBar?: boolean
}

const KINDS: Record<string, Kind> = {
  monitor: { title: '多端看板', minWidth: 720, minHeight: 540, hiddenTitleBar: true },
  'stage-assistant': { title: '台助反馈', minWidth: 360, minHeight: 240, hiddenTitleBar: true },
  program: { title: '节目单', minWidth: 540, minHeight: 380 },
  fx: { title: '输出效果器', minWidth: 540, minHeight: 380, frame: false },
  timecode: { title: '时间码', minWidth: 300, minHeight: 150, frame: false, canEnterFullScreen: false },
}

const FRAME_NAME = /^ombrix-pro-([a-z-]+)-[0-9a-f-]{36}$/

type Shared = Pick<DesktopContext, 'host' | 'log' | 'server' | 'preferences' | 'auxiliaryWindows' | 'emit'>

/** How a window looks that the page may open, or null: it gets blank windows of the known kinds only. */
function auxiliaryLook(
  { address, frameName }: OpenRequest,
  { scheme: _, ...appearance }: WindowAppearance,
  platform: string,
): WindowLook | null {
  const name = FRAME_NAME.exec(frameName)?.[1] ?? ''
  const kind = Object.hasOwn(KINDS, name) ? KINDS[name] : undefined
  if (address !== 'about:blank' || !kind) return null
  const { title, hiddenTitleBar, ...look } = kind
  return {
    ...look,
    title: `${t(title)} · ${PROGRAM_NAME} ${EDITION}`,
    width: kind.minWidth,
    height: kind.minHeight,
    background: appearance.auxiliary,
    escapeLeavesFullScreen: true,
    ...(hiddenTitleBar && {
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
    const visible = window.visible && !window.minimised
    context.emit('ombrixProWindows.onState', { id, fullscreen: window.fullScreen, visible })
  }
  for (const change of ['show', 'hide', 'minimise', 'restore', 'fullScreen', 'loaded'] as const) {
    window.on(change, publish)
  }
  window.on('closed', () => context.auxiliaryWindows.delete(id))
}
