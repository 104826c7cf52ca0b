import { useCallback, useMemo, useState } from 'react'
import { mergeLyricsCatalog } from '#shared/lyrics/catalog'
import type { LyricsImportFailure, LyricsImportResult } from '#shared/lyrics/import'
import { type LyricsDocument, MAX_OFFSET_MS } from '#shared/lyrics/records'
import { failureText } from '#shared/text/failure-text'
import { clamp } from '#shared/values'
import { nameFailures } from '../../media/import/name-failures'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useLyricsLibrary } from '../use-lyrics'
import { matchAll, matchMessage } from './match-all'
import { type Song, songsOf } from './songs'

/** Named in a message; the others are only counted. */
const NAMED_FAILURES = 3

/** What ended an import, or found nothing, is no file that failed: it stands alone. */
function importProblem(failures: readonly LyricsImportFailure[], failed: number): string {
  const named = failures.slice(0, NAMED_FAILURES).map(({ name, message }) => ({ fileName: name, message }))
  const reasons = nameFailures(named)
  return failed > 0 ? t('{0} 份歌词未导入：{1}', [failed, reasons]) : reasons
}

/** What the operator does on the lyrics page, and what the page says about it. */
export function useLyricsPage() {
  const { lyrics, store } = usePlayer()
  const { catalog, loaded, saving, error } = useLyricsLibrary()
  const projects = usePlayerState((state) => state.projects)
  const songs = useMemo(() => songsOf(projects), [projects])
  const locked = useGuards((guards) => guards.edits())
  const [importing, setImporting] = useState(false)
  const [notice, setNotice] = useState('')
  const [problem, setProblem] = useState('')

  /** What was found, or null when the shows must not be edited now. */
  function match(entries: readonly LyricsDocument[]): string | null {
    // As they are now, since an import takes its time.
    const { changes, counts } = matchAll(songsOf(store.get().projects), entries)
    return changes.length > 0 && !lyrics.onBindings(changes) ? null : matchMessage(counts)
  }

  async function takeIn({ entries, failures, failed }: LyricsImportResult): Promise<void> {
    if (entries.length > 0) {
      const merged = mergeLyricsCatalog(lyrics.library.state.get().catalog, entries)
      if (await lyrics.library.change(merged)) {
        const matched = match(merged.entries) ?? t('当前暂不能修改歌词关联，请解锁或退出跟随后重试。')
        setNotice(t('已读取 {0} 份歌词。', [entries.length]) + matched)
      }
    }
    if (failures.length > 0) setProblem(importProblem(failures, failed))
  }

  const link = (song: Song, document: LyricsDocument | undefined) =>
    lyrics.onBindings([{ projectId: song.projectId, trackId: song.card.id, lyrics: document }])

  // One function for thousands of rows, which are not drawn again for another one.
  const remove = useCallback(
    ({ id }: LyricsDocument) => {
      const { catalog } = lyrics.library.state.get()
      const entries = catalog.entries.filter((entry) => entry.id !== id)
      void lyrics.library.change({ ...catalog, entries })
    },
    [lyrics],
  )

  return {
    catalog,
    songs,
    locked,
    /** Nothing may be written now. */
    busy: !loaded || saving || importing || locked,
    notice,
    /** In the operator's language, since it names files. What an earlier import left out hides no failure of now. */
    problem: t(error) || problem,

    setEnabled: (enabled: boolean) => void lyrics.library.change({ ...catalog, enabled }),

    async importLyrics(result: LyricsImportResult): Promise<void> {
      setNotice('')
      setProblem('')
      setImporting(true)
      try {
        await takeIn(result)
      } catch (failure) {
        setProblem(t(failureText(failure) || '歌词导入失败'))
      } finally {
        setImporting(false)
      }
    },

    matchUnlinked(): void {
      const message = match(catalog.entries)
      if (message !== null) setNotice(message)
    },

    /** With the words of the library, or without any. */
    choose(song: Song, document: LyricsDocument | undefined): void {
      if (!link(song, document && { ...document, match: 'manual' })) return
      setNotice(document ? t('歌词已关联到这首音乐') : t('已解除歌词关联，歌词库中的文件仍保留'))
    },

    shift(song: Song, ms: number): void {
      const { lyrics: own } = song.card
      const offsetMs = clamp(Math.round(ms), -MAX_OFFSET_MS, MAX_OFFSET_MS)
      if (own && Number.isFinite(offsetMs) && own.offsetMs !== offsetMs) link(song, { ...own, offsetMs })
    },

    /** False when the shows must not be edited now. */
    clear(): boolean {
      const linked = songs.filter(({ card }) => card.lyrics)
      const changes = linked.map(({ projectId, card }) => ({ projectId, trackId: card.id }))
      if (!lyrics.onBindings(changes)) return false
      setNotice(t('已清除 {0} 首音乐的歌词关联，音乐与歌词库文件均已保留。', [linked.length]))
      return true
    },

    remove,
  }
}

export type LyricsPage = ReturnType<typeof useLyricsPage>
