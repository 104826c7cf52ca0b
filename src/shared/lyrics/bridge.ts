import { request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type { LyricsDirectoryListing, LyricsImportBegin, LyricsImportResult } from './import'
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
    begin: request<(batch: unknown) => unknown>('online-lyrics:begin'),
    tags: request<(batch: unknown, mediaId: string) => unknown>('online-lyrics:tags'),
    search: request<(batch: unknown, query: unknown) => unknown>('online-lyrics:search'),
    close: request<(batch: unknown) => unknown>('online-lyrics:close'),
    history: request<() => unknown>('online-lyrics:history'),
    remember: request<(keys: string[]) => unknown>('online-lyrics:remember'),
  },
  settings: { lyrics: stored<LyricsCatalog>() },
}
