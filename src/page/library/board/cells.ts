import { allGridTracks } from '#shared/show/cells/all-music-cells'
import { normalizeTrackSlots } from '#shared/show/cells/category-cells'
import { GRID_CELLS } from '#shared/show/cells/cells'
import type { ShowView, Track } from '#shared/show/records'

export interface GridCells {
  /** One card or gap for each logical slot. */
  readonly cells: readonly (Track | null)[]
  /** Where the tile stands that adds music. */
  readonly addTrackSlot: number
}

interface Board {
  readonly visible: readonly Track[]
  readonly categoryId: ShowView
  /** Cards keep the cells that they were given, gaps included; else they follow each other. */
  readonly fixed: boolean
  readonly columns: number
  readonly gridRows: number
}

/** A full board of rows at least, and always one free row after the last card. */
export function gridCells({ visible, categoryId, fixed, columns, gridRows }: Board): GridCells {
  const bounded = fixed && visible.length <= GRID_CELLS
  const field = categoryId === null ? 'allSlot' : 'slot'
  const place = categoryId === null ? allGridTracks : normalizeTrackSlots
  const cards = bounded ? place(visible).map((card, at) => ({ card, at: card[field] ?? at })) : []
  const highest = bounded ? cards.reduce((most, { at }) => Math.max(most, at), -1) : visible.length - 1
  const addTrackSlot = (Math.floor(highest / columns) + 1) * columns
  const count = Math.max(columns * gridRows, addTrackSlot + columns)
  if (!bounded) {
    return { cells: Array.from({ length: count }, (_, at) => visible[at] ?? null), addTrackSlot }
  }
  const cells: (Track | null)[] = new Array(count).fill(null)
  for (const { card, at } of cards) cells[at] = card
  return { cells, addTrackSlot }
}
