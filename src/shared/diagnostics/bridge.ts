/*
 * Ties the two playback diagnostics calls, recording and exporting, to the channel names that
 * requests use.
 */
import { request } from '#shared/bridge/kinds'

export const diagnosticsBridge = {
  ombrixDesktop: {
    recordPlaybackDiagnostics: request<(payload: unknown) => unknown>('diagnostics:playback-record'),
    exportPlaybackDiagnostics: request<(payload: { events: unknown[] }) => { canceled: boolean }>(
      'diagnostics:playback-export',
    ),
  },
}
