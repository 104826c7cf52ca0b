import { request, value } from '#shared/bridge/kinds'

/** The display fields of one board, each a number and each optional. */
export type MonitorDisplayFields = Partial<Record<'scale' | 'lyrics' | 'cue' | 'lyricTrimMs', number>>

export interface MonitorDisplayDocument {
  version: 1
  /** By slot, "1" to "32". */
  monitors: Record<string, MonitorDisplayFields>
}

export const stageBridge = {
  ombrixDesktop: {
    initialMonitorPreferences: value<MonitorDisplayDocument | undefined>(),
    saveMonitorPreferences: request<(patch: unknown, missingOnly?: boolean) => unknown>(
      'monitor-display:save',
      { send: (patch, missingOnly) => [patch, missingOnly === true] },
    ),
  },
}
