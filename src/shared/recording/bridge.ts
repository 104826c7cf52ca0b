import { event, local, onWindows, request } from '#shared/bridge/kinds'
import type { AudioFailure, AudioImportResult } from '#shared/media/records'
import type { RecordingDevices, RecordingEdit, RecordingTakeStatus } from './records'

export const recordingBridge = {
  ombrixRecording: {
    /** Null when sound may start at once, else the promise of the moment when it may. */
    beforePlayback: onWindows(local<() => Promise<unknown> | null>()),
    devices: request<() => RecordingDevices>('recording:devices'),
    start: request<(uid: string) => RecordingTakeStatus | null>('recording:start', {
      whileClosing: 'refused',
    }),
    stop: request<(id: string) => RecordingTakeStatus | null>('recording:stop'),
    /** Answers the draft that takes its place. */
    discard: request<(id: string) => RecordingTakeStatus | null>('recording:discard'),
    exportTake: request<
      (
        id: string,
        edit: RecordingEdit,
        options: { importRequestId?: string },
      ) => AudioImportResult | AudioFailure
    >('recording:export', {
      send: (id, edit, options) => [id, edit, { importRequestId: options?.importRequestId }],
      whileClosing: 'refused',
    }),
    onStatus: event<(status: RecordingTakeStatus | null) => void>('recording:status'),
  },
  relays: {
    recordingGuard: event<(capturing: boolean) => void>('recording:playback-guard'),
    beforePlayback: request<() => unknown>('recording:before-playback'),
  },
}
