import { request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type { LyricsCatalog } from './records'

export const lyricsBridge = {
  ombrixLyricsImport: {
    begin: request<() => unknown>('lyrics-import:begin', { restart: 'work' }),
    list: request<(token: string, directory?: string) => unknown>('lyrics-import:list', {
      restart: 'work',
    }),
    read: request<(token: string, paths: string[]) => unknown>('lyrics-import:read', {
      restart: 'work',
    }),
    cancel: request<(token: string) => unknown>('lyrics-import:cancel'),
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
