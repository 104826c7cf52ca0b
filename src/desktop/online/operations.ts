import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import { openSafeExternal } from '../windows/links'

/** A player without online services has no announcements and no news; the page goes on with what it brings along. */
export function onlineOperations(context: Pick<DesktopContext, 'host' | 'log'>): Operations {
  return {
    'ombrixDesktop.getHelpContent': () => null,
    'ombrixDesktop.getDeveloperInfo': () => null,
    'ombrixDesktop.checkStartupMessage': () => null,
    'ombrixDesktop.reportUsageActivity': () => false,
    'ombrixDesktop.snoozeStartupMessagesThisWeek': () => false,
    'ombrixDesktop.markStartupMessageSeen': () => false,
    'ombrixDesktop.openMessageLink': (_, url) => openSafeExternal(context, url),
  }
}
