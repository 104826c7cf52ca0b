import type { ReactNode, RefObject } from 'react'
import type { Track } from '#shared/show/records'
import { t } from '../../text/i18n'
import { StandbyPlaybackCard } from '../cards/standby-tile'
import { AddRow, type AddTileProps } from './add-tile'
import { displayTrackIndex, type LibraryDisplayEntry } from './entries'
import { listRowBox, type Range } from './list-geometry'

/** Names the columns of the list; the rows say the same in words of their own. */
export function TrackListHeader() {
  return (
    <div className="track-list-header" aria-hidden="true">
      <span>#</span>
      <span>{t('曲名')}</span>
      <span className="row-category">{t('分类')}</span>
      <span>{t('时长')}</span>
      <span className="row-status">
        <span>{t('状态')}</span>
      </span>
      <span className="row-quick cut">{t('快捷信息')}</span>
      <span />
    </div>
  )
}

interface TrackListProps extends AddTileProps {
  body: RefObject<HTMLDivElement | null>
  entries: readonly LibraryDisplayEntry[]
  /** What of them is drawn. */
  range: Range
  pitch: number
  /** This one stays drawn wherever it is: the browser breaks off a drag whose row is replaced. */
  pinned: string | null
  addRowIsTarget: boolean
  drawRow: (track: Track, index: number, box: { top: number; height: number }) => ReactNode
}

/** The cards below each other. Each row's place follows from its number alone. */
export function TrackList(props: TrackListProps) {
  const { body, entries, range, pitch, pinned, addRowIsTarget, drawRow, ...add } = props
  const drawn = Array.from({ length: range.end - range.start }, (_, at) => range.start + at)
  const kept = pinned === null ? -1 : displayTrackIndex(entries, pinned)
  if (kept >= 0 && kept < range.start) drawn.unshift(kept)
  if (kept >= range.end) drawn.push(kept)
  return (
    <>
      <div ref={body} className="track-list-body" style={{ height: entries.length * pitch }}>
        {drawn.map((index) => {
          const entry = entries[index]
          const box = listRowBox(index, pitch)
          if (entry?.kind === 'track') return drawRow(entry.track, entry.baseIndex, box)
          if (entry?.kind !== 'standby') return null
          return <StandbyPlaybackCard key={entry.status.id} status={entry.status} row={box} />
        })}
      </div>
      <AddRow {...add} target={addRowIsTarget} />
    </>
  )
}
