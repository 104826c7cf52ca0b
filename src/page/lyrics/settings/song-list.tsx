import { memo, useEffect, useRef } from 'react'
import { cueLabel } from '#shared/show/cards'
import { Badge } from '../../controls/badge'
import { defaultName, t } from '../../text/i18n'
import type { Song } from './songs'
import type { SongChoice } from './use-song-choice'
import '../../controls/place.css'

export function SongList({ choice }: { choice: SongChoice }) {
  const { visible, selected, select, searched } = choice
  const rows = useRef<HTMLDivElement>(null)
  const wasSearched = useRef(false)
  // A song that was found and chosen is in sight when all are listed again.
  useEffect(() => {
    if (wasSearched.current && searched === '') showChosen(rows.current!)
    wasSearched.current = searched !== ''
  }, [searched])
  return (
    <div className="lyrics-songs">
      <p className="note">{t('当前列表 {0} 首', [visible.length])}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't scroll its own rows */}
      <div ref={rows} role="group" aria-label={t('歌词关联列表')} className="lyrics-rows">
        {visible.map((song) => (
          <SongRow key={song.key} song={song} chosen={song === selected} onSelect={select} />
        ))}
        {visible.length === 0 && (
          <p className="soft">{t('没有符合筛选条件的音乐，可切换分类或关联状态。')}</p>
        )}
      </div>
    </div>
  )
}

/** The panel around the list stays where it is. */
function showChosen(list: HTMLElement): void {
  const chosen = list.querySelector('[aria-current]')?.getBoundingClientRect()
  const view = list.getBoundingClientRect()
  if (!chosen || (chosen.top >= view.top && chosen.bottom <= view.bottom)) return
  list.scrollTop += (chosen.top + chosen.bottom - view.top - view.bottom) / 2
}

interface SongRowProps {
  song: Song
  chosen: boolean
  onSelect: (key: string) => void
}

const SongRow = memo(function SongRow({ song, chosen, onSelect }: SongRowProps) {
  const { key, projectName, card, category } = song
  const state = card.lyrics ? (card.lyrics.match === 'manual' ? '手动关联' : '已关联') : '待匹配'
  return (
    <button
      type="button"
      className="place tall"
      aria-pressed={chosen}
      aria-current={chosen || undefined}
      onClick={() => onSelect(key)}
    >
      <span className="cut">
        {cueLabel(card)}
        <small>
          {defaultName(projectName)} · {defaultName(category || '未分类')}
        </small>
      </span>
      {card.lyrics ? <Badge>{t(state)}</Badge> : <small className="unlinked">{t(state)}</small>}
    </button>
  )
})
