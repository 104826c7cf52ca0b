/*
 * Exports the record of the lyrics feature, whose settings view is fetched by a dynamic import on
 * its first render.
 */
import { lazy } from 'react'
import type { Feature } from '../features'
import { useLyricsSwitch } from './use-lyrics'

export const lyricsFeature: Feature = {
  id: 'lyrics',
  label: '歌词',
  title: '歌词管理',
  detail: '在线匹配 · LRC 导入 · 同步歌词',
  useOn: () => useLyricsSwitch().enabled,
  panel: lazy(async () => ({ default: (await import('./settings/lyrics-settings')).ProLyricsSettings })),
}
