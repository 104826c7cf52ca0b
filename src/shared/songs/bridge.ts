import { event, request } from '#shared/bridge/kinds'
import type { AudioFailure, AudioImportResult } from '#shared/media/records'
import type { SharedCard, SongMode, SongTransferState } from './records'

/** By this the panel knows that only the network is missing. */
export const NO_NETWORK = '请先连接 Wi-Fi、网线或个人热点，再打开传歌'

/** Held back while the window closes or the project is about to move. */
const WORK = { whileClosing: 'refused', restart: 'work' } as const

export const songsBridge = {
  ombrixSongTransfer: {
    status: request<() => SongTransferState>('song-transfer:status'),
    receive: request<() => SongTransferState>('song-transfer:receive', WORK),
    share: request<(cards: readonly SharedCard[]) => SongTransferState>('song-transfer:share', WORK),
    stop: request<(mode: SongMode) => SongTransferState>('song-transfer:stop'),
    remove: request<(id: string) => void>('song-transfer:remove', WORK),
    /** Takes a song out of the inbox for the import that has made a card of it. */
    complete: request<(id: string, importRequestId: string) => void>('song-transfer:complete', WORK),
    importFile: request<
      (id: string, options: { importRequestId?: string }) => AudioImportResult | AudioFailure
    >('song-transfer:import', {
      ...WORK,
      send: (id, options) => [id, { importRequestId: options?.importRequestId }],
    }),
    onChange: event<(state: SongTransferState) => void>('song-transfer:changed'),
  },
}
