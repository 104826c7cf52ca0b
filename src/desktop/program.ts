import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { operation } from '#shared/bridge/table'
import { thrownText } from '#shared/text/failure-text'
import { WINDOW_TITLE } from '#shared/text/product'
import { registerOperations } from './bridge/gate'
import type { OpeningContext } from './context'
import { userDataFolder } from './data-folders'
import { createLog, logUncaught } from './diagnostics/log'
import type { DesktopHost, HostWindow } from './host/host'
import { createOpeningContext } from './opening-context'
import { applyTheme } from './preferences/effects'
import { findProject } from './project-storage/find-project'
import { installQuit } from './quit'
import type { Rest } from './rest'
import { runStart, type StartStep } from './start'
import { RotatingLog } from './storage/rotating-log'
import { StateStorage } from './storage/state-storage'
import { writeFailure } from './storage/write-failure'
import { joinSubjects } from './subject'
import { setLocale, t } from './text/localization'
import { keepPort, startServer } from './web/start-server'
import { CloseHandshake, type CloseReason, type CloseSteps, exit } from './windows/close-handshake'
import { showExitConfirmation } from './windows/exit-confirmation'
import { loadMainPage, openMainWindow, showMainWindow } from './windows/main-window'
import { installSessionSecurity } from './windows/permissions'

const NO_SUBJECTS = joinSubjects([])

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

  let context: OpeningContext | undefined
  try {
    mkdirSync(userFolder, { recursive: true, mode: 0o700 })
    if (!(await host.app.lock(() => showMainWindow(context?.mainWindow ?? null)))) {
      host.app.quit()
      return
    }
    const storage = new StateStorage({ platform: host.info.platform, log })
    const isolated = environment.OMBRIX_USER_DATA_DIR === userFolder
    const projectStorage = await findProject({ host, storage, userFolder, isolated })
    const given = { host, log, environment, storage, projectStorage }
    context = createOpeningContext({ ...given, buildFolder, userFolder })
  } catch (error) {
    await endFailedStart({ host, log }, error)
    return
  }
  await run(context)
}

async function endFailedStart(
  { host, log }: Pick<OpeningContext, 'host' | 'log'>,
  error: unknown,
  blankWindow?: HostWindow | null,
): Promise<void> {
  log(t('桌面应用启动失败'), error)
  const told = writeFailure(error)
  const reason = thrownText(told)
  await host.dialogs
    .error(t('{0} 无法启动', [WINDOW_TITLE]), t('本地播放器启动失败。\n\n{0}', [reason]))
    .catch((failure) => log(t('桌面应用启动失败'), failure))
  process.exitCode = 1
  blankWindow?.destroy()
  host.app.quit()
}

async function run(context: OpeningContext): Promise<void> {
  const { host, log, preferences } = context
  /** Missing until the window is on its way. */
  let rest: Rest | null = null
  const subjects = () => rest?.subjects ?? NO_SUBJECTS
  let lastPort: number | undefined
  const closing = createCloseHandshake(
    context,
    () => subjects().closing,
    () => rest?.storageSwitch.closeReason() ?? exit,
  )
  const openWindow = () => openMainWindow(context, { closing, pageEndings: () => subjects().pageEndings })

  host.app.on('sessionEnds', closing.handleSessionEnd)
  host.app.on('beforeQuit', closing.handleBeforeQuit)
  // Until there is a window to close, the start would go on behind the end of the program.
  let leaving = false
  const stopHolding = host.app.on('beforeQuit', (quit) => {
    leaving = true
    quit.prevent()
  })
  const closeServer = { run: () => context.server?.close(), failure: '关闭本地服务失败' }
  installQuit(
    host.app,
    () => {
      const { holds, steps } = subjects().quit
      return { holds, steps: [...steps, closeServer] }
    },
    log,
  )
  let starting = true
  host.app.on('allWindowsClosed', () => {
    if (!host.info.features.callsBack && !starting) host.app.quit()
  })

  const fail = (error: unknown, blankWindow?: HostWindow | null) => {
    stopHolding()
    starting = false
    return endFailedStart(context, error, blankWindow)
  }
  /**
   * The window opens as soon as its page can be served, since the platform needs longer for it than all the
   * rest takes; the page is kept back until the end.
   */
  const opening: StartStep[] = [
    { run: () => host.app.setName(WINDOW_TITLE) },
    { run: () => host.app.ready() },
    { run: () => preferences.load(), failure: '无法读取界面设置，使用默认设置' },
    { run: () => dressProgram(context) },
    { run: () => context.monitorDisplay.load() },
    {
      run: async () => {
        lastPort = await startServer(context, () => rest?.context ?? null)
      },
    },
    { run: () => installSessionSecurity(context) },
    { run: openWindow },
  ]
  const loadRest = async () => {
    const { createRest } = await import('./rest')
    rest = createRest(context)
    stopHolding()
    if (leaving) host.app.quit()
    return rest
  }
  const behindTheWindow = ({ context: whole, subjects }: Rest): StartStep[] => [
    { run: () => whole.settings.addAreas(subjects.settings) },
    { run: () => context.server?.rehearse() },
    {
      run: () => keepPort(context, lastPort),
      failure: '无法保存本地服务端口，下次启动可能需要重新选择输出设备',
    },
    ...subjects.start,
    { run: () => registerOperations(whole, [...subjects.operations, closing.operations]) },
    { run: () => context.showMenu() },
  ]
  try {
    await runStart(opening, log)
    await runStart(behindTheWindow(await loadRest()), log)
  } catch (error) {
    return fail(error, context.mainWindow)
  }
  try {
    if (context.mainWindow) await loadMainPage(context)
  } catch (error) {
    return fail(error)
  }
  starting = false
  // The operator has closed the window before its page was there.
  if (!context.mainWindow) return host.app.quit()

  host.app.on('activate', () => {
    if (context.mainWindow) return
    openWindow()
      .then(() => loadMainPage(context))
      .catch((error) => log(t('无法重新打开窗口'), error))
  })
}

/** What is drawn before the page, and said beside it, follows the operator's choice from the start. */
async function dressProgram({ host, preferences }: OpeningContext): Promise<void> {
  const { locale, theme } = preferences.getUiPreferences()
  await setLocale(locale)
  applyTheme(host, theme)
}

function createCloseHandshake(
  context: OpeningContext,
  steps: () => CloseSteps,
  reason: () => CloseReason,
): CloseHandshake {
  const { host, log, preferences } = context
  return new CloseHandshake({
    host,
    log,
    steps,
    reason,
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
