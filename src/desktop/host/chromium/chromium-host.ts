import { existsSync, realpathSync } from 'node:fs'
import { networkInterfaces, release } from 'node:os'
import { dirname, join } from 'node:path'
import { WINDOW_TITLE } from '#shared/text/product'
import { findProgram } from '../../system/find-program.mjs'
import { t } from '../../text/localization'
import type { DesktopHost, WindowLook, WindowOptions } from '../host'
import { Browser, type PageTarget } from './browser/browser'
import type { Session } from './browser/connection'
import { prepareProfile, profileFolder } from './browser/profile'
import { DialogWindows } from './dialogs/dialog-window'
import { Dialogs } from './dialogs/dialogs'
import { showErrorBox } from './dialogs/error-box'
import { LifeCycle } from './life-cycle'
import type { ChromiumPlatform } from './platform'
import { Scripts } from './scripts'
import { Clipboard } from './system/clipboard'
import { openExternal } from './system/open-external'
import { userPath } from './system/paths'
import { Power } from './system/power'
import { programFetch } from './system/requests'
import { ScreenWake } from './system/screen-wake'
import { SingleInstance } from './system/single-instance'
import { SoundPriority } from './system/sound-priority'
import { SoundProcess } from './system/sound-process'
import { Channels } from './window/bridge-end'
import { ChromiumWindow } from './window/window'

export interface ChromiumHostOptions {
  /** Holds the built program. */
  buildFolder: string
  version: string
  environment: NodeJS.ProcessEnv
}

/** The player's desktop platform: an installed Chromium-family browser, as an application window. */
export function createChromiumHost(options: ChromiumHostOptions): DesktopHost {
  const { buildFolder, version, environment } = options
  const report = (message: string, error?: unknown) => life.events.emit('problem', { message, error })
  const applicationFolder = dirname(buildFolder)
  // Only the build of a development folder keeps a note of its sources.
  const packaged = !existsSync(join(buildFolder, 'sources'))

  let userData = join(userPath('appData'), 'ombrixlive')
  let instance: SingleInstance | null = null
  let scheme: 'light' | 'dark' = 'light'
  let nextId = 1
  const windows = new Set<ChromiumWindow>()

  const browser = new Browser({
    executable: () => requireBrowser(),
    profile: () => {
      const folder = profileFolder(userData, requireBrowser())
      prepareProfile(folder)
      return folder
    },
    asRoot: process.getuid?.() === 0,
    testPort: !packaged && environment.OMBRIX_TEST_PORT === '1',
    scheme: () => scheme,
    tellLate: () =>
      showErrorBox(WINDOW_TITLE, t('浏览器还没有打开窗口，请稍候：{0}', [requireBrowser()])).close,
    report,
  })
  const scripts = new Scripts(buildFolder)
  const screen = new ScreenWake()
  const power = new Power(screen, report)
  const soundProcess = new SoundProcess(() => profileFolder(userData, requireBrowser()), environment)
  const soundPriority = new SoundPriority(report)
  const life = new LifeCycle({
    closeWindows() {
      for (const window of [...windows]) window.close()
      return windows.size === 0
    },
    async release() {
      instance?.end()
      power.end()
      await browser.close()
    },
    report,
  })
  process.once('exit', () => {
    browser.kill()
    instance?.release()
  })
  process.on('SIGINT', () => life.quit())
  for (const signal of ['SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      life.events.emit('sessionEnds')
      life.quit()
    })
  }

  const platform: ChromiumPlatform = {
    browser,
    scripts,
    channels: new Channels(),
    screen,
    rules: { headers: ({ headers }) => ({ ...headers }), permissions: () => false },
    report,
    dress: (session) => void dress(session, scheme),
    addPopup(look, popup, bounds) {
      const window = addWindow(look, popup)
      window.place(bounds)
      return window
    },
    windowClosed(window) {
      windows.delete(window as ChromiumWindow)
      if (windows.size === 0) life.events.emit('allWindowsClosed')
    },
    windowFocused: (window) => life.events.emit('windowFocus', window),
    quit: life.quit,
  }

  // Sent while the page is being developed.
  process.on('message', (message) => {
    if (message !== 'reload') return
    for (const window of windows) void window.session().then((session) => session.call('Page.reload'))
  })
  // Listening keeps the channel to the parent open, and with it this process.
  process.channel?.unref()

  function addWindow(look: WindowLook | WindowOptions, popup?: PageTarget): ChromiumWindow {
    const window = new ChromiumWindow(platform, nextId++, look, popup)
    windows.add(window)
    return window
  }
  const windowOf = (target: string) => [...windows].find(({ pageTarget }) => pageTarget === target)
  browser.on('popup', ({ page, opener }) => {
    const window = windowOf(opener)
    if (window) window.adopt(page)
    else browser.refusePage(page)
  })
  browser.on('pageEnded', (target) => windowOf(target)?.ended())
  browser.on('pageCrashed', ({ id, status, code }) => windowOf(id)?.pageCrashed(status, code))
  browser.on('gone', ({ code }) => {
    for (const window of [...windows]) window.browserGone(code ?? -1)
  })

  const anyWindow = () => [...windows].at(0)

  return {
    info: {
      packaged,
      developing: !packaged && environment.OMBRIX_DEVELOPING === '1',
      version,
      platform: process.platform,
      arch: process.arch,
      systemRelease: release(),
      runtime: `Node ${process.versions.node}`,
      engine: 'Chromium',
      applicationFolder,
      resourcesFolder: join(applicationFolder, 'resources'),
      executable: realpathSync(process.execPath),
      features: { titleBar: false, menu: false, callsBack: false, choosesBoth: false },
    },
    path: userPath,
    app: {
      // Systems know such a program by the titles of its windows.
      setName: () => {},
      setUserData: (folder) => {
        userData = folder
      },
      lock: async (onSecondStart) => {
        instance = new SingleInstance(userData, onSecondStart)
        return instance.lock()
      },
      ready: async () => {
        requireBrowser()
        requireDisplay(environment)
        power.watch()
        soundProcess.awaitService().catch((error) => report('The sound service can’t be awaited', error))
      },
      quit: life.quit,
      relaunchAfterQuit: life.relaunchAfterQuit,
      on: life.events.on,
    },
    windows: {
      open: (look) => addWindow(look),
      all: () => [...windows],
    },
    network: {
      setHeaderRule: (rule) => {
        platform.rules.headers = rule
      },
      setPermissionRule: (rule) => {
        platform.rules.permissions = rule
      },
      // The browser's profile refuses them from the start.
      refuseDevices: () => {},
      // Outside the browser, a request has neither cookies nor a cache.
      requester: () => programFetch(buildFolder, environment),
      online: () =>
        Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal)),
    },
    bridge: platform.channels,
    dialogs: new Dialogs(new DialogWindows(browser, scripts), anyWindow),
    setMenu: () => {},
    power,
    clipboard: new Clipboard(async () => {
      const window = anyWindow()
      if (!window) throw new Error('No window is open')
      return window.session()
    }),
    renewSound: () => soundProcess.renew(),
    raiseSound: () => soundPriority.raise(profileFolder(userData, requireBrowser())),
    soundParent: () => browser.processId,
    openExternal,
    setColourScheme(next) {
      scheme = next
      for (const window of windows)
        void window.session().then(
          (session) => dress(session, next),
          () => {},
        )
    },
  }
}

function requireBrowser(): string {
  const browser = findProgram('browser')
  if (!browser) throw new Error(t('没有找到 Chromium、Chrome 或 Edge 浏览器，请安装其中之一后重新启动'))
  return browser
}

function requireDisplay({ DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv): void {
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY) return
  throw new Error(t('没有可用的屏幕，请在图形桌面中启动'))
}

/** Pages follow the colour scheme of the program, not that of the system. */
async function dress(session: Session, scheme: 'light' | 'dark'): Promise<void> {
  const features = [{ name: 'prefers-color-scheme', value: scheme }]
  await session.call('Emulation.setEmulatedMedia', { features }).catch(() => {})
}
