import { NO_DEVELOPER_INFO, NO_HELP_CONTENT } from '#shared/online/records'
import type { Player } from '../player/player'
import { createContentStore } from './content-store'

/** Help and names from the makers. */
export function createOnline({ desktop, scope }: Pick<Player, 'desktop' | 'scope'>) {
  const bridge = desktop?.ombrixDesktop
  return {
    helpContent: createContentStore(
      NO_HELP_CONTENT,
      bridge && { read: () => bridge.getHelpContent(), follow: (changed) => bridge.onHelpContent(changed) },
      scope,
    ),
    developerInfo: createContentStore(
      NO_DEVELOPER_INFO,
      bridge && {
        read: () => bridge.getDeveloperInfo(),
        follow: (changed) => bridge.onDeveloperInfo(changed),
      },
      scope,
    ),
    /** Opens a published link in the system's browser. Fails only when nobody could be asked. */
    async openLink(url: string): Promise<void> {
      if (bridge) await bridge.openMessageLink(url)
      else if (url.startsWith('https://')) window.open(url, '_blank', 'noopener,noreferrer')
    },
  }
}
