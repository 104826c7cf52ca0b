import { request, value } from '#shared/bridge/kinds'
import type { MonitorDisplayDocument } from './monitor-display'

export const stageBridge = {
  ombrixDesktop: {
    initialMonitorPreferences: value<MonitorDisplayDocument | undefined>(),
    saveMonitorPreferences: request<(patch: unknown, missingOnly?: boolean) => unknown>(
      'monitor-display:save',
      { send: (patch, missingOnly) => [patch, missingOnly === true] },
    ),
  },
}
