/*
 * Checks how cards become board cells and how standby tiles join them for drawing. `gridCells`
 * lays out cards and gaps by logical slot, and `libraryDisplayEntries` turns such cells into
 * entries with standby tiles in between. From the first inserted tile on, display index and
 * logical index differ, and the cases hold the two apart.
 */
import { describe, expect, it } from 'vitest'
import { song } from '#shared/testing/cards'
import type { StandbyPlaybackStatus } from '../../player/order/standby-status'
import { gridCells } from './cells'
import { displayTrackIds, libraryDisplayEntries, visibleStandbyStatuses } from './entries'

const ids = (cells: readonly ({ id: string } | null)[]) => cells.map((cell) => cell?.id ?? '').join()

describe('the board', () => {
  const board = { categoryId: 'a', fixed: true, columns: 4, gridRows: 3 }

  it('keeps the gaps and ends in a free row that opens with the add tile', () => {
    const visible = [song('x', { slot: 0 }), song('y', { slot: 5 }), song('z', { slot: 1 })]
    const { cells, addTrackSlot } = gridCells({ ...board, visible })
    expect(ids(cells)).toBe('x,z,,,,y,,,,,,')
    // The highest slot is 5, in row 1 of four columns, so the free row begins at (1 + 1) * 4 = 8.
    expect(addTrackSlot).toBe(8)
    // Without cards the highest slot counts as -1, which puts the free row at 0.
    expect(gridCells({ ...board, visible: [] })).toMatchObject({ addTrackSlot: 0 })
  })

  it('places the view of all music by cells of its own, and sorted cards one after the other', () => {
    const visible = [song('x', { slot: 0, allSlot: 2 }), song('y', { slot: 1, allSlot: 0 })]
    expect(ids(gridCells({ ...board, visible, categoryId: null }).cells)).toMatch(/^y,,x,/)
    // With `fixed` off the stored slots are ignored and array order decides.
    const sorted = gridCells({ ...board, visible, fixed: false, columns: 3 })
    expect(ids(sorted.cells)).toBe('x,y,,,,,,,')
    expect(sorted.addTrackSlot).toBe(3)
  })
})

describe('standby tiles', () => {
  const status = (trackId: string, sourceTrackId: string): StandbyPlaybackStatus => ({
    id: `standby:${trackId}`,
    trackId,
    title: trackId,
    sourceTrackId,
    sourceCategoryId: 'a',
    sourceProjectId: 'show',
    playing: true,
  })
  const visible = [song('x'), song('y')]
  const cells = [visible[0]!, visible[1]!, null]

  it('stand after the card that they came from, or after the last one, and shift no slot', () => {
    const shapes = (placement: 'after-source' | 'category-end') =>
      libraryDisplayEntries(cells, [status('s', 'x')], placement).map((entry) =>
        entry.kind === 'standby' ? 'standby' : entry.baseIndex,
      )
    expect(shapes('after-source')).toEqual([0, 'standby', 1, 2])
    // The last card, not the last cell, marks the end, so the trailing gap follows the tile.
    expect(shapes('category-end')).toEqual([0, 1, 'standby', 2])
    const entries = libraryDisplayEntries(cells, [status('s', 'x')], 'after-source')
    expect(displayTrackIds(entries, 0, 4)).toEqual(['x', 'y'])
  })

  it('show only beside their card, once for each song, and never in a search', () => {
    const statuses = [status('s', 'x'), status('s', 'y'), status('t', 'gone')]
    const shown = (view: object) =>
      visibleStandbyStatuses(statuses, {
        visible,
        projectId: 'show',
        categoryId: null,
        search: ' ',
        ...view,
      }).map(({ trackId }) => trackId)
    // A blank search counts as none; the second `s` is a duplicate, and the source of `t` is not
    // among the visible cards.
    expect(shown({})).toEqual(['s'])
    expect(shown({ categoryId: 'b' })).toEqual([])
    expect(shown({ search: 'x' })).toEqual([])
    expect(shown({ projectId: 'other' })).toEqual([])
  })
})
