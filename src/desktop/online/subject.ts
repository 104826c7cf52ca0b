import { join } from 'node:path'
import { NO_DEVELOPER_INFO, NO_HELP_CONTENT } from '#shared/online/records'
import { VERSION } from '#shared/text/product'
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { openSafeExternal } from '../windows/links'
import { decodeDeveloperInfo, MAX_DEVELOPER_INFO } from './developer-info'
import { decodeHelpContent } from './help-content'
import { contentKeys } from './keys'
import { OnlineServices } from './online-services'
import { networkRequester } from './requester'
import { serviceAddress, shouldEnableOnlineServices } from './service'
import { SignedContent } from './signed-content'

/** Help and names can wait: the start and the first cue can't. */
const EDITORIAL_AFTER_MS = 8000
const HOUR = 60 * 60 * 1000

/** Help and news from the maker. Without a service or a network the program shows what it has. */
export function onlineSubject(context: DesktopContext) {
  const { host, storage, folders, emit } = context
  const address = serviceAddress(context)
  const keys = contentKeys(context)
  const request = networkRequester(host.network.requester('ombrix-online'))
  const connected = () => host.network.online()
  const services =
    address !== null && shouldEnableOnlineServices(context)
      ? new OnlineServices({
          userData: folders.user,
          ...{ storage, address, request, keys, online: connected },
          facts: {
            platform: host.info.platform,
            arch: host.info.arch,
            appVersion: VERSION,
            osMajor: host.info.systemRelease.split('.')[0]!,
          },
        })
      : null

  const editorial = { storage, request, online: () => services !== null && connected() }
  const help = new SignedContent({
    ...editorial,
    initial: NO_HELP_CONTENT,
    file: join(folders.user, 'help-content-v1.json'),
    url: `${address}/api/ombrix/v1/help-content`,
    decode: (envelope) => decodeHelpContent(envelope, keys),
    onChange: (content) => emit('ombrixDesktop.onHelpContent', content),
  })
  const developers = new SignedContent({
    ...editorial,
    initial: NO_DEVELOPER_INFO,
    file: join(folders.user, 'developer-info-v1.json'),
    url: `${address}/api/ombrix/v1/developer-info`,
    decode: (envelope) => decodeDeveloperInfo(envelope, keys),
    onChange: (information) => emit('ombrixDesktop.onDeveloperInfo', information),
    maxBytes: MAX_DEVELOPER_INFO,
    pauseMs: HOUR,
  })

  let editorialAllowed = false
  const refreshDevelopers = () => {
    if (editorialAllowed) void developers.refresh()
  }
  function planEditorial(): void {
    if (!services) return
    setTimeout(() => {
      editorialAllowed = true
      void help.refresh()
      refreshDevelopers()
    }, EDITORIAL_AFTER_MS).unref()
    host.power.on('resume', refreshDevelopers)
    host.app.on('windowFocus', (window) => {
      if (window === context.mainWindow) refreshDevelopers()
    })
  }

  return {
    start: [{ run: planEditorial }],
    operations: {
      'ombrixDesktop.getHelpContent': () => help.get(),
      'ombrixDesktop.getDeveloperInfo': () => developers.get(),
      'ombrixDesktop.checkStartupMessage': () => services?.check() ?? null,
      'ombrixDesktop.reportUsageActivity': () => {
        refreshDevelopers()
        return services?.reportActivity() ?? false
      },
      'ombrixDesktop.snoozeStartupMessagesThisWeek': (_, id) => services?.snoozeThisWeek(id) ?? false,
      'ombrixDesktop.markStartupMessageSeen': (_, id) => services?.markSeen(id) ?? false,
      'ombrixDesktop.openMessageLink': (_, url) => openSafeExternal(context, url),
    },
    closing: { queues: [help.writes, developers.writes, ...(services ? [services.document.writes] : [])] },
  } satisfies Subject
}
