import { event, request } from '#shared/bridge/kinds'
import type { Announcement, DeveloperInfo, HelpContent } from './records'

/** Help and news from the maker. */
export const onlineBridge = {
  ombrixDesktop: {
    getHelpContent: request<() => HelpContent | null>('help:get'),
    onHelpContent: event<(content: HelpContent) => void>('help:changed'),
    getDeveloperInfo: request<() => DeveloperInfo | null>('developer-info:get'),
    onDeveloperInfo: event<(information: DeveloperInfo) => void>('developer-info:changed'),
    checkStartupMessage: request<() => Announcement | null>('startup-message:check'),
    reportUsageActivity: request<() => boolean>('usage:report'),
    snoozeStartupMessagesThisWeek: request<(id: string) => boolean>('startup-message:snooze'),
    markStartupMessageSeen: request<(id: string) => boolean>('startup-message:seen'),
    openMessageLink: request<(url: string) => boolean>('startup-message:open-link'),
  },
}
