import { assetRequest, event, local, onWindows, request } from '#shared/bridge/kinds'
import type { ImportedMedia } from '#shared/media/records'

export const recordingBridge = {
  ombrixRecording: {
    /** Null when sound may start at once, else the promise of the moment when it may. */
    beforePlayback: onWindows(local<() => Promise<unknown> | null>()),
    devices: request<() => unknown>('recording:devices'),
    start: request<(uid: string) => unknown>('recording:start', { whileClosing: 'refused' }),
    stop: request<(id: string) => unknown>('recording:stop'),
    discard: request<(id: string) => unknown>('recording:discard'),
    exportTake: assetRequest<(id: string, edit: unknown, options?: unknown) => ImportedMedia>(
      'recording:export',
      { whileClosing: 'refused' },
    ),
    onStatus: event<(status: unknown) => void>('recording:status'),
  },
  relays: {
    recordingGuard: event<(capturing: boolean) => void>('recording:playback-guard'),
    beforePlayback: request<() => unknown>('recording:before-playback'),
  },
}
