import { useMemo, useState } from 'react'
import { Button } from '../../controls/button'
import { MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { LyricsImportPicker } from '../import/import-picker'
import type { OnlineLyricsRow } from '../online/batch'
import { OnlineLyricsAction } from '../online/online-action'
import { ClearLyricsConfirmation } from './clear-confirmation'
import { LyricsLibraryList } from './library-list'
import { LyricsHead, Messages } from './lyrics-head'
import { SongEditor } from './song-editor'
import { SongFilters } from './song-filters'
import { SongList } from './song-list'
import type { Song } from './songs'
import { useLyricsPage } from './use-lyrics-page'
import { useSongChoice } from './use-song-choice'
import './lyrics-settings.css'

const onlineRow = ({ projectId, card }: Song): OnlineLyricsRow => ({
  projectId,
  track: card,
  linked: card.lyrics !== undefined,
})

/** Where the operator brings lyrics in, ties them to songs and corrects their timing. */
export function ProLyricsSettings() {
  useUiPreferences()
  const page = useLyricsPage()
  const choice = useSongChoice(page.songs)
  const [clearing, setClearing] = useState(false)
  const { catalog, songs, busy } = page
  const rows = useMemo(() => choice.visible.map(onlineRow), [choice.visible])
  // Nobody waits for the search of all shows at once.
  const isNarrow = choice.filter.project !== '' || choice.filter.category !== ''
  const linked = songs.filter(({ card }) => card.lyrics).length

  return (
    <div className="lyrics-settings" {...marked(MARK.keyExempt)}>
      <LyricsHead page={page} linked={linked} />
      <div className="lyrics-actions">
        <LyricsImportPicker disabled={busy} onImported={page.importLyrics} />
        <OnlineLyricsAction rows={rows} scopeKey={choice.scopeKey} locked={busy || !isNarrow} />
        <Button disabled={busy || catalog.entries.length === 0} onClick={page.matchUnlinked}>
          {t('自动匹配未关联音乐')}
        </Button>
        <Button disabled={busy || linked === 0} onClick={() => setClearing(true)}>
          {t('清除所有关联')}
        </Button>
      </div>
      <Messages page={page} />
      <SongFilters choice={choice} />
      <div className="lyrics-work">
        <SongList choice={choice} />
        <SongEditor page={page} song={choice.selected} />
      </div>
      <LyricsLibraryList page={page} />
      <p className="note">
        {t(
          '带逐字时间标记的 LRC 会按实际时间逐字或逐片段变色；普通 LRC 按整句同步。歌词显示跟随主监控曲目，选中其他卡片不会切换正在演唱的歌词。',
        )}
      </p>
      {clearing && (
        <ClearLyricsConfirmation
          count={linked}
          disabled={busy}
          onCancel={() => setClearing(false)}
          onConfirm={() => page.clear() && setClearing(false)}
        />
      )}
    </div>
  )
}
