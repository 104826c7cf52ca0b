import { type CSSProperties, memo, type ReactNode, type RefObject, useMemo } from 'react'
import type { Track } from '#shared/show/records'
import { ATTRIBUTE } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './slot-grid.css'
import { StandbyPlaybackCard } from '../cards/standby-tile'
import { AddTile, type AddTileProps } from './add-tile'
import type { LibraryDisplayEntry } from './entries'
import { type EmptyRowSpacer, type GridRange, windowEmptyGridRows } from './grid-geometry'

/** Rows that are gathered into one element while they are out of view. */
const BLOCK_ROWS = 16

interface SlotGridProps extends AddTileProps {
  grid: RefObject<HTMLDivElement | null>
  entries: readonly LibraryDisplayEntry[]
  columns: number
  gridRows: number
  range: GridRange
  addTrackSlot: number
  /** Cards that stay drawn wherever they are: the browser breaks off a drag whose card is replaced. */
  pinned: readonly (string | null | undefined)[]
  emptyDropSlot: number | null
  drawCard: (track: Track, inView: boolean) => ReactNode
}

/** The board: every cell keeps its place, and only the cells near the viewport hold a card that is drawn. */
export function SlotGrid(props: SlotGridProps) {
  const { grid, entries, columns, gridRows, range, addTrackSlot, pinned, emptyDropSlot, drawCard } = props
  const drawn = useMemo(
    () => windowEmptyGridRows(entries, columns, range.start, range.end, addTrackSlot),
    [entries, columns, range.start, range.end, addTrackSlot],
  )
  const pinnedRows = new Set(
    pinned.flatMap((id) => {
      const at = id ? entries.findIndex((entry) => entry.kind === 'track' && entry.track.id === id) : -1
      return at < 0 ? [] : Math.floor(at / columns)
    }),
  )

  const near = (index: number) => index >= range.start && index < range.end
  const rowOf = (index: number) => Math.floor(index / columns)
  const blockOf = (index: number) => Math.floor(rowOf(index) / BLOCK_ROWS)

  const cell = (index: number) => {
    const entry = entries[index]!
    if (entry.kind === 'standby') return <StandbyPlaybackCard key={entry.status.id} status={entry.status} />
    if (entry.kind === 'track') {
      if (!near(index) && !pinned.includes(entry.track.id)) return placeholder(entry.track)
      return drawCard(entry.track, index >= range.visibleStart && index < range.visibleEnd)
    }
    const { baseIndex } = entry
    const target = baseIndex === emptyDropSlot
    if (baseIndex === addTrackSlot) return <AddTile key="add" {...props} slot={baseIndex} target={target} />
    return <EmptyCell key={`slot-${baseIndex}`} slot={baseIndex} target={target} />
  }

  const children: ReactNode[] = []
  const blocks = new Map<string, number>()
  for (let at = 0; at < drawn.length; at += 1) {
    const first = drawn[at]!
    if (typeof first !== 'number') {
      children.push(<EmptyRows key={`empty-${first.index}`} {...first} />)
      continue
    }
    if (near(first) || pinnedRows.has(rowOf(first))) {
      children.push(cell(first))
      continue
    }
    let end = first + 1
    while (drawn[at + 1] === end && !near(end) && !pinnedRows.has(rowOf(end))) {
      if (blockOf(end) !== blockOf(first)) break
      end += 1
      at += 1
    }
    // A block may lie on both sides of what is drawn; each part keeps its element while the range moves.
    const side = `${first < range.start ? 'above' : 'below'}-${blockOf(first)}`
    const part = blocks.get(side) ?? 0
    blocks.set(side, part + 1)
    children.push(<Rows key={`${side}-${part}`} entries={entries} from={first} to={end} columns={columns} />)
  }

  return (
    <div
      ref={grid}
      className="slot-grid card-sizes"
      style={
        {
          '--columns': columns,
          '--gap': columns > 5 || gridRows > 5 ? '4px' : '6px',
        } as CSSProperties
      }
    >
      {children}
    </div>
  )
}

/** A stretch without cards; which of its cells is meant follows from the pointer. */
function EmptyRows({ index, rows, slots }: EmptyRowSpacer) {
  return (
    <i
      data-empty-grid-start={index}
      data-empty-grid-span={slots}
      style={{ gridColumn: '1 / -1', gridRow: `span ${rows}` }}
      aria-hidden="true"
    />
  )
}

interface RowsProps {
  entries: readonly LibraryDisplayEntry[]
  from: number
  to: number
  columns: number
}

/**
 * Rows out of view in one element: as direct cells of the board they would cost a layout of all cells each time
 * the drawn range moves. Nothing of the cards shows in them, so a change of a card draws none of them again.
 */
const Rows = memo(function Rows({ entries, from, to, columns }: RowsProps) {
  return (
    <div className="slot-rows" style={{ gridRow: `span ${Math.ceil((to - from) / columns)}` }}>
      {entries.slice(from, to).map((entry) => {
        if (entry.kind === 'standby') return <i key={entry.status.id} />
        if (entry.kind === 'empty') {
          return <i key={`slot-${entry.baseIndex}`} {...{ [ATTRIBUTE.emptySlot]: entry.baseIndex }} />
        }
        return placeholder(entry.track)
      })}
    </div>
  )
}, haveSameCells)

/** Keeps a card's cell. */
function placeholder({ id, kind = 'audio' }: Track): ReactNode {
  const marks = { [ATTRIBUTE.trackId]: id, [ATTRIBUTE.trackKind]: kind }
  return <i key={id} className="card-placeholder" {...marks} aria-hidden="true" />
}

function haveSameCells(before: RowsProps, after: RowsProps): boolean {
  const { entries, from, to, columns } = after
  if (from !== before.from || to !== before.to || columns !== before.columns) return false
  if (entries === before.entries) return true
  for (let at = from; at < to; at += 1) if (!isSameCell(before.entries[at]!, entries[at]!)) return false
  return true
}

function isSameCell(before: LibraryDisplayEntry, after: LibraryDisplayEntry): boolean {
  if (before.kind === 'track') return after.kind === 'track' && before.track.id === after.track.id
  if (before.kind === 'standby') return after.kind === 'standby' && before.status.id === after.status.id
  return after.kind === 'empty' && before.baseIndex === after.baseIndex
}

const EmptyCell = memo(function EmptyCell({ slot, target }: { slot: number; target: boolean }) {
  useUiPreferences()
  return (
    <div
      role="img"
      className={target ? 'empty-slot drop-target' : 'empty-slot'}
      {...{ [ATTRIBUTE.emptySlot]: slot }}
      aria-label={t('空白位置 {0}', [slot + 1])}
    />
  )
})
