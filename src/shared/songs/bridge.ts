import { event, request } from '#shared/bridge/kinds'
import type { AudioFailure, AudioImportResult } from '#shared/media/records'
import type { Track } from '#shared/show/records'

export const songsBridge = {
  ombrixSongTransfer: {
    status: request<() => unknown>('song-transfer:status'),
    receive: request<() => unknown>('song-transfer:receive', {
      whileClosing: 'refused',
      restart: 'work',
    }),
    share: request<(tracks: Track[]) => unknown>('song-transfer:share', {
      whileClosing: 'refused',
      restart: 'work',
    }),
    stop: request<(mode: 'share' | 'receive') => unknown>('song-transfer:stop'),
    remove: request<(id: string) => unknown>('song-transfer:remove', {
      whileClosing: 'refused',
      restart: 'work',
    }),
    complete: request<(id: string, requestId: string) => unknown>('song-transfer:complete', {
      whileClosing: 'refused',
      restart: 'work',
    }),
    importFile: request<
      (id: string, options: { importRequestId?: string }) => AudioImportResult | AudioFailure
    >('song-transfer:import', {
      send: (id, options) => [id, { importRequestId: options?.importRequestId }],
      whileClosing: 'refused',
      restart: 'work',
    }),
    onChange: event<(state: unknown) => void>('song-transfer:changed'),
  },
}
