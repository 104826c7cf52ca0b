import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { operation } from '#shared/bridge/table'
import { PRODUCT_NAME, WINDOW_TITLE } from '#shared/text/product'
import { type Operations, registerOperations } from './bridge/gate'
import type { DesktopContext } from './context'
import { createContext } from './create-context'
import { userDataFolder } from './data-folders'
import { createLog, logUncaught } from './diagnostics/log'
import { diagnosticsOperations } from './diagnostics/operations'
import type { DesktopHost, HostWindow } from './host/host'
import { endAbandonedImports } from './media/import/operations'
import { mediaOperations } from './media/operations'
import { onlineOperations } from './online/operations'
import { applyTheme } from './preferences/effects'
import { installQuit, type QuitHold, type QuitStep } from './quit'
import { runStart, type StartStep } from './start'
import { storedDataOperations } from './storage/operations'
import { RotatingLog } from './storage/rotating-log'
import { writeFailure } from './storage/write-failure'
import { systemOperations } from './system/operations'
import { setLocale, t } from './text/localization'
import { startServer } from './web/start-server'
import { auxiliaryWindowOperations } from './windows/auxiliary-operations'
import { CloseHandshake, type CloseSteps, exit } from './windows/close-handshake'
import { showExitConfirmation } from './windows/exit-confirmation'
import { loadMainPage, openMainWindow, showMainWindow } from './windows/main-window'
import { installMenu } from './windows/menu'
import type { PageEnding } from './windows/page-endings'
import { installSessionSecurity } from './windows/permissions'
import { windowActions } from './windows/window-actions'

export interface Surroundings {
  /** Holds the built program. */
  buildFolder: string
  environment: NodeJS.ProcessEnv
}

/** Starts the player on a desktop platform; resolves once its window stands, or the start has ended. */
export async function startPlayer(
  host: DesktopHost,
  { buildFolder, environment }: Surroundings,
): Promise<void> {
  const userFolder = userDataFolder(host, environment.OMBRIX_USER_DATA_DIR)
  host.app.setUserData(userFolder)
  // Opens no file before its first entry: a second start must not touch the first one's logs.
  const log = createLog(new RotatingLog(join(userFolder, 'logs', 'desktop.log')))
  logUncaught(log)
  host.app.on('problem', ({ message, error }) => log(message, error))

  let context: DesktopContext | undefined
  try {
    mkdirSync(userFolder, { recursive: true, mode: 0o700 })
    if (!(await host.app.lock(() => showMainWindow(context?.mainWindow ?? null)))) {
      host.app.quit()
      return
    }
  } catch (error) {
    await endFailedStart({ host, log }, error)
    return
  }
  context = createContext({ host, log, buildFolder, userFolder, rebuildMenu: showMenu })
  await run(context)
}

async function endFailedStart(
  { host, log }: Pick<DesktopContext, 'host' | 'log'>,
  error: unknown,
  blankWindow?: HostWindow | null,
): Promise<void> {
  log(t('桌面应用启动失败'), error)
  const told = writeFailure(error)
  const reason = told instanceof Error ? told.message : String(told)
  await host.dialogs
    .error(t('{0} 无法启动', [PRODUCT_NAME]), t('本地播放器启动失败。\n\n{0}', [reason]))
    .catch((failure) => log(t('桌面应用启动失败'), failure))
  process.exitCode = 1
  blankWindow?.destroy()
  host.app.quit()
}

async function run(context: DesktopContext): Promise<void> {
  const { host, log } = context
  const closing = createCloseHandshake(context)
  const openWindow = () => openMainWindow(context, { closing, pageEndings: pageEndings(context) })

  host.app.on('sessionEnds', closing.handleSessionEnd)
  host.app.on('beforeQuit', closing.handleBeforeQuit)
  // Until there is a window to close, the start would go on behind the end of the program.
  let leaving = false
  const stopHolding = host.app.on('beforeQuit', (quit) => {
    leaving = true
    quit.prevent()
  })
  const openFirstWindow = async () => {
    await openWindow()
    stopHolding()
    if (leaving) host.app.quit()
  }
  installQuit(host.app, { holds: quitHolds(context), steps: quitSteps(context) }, log)
  host.app.on('windowFocus', (window) => {
    context.focusedWindow = window
  })
  host.app.on('allWindowsClosed', () => {
    if (host.info.platform !== 'darwin' && !context.starting) host.app.quit()
  })

  const fail = (error: unknown, blankWindow?: HostWindow | null) => {
    stopHolding()
    context.starting = false
    return endFailedStart(context, error, blankWindow)
  }
  try {
    await runStart(startSteps(context, { closing, openWindow: openFirstWindow }), log)
  } catch (error) {
    return fail(error, context.mainWindow)
  }
  try {
    if (context.mainWindow) await loadMainPage(context)
  } catch (error) {
    return fail(error)
  }
  context.starting = false
  // The operator has closed the window before its page was there.
  if (!context.mainWindow) return host.app.quit()

  host.app.on('activate', () => {
    if (context.mainWindow) return
    openWindow()
      .then(() => loadMainPage(context))
      .catch((error) => log(t('无法重新打开窗口'), error))
  })
}

/**
 * What is started before the page, in this order. The window opens as soon as its page can be served,
 * since the platform needs longer for it than all the rest takes; the page is kept back until the end.
 */
function startSteps(
  context: DesktopContext,
  { closing, openWindow }: { closing: CloseHandshake; openWindow: () => Promise<unknown> },
): StartStep[] {
  const { host, preferences } = context
  return [
    { run: () => host.app.setName(WINDOW_TITLE) },
    { run: () => host.app.ready() },
    { run: () => preferences.load(), failure: '无法读取界面设置，使用默认设置' },
    {
      run: () => {
        const { locale, theme } = preferences.getUiPreferences()
        setLocale(locale)
        applyTheme(host, theme)
      },
    },
    { run: () => startServer(context) },
    { run: () => installSessionSecurity(context) },
    { run: openWindow },
    { run: () => context.server?.renderer() },
    { run: () => context.media.load() },
    { run: () => registerOperations(context, operations(context, closing)) },
    { run: () => showMenu(context) },
  ]
}

/** What the page can ask, by who serves it. */
function operations(context: DesktopContext, closing: CloseHandshake): Operations[] {
  return [
    diagnosticsOperations(context),
    storedDataOperations(context),
    mediaOperations(context),
    auxiliaryWindowOperations(context),
    systemOperations(context),
    onlineOperations(context),
    windowActions(context),
    { 'relays.closeFlushed': (window, id, result) => closing.acceptAnswer(window.page, id, result) },
  ]
}

/** What stops when the page goes away. */
function pageEndings({ media }: DesktopContext): PageEnding[] {
  return [
    {
      on: ['closed', 'documentStart', 'pageGone'],
      run: (page) => endAbandonedImports(media, page),
      failure: '结束导入任务失败',
    },
  ]
}

/** What a close waits for, in this order. */
function closeSteps({ library, media, preferences, settings }: DesktopContext): CloseSteps {
  const { store, checks, sessions } = media
  return {
    endings: [() => media.endForClose()],
    queues: [
      library.writes,
      store.queue,
      checks.indexWriter,
      checks.fineWaveforms,
      preferences.writes,
      settings.writes,
    ],
    busy: [() => sessions.nativeActive],
  }
}

function quitHolds(context: DesktopContext): QuitHold[] {
  const { queues } = closeSteps(context)
  return [
    {
      busy: () => queues.some((queue) => !queue.idle),
      finish: () => Promise.all(queues.map((queue) => queue.drain(exit))),
      failure: '关闭前保存项目失败',
    },
  ]
}

/** What is released when the program ends, in this order. */
function quitSteps(context: DesktopContext): QuitStep[] {
  return [
    { run: () => context.displayBlocker?.release() },
    { run: () => context.media.dispose() },
    { run: () => context.server?.close(), failure: '关闭本地服务失败' },
  ]
}

function createCloseHandshake(context: DesktopContext): CloseHandshake {
  const { host, log, preferences } = context
  return new CloseHandshake({
    host,
    log,
    steps: closeSteps(context),
    reason: () => exit,
    confirm: (parent) => {
      const { theme, locale } = preferences.getUiPreferences()
      return showExitConfirmation(host.dialogs, {
        parent,
        theme,
        locale,
        locked: context.displayBlocker !== null,
      })
    },
    askPage: (window, requestId) => window.send(operation('relays.closeFlush').channel, requestId),
    setClosing: (closing) => {
      context.closing = closing
    },
    mainWindow: () => context.mainWindow,
  })
}

const showMenu = (context: DesktopContext) => installMenu(context.host, () => context.focusedWindow)
