/*
 * Describes the bridge for monitor preferences: an initial snapshot, and a save request that sends
 * `missingOnly` as false unless it is exactly true.
 */
import { request, value } from '#shared/bridge/kinds'
import type { MonitorDisplayDocument, MonitorDisplaySaved, MonitorDisplaySnapshot } from './monitor-display'

export const stageBridge = {
  ombrixDesktop: {
    initialMonitorPreferences: value<MonitorDisplaySnapshot | undefined>(),
    saveMonitorPreferences: request<
      (patch: MonitorDisplayDocument, missingOnly?: boolean) => MonitorDisplaySaved
    >('monitor-display:save', { send: (patch, missingOnly) => [patch, missingOnly === true] }),
  },
}
