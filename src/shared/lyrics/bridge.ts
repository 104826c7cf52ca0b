import { request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type { LyricsDirectoryListing, LyricsImportBegin, LyricsImportResult } from './import'
import type { OnlineLyricsQuery, SongTags } from './online'
import type { LyricsCatalog } from './records'

export const lyricsBridge = {
  ombrixLyricsImport: {
    begin: request<() => LyricsImportBegin>('lyrics-import:begin', { restart: 'work' }),
    list: request<(token: string, directory: string) => LyricsDirectoryListing>('lyrics-import:list', {
      restart: 'work',
    }),
    read: request<(token: string, paths: readonly string[]) => LyricsImportResult>('lyrics-import:read', {
      restart: 'work',
    }),
    cancel: request<(token: string) => true>('lyrics-import:cancel'),
  },
  ombrixOnlineLyrics: {
    begin: request<(batch: string) => true>('online-lyrics:begin'),
    tags: request<(batch: string, mediaId: string) => SongTags>('online-lyrics:tags'),
    /** Candidates as the service sent them: nothing in them is checked. */
    search: request<(batch: string, query: OnlineLyricsQuery) => readonly unknown[]>('online-lyrics:search'),
    close: request<(batch: string) => void>('online-lyrics:close'),
    /** Null where there is no service. */
    history: request<() => readonly string[] | null>('online-lyrics:history'),
    remember: request<(keys: readonly string[]) => boolean>('online-lyrics:remember'),
  },
  settings: { lyrics: stored<LyricsCatalog>() },
}
