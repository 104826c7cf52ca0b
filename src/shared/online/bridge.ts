import { event, request } from '#shared/bridge/kinds'

/** Help and news from the maker. */
export const onlineBridge = {
  ombrixDesktop: {
    getHelpContent: request<() => unknown>('help:get'),
    onHelpContent: event<(content: unknown) => void>('help:changed'),
    getDeveloperInfo: request<() => unknown>('developer-info:get'),
    onDeveloperInfo: event<(information: unknown) => void>('developer-info:changed'),
    checkStartupMessage: request<() => unknown>('startup-message:check'),
    reportUsageActivity: request<() => boolean>('usage:report'),
    snoozeStartupMessagesThisWeek: request<(id: string) => boolean>('startup-message:snooze'),
    markStartupMessageSeen: request<(id: string) => boolean>('startup-message:seen'),
    openMessageLink: request<(url: string) => boolean>('startup-message:open-link'),
  },
}
