/*
 * Lists the imported lyrics in a section that folds, with a button to remove each one. The removal
 * is the page's own; the list only hands it the entry. While the page is busy, the surrounding
 * fieldset disables all the buttons at once.
 */
import { memo, useState } from 'react'
import type { LyricsDocument } from '#shared/lyrics/records'
import { Button } from '../../controls/button'
import { t } from '../../text/i18n'
import type { LyricsPage } from './use-lyrics-page'

/** What was imported. Its rows exist only while they are looked at. */
export function LyricsLibraryList({ page: { catalog, busy, remove } }: { page: LyricsPage }) {
  // Follows the toggle event of the details element, so closing it unmounts the rows while the
  // count in the summary stays.
  const [open, setOpen] = useState(false)
  const { entries } = catalog
  return (
    <details className="lyrics-library" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        {t('管理已导入歌词')} <span className="soft figure">{entries.length}</span>
      </summary>
      <p className="note">{t('移出歌词库不会删除已经关联到音乐的歌词。')}</p>
      {open && (
        <fieldset className="lyrics-rows" disabled={busy}>
          {entries.map((entry) => (
            <Entry key={entry.id} entry={entry} onRemove={remove} />
          ))}
        </fieldset>
      )}
    </details>
  )
}

interface EntryProps {
  entry: LyricsDocument
  onRemove: (entry: LyricsDocument) => void
}

/**
 * Skips rendering only while `entry` and `onRemove` stay the same objects, so a remover created
 * anew on each render would redraw the whole list.
 */
const Entry = memo(function Entry({ entry, onRemove }: EntryProps) {
  const { fileName, artist, lines } = entry
  return (
    <div className="lyrics-entry">
      <span className="cut">
        {fileName}
        <small>
          {t('{0} 句', [lines.length])}
          {artist && ` · ${artist}`}
        </small>
      </span>
      <Button look="quiet" dense aria-label={t('移除歌词 {0}', [fileName])} onClick={() => onRemove(entry)}>
        {t('移除')}
      </Button>
    </div>
  )
})
