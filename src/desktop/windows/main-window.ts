/*
 * Opens the main window, loads its page and brings it to the front, in separate steps. Opening
 * stores the window in the shared context and attaches the listeners for zoom, visibility,
 * closing, navigation and failures; loading later takes window and server from that context. The
 * listeners have to be in place before loading, or the first page's events would pass unheard.
 * Once the window closes, the context holds null again.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { startArguments } from '#shared/bridge/start-arguments'
import { WINDOW_TITLE } from '#shared/text/product'
import type { OpeningContext } from '../context'
import type { HostWindow } from '../host/host'
import { windowAppearance } from '../preferences/window-appearance'
import { installAuxiliaryWindows } from './auxiliary-windows'
import type { CloseHandshake } from './close-handshake'
import { installWindowDragRecovery } from './drag-recovery'
import { isAppUrl } from './links'
import { installLoadFailurePage } from './load-failure'
import { installPageEndings, type PageEnding } from './page-endings'
import { installWindowVisibility } from './visibility'
import { installHighResolutionAdaptation } from './zoom'

/**
 * `pageEndings` is a function because the list is asked for anew at every page event, so endings
 * added after the window opened still count.
 */
export interface MainWindowOptions {
  closing: Pick<CloseHandshake, 'installClosePersistence'>
  pageEndings: () => readonly PageEnding[]
}

/** Opens the player's window, still without a page, so that the platform gets ready while the start goes on. */
export async function openMainWindow(
  context: OpeningContext,
  { closing, pageEndings }: MainWindowOptions,
): Promise<HostWindow> {
  const { host, log, server } = context
  // Checked before anything is opened, because the window's options already need the server's
  // invitation.
  if (!server) throw new Error('No server for the page')
  const { platform } = host.info
  const preferences = context.preferences.getUiPreferences()
  // The bridge script is read while these options are put together, so a failed read rejects here,
  // with no window opened and the context unchanged.
  const window = host.windows.open({
    title: WINDOW_TITLE,
    width: 1440,
    height: 900,
    minWidth: 1040,
    minHeight: 700,
    background: windowAppearance(preferences.theme).main,
    first: server.invite(),
    titleBar: platform === 'darwin' || platform === 'win32' ? 'hidden' : 'system',
    windowButtons: { x: 18, y: 20 },
    developerTools: host.info.developing,
    bridge: {
      script: await readFile(join(context.folders.build, 'bridge', 'bridge.js'), 'utf8'),
      arguments: startArguments(preferences, context.monitorDisplay.snapshot()),
    },
  })
  // Stored before the listeners go on, since permission checks and loadMainPage find the window
  // through the context.
  context.mainWindow = window

  installHighResolutionAdaptation(window, log)
  installWindowVisibility(window, host.power, (visible) =>
    context.emit('ombrixDesktop.onWindowVisibility', visible),
  )
  installWindowDragRecovery(window, platform, () =>
    context.emit('ombrixDesktop.onWindowDragRecovery', undefined),
  )
  window.on('readyToShow', () => window.show())
  closing.installClosePersistence(window)
  installPageEndings(window, pageEndings, log)
  // Compared first, so that a late event from an old window can't clear a newer one.
  window.on('closed', () => {
    if (context.mainWindow === window) context.mainWindow = null
  })
  installAuxiliaryWindows(context, window)
  // The page stays on the server's origin; an address that can't be parsed is stopped too. The
  // failure page lies on the same origin and passes.
  window.on('navigate', (navigation) => {
    if (!isAppUrl(context, navigation.address)) navigation.prevent()
  })
  installLoadFailurePage(context, window)

  return window
}

/** Resolves once the page has loaded or its window was closed meanwhile, and fails when it could not load. */
export async function loadMainPage({
  mainWindow,
  server,
}: Pick<OpeningContext, 'mainWindow' | 'server'>): Promise<void> {
  // A window closed before this call has already left null in the context, so that case throws.
  if (!mainWindow || !server) throw new Error('No window or no server for the page')
  await mainWindow.load(server.origin)
}

/** A second start, or a click on the program's icon, brings the window to the front. */
export function showMainWindow(window: HostWindow | null): void {
  // Null before the window opens and after it has closed; both are quietly ignored.
  if (!window || window.destroyed) return
  if (window.minimised) window.restore()
  window.show()
  window.focus()
}
