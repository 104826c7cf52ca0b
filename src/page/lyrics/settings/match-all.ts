import type { LyricBindingChange } from '#shared/lyrics/bindings'
import { matchLyrics } from '#shared/lyrics/matching'
import type { LyricsDocument } from '#shared/lyrics/records'
import { t } from '../../text/i18n'
import type { Song } from './songs'

export interface MatchCounts {
  /** Songs that get lyrics now. */
  readonly count: number
  /** Songs for which the operator has to choose. */
  readonly ambiguous: number
  /** Songs with lyrics afterwards, and those without. */
  readonly total: number
  readonly remaining: number
}

/** Gives each song without lyrics the one document of the library that fits its name. */
export function matchAll(
  songs: readonly Song[],
  entries: readonly LyricsDocument[],
): { changes: LyricBindingChange[]; counts: MatchCounts } {
  const changes: LyricBindingChange[] = []
  let ambiguous = 0
  let bound = 0
  for (const { projectId, card } of songs) {
    const { status, lyric } = matchLyrics(card, entries)
    if (status === 'bound') bound += 1
    if (status === 'ambiguous') ambiguous += 1
    if (status !== 'matched') continue
    const lyrics: LyricsDocument = lyric.match === 'auto' ? lyric : { ...lyric, match: 'auto' }
    changes.push({ projectId, trackId: card.id, lyrics })
  }
  const count = changes.length
  const total = bound + count
  return { changes, counts: { count, ambiguous, total, remaining: songs.length - total } }
}

/** What the operator reads about it. */
export function matchMessage({ count, ambiguous, total, remaining }: MatchCounts): string {
  const unchanged =
    remaining === 0 ? '无需新增匹配，现有关联保持不变。' : '本次没有找到新的匹配，现有关联保持不变。'
  return [
    count > 0 ? t('本次新增关联 {0} 首。', [count]) : t(unchanged),
    t('全部演出累计已关联 {0} 首，未关联 {1} 首。', [total, remaining]),
    ambiguous > 0 ? t('其中 {0} 首有多个候选，请手动确认。', [ambiguous]) : '',
  ].join('')
}
