/*
 * Pins down where cards land when they are added, moved, imported or copied. Small shows go
 * through the placement functions, and the resulting grid is compared as one string such as "a3 b4
 * new5 c6", so a pushed card or a lost gap shows at once. Several refusals are also checked with
 * toBe, which demands the very same show object back, not an equal one.
 */
import { describe, expect, it } from 'vitest'
import { frozen, show, song } from '../../testing/cards'
import type { Project } from '../records'
import { moveTrackGroup } from './group-move'
import { insertCueNote } from './insert'
import { insertImportedTracks, type PlacementTarget, placeTrackCopies, tailSlot } from './placement'

/** Cards a, b, c … of category "x" on these cells. */
const onCells = (cells: number[], patch: Partial<Project> = {}, field: 'slot' | 'allSlot' = 'slot') =>
  frozen(
    show(
      cells.map((cell, index) => song(String.fromCharCode(97 + index), { categoryId: 'x', [field]: cell })),
      patch,
    ),
  )

/**
 * Prints the cards in cell order, each identifier followed by its cell, or by nothing where it has
 * none. The view counts only for category cells. The filter also makes the new array that sort may
 * reorder in place.
 */
const grid = (project: Project, field: 'slot' | 'allSlot' = 'slot', view = 'x') =>
  project.tracks
    .filter((track) => field === 'allSlot' || track.categoryId === view)
    .sort((a, b) => (a[field] ?? 0) - (b[field] ?? 0))
    .map((track) => `${track.id}${track[field] ?? ''}`)
    .join(' ')

const into = (fields: Partial<PlacementTarget>): PlacementTarget => ({
  projectId: 'show',
  categoryId: 'x',
  scope: 'category',
  ...fields,
})

describe('a new card', () => {
  const card = song('new', { categoryId: 'x' })

  // Cards are pushed only as far as the next gap: a new card on cell 3 moves a to 4 and b to 5,
  // which was free, so c keeps 6.
  it.each([
    ['after a card before a gap', 'b', undefined, 'a3 b4 new5 c6'],
    ['on an occupied cell', null, { scope: 'category', slot: 3 } as const, 'new3 a4 b5 c6'],
    ['at the end', null, undefined, 'a3 b4 c6 new7'],
    ['nowhere, for an invalid cell', null, { scope: 'category', slot: -1 } as const, 'a3 b4 c6'],
  ])('goes %s', (_, anchor, placement, result) => {
    expect(grid(insertCueNote(onCells([3, 4, 6]), card, anchor, placement))).toBe(result)
  })

  it('takes part in the all-music grid of a show that has one', () => {
    const project = onCells([0, 5, 9], {}, 'allSlot')
    expect(grid(insertCueNote(project, card, 'a'), 'allSlot')).toBe('a0 new1 b5 c9')
    expect(grid(insertCueNote(project, card, null), 'allSlot')).toBe('a0 b5 c9 new10')
    expect(grid(insertCueNote(project, card, null, { scope: 'all', slot: 5 }), 'allSlot')).toBe(
      'a0 new5 b6 c9',
    )
    // Behind b the card wants cell 20000, which would push c to 20001, past the last cell, so the
    // insertion is refused as a whole.
    const full = onCells([0, 19999, 20000], {}, 'allSlot')
    expect(insertCueNote(full, card, 'b')).toBe(full)
  })

  it('follows its anchor in the list of a show without such a grid', () => {
    expect(insertCueNote(onCells([0, 1]), card, 'a').tracks.map(({ id }) => id)).toEqual(['a', 'new', 'b'])
  })
})

describe('a group of cards', () => {
  // In the first case the group keeps its grid order, b before d, although the identifiers come as
  // d, b. The four cards share out the old cells 0, 1, 5 and 9 again.
  it.each([
    [
      'before a card, over the same cells',
      ['d', 'b'],
      { anchorId: 'a', placement: 'before' } as const,
      'b0 d1 a5 c9',
    ],
    ['to a cell, the others giving way', ['a', 'b'], { slot: 4 }, 'a4 b5 c6 d9'],
    ['nowhere, with a card of another view', ['a', 'q'], { slot: 4 }, 'a0 b1 c5 d9'],
    ['nowhere, past the last cell', ['a', 'b'], { slot: 20000 }, 'a0 b1 c5 d9'],
    ['nowhere, next to itself', ['a', 'b'], { anchorId: 'a', placement: 'after' } as const, 'a0 b1 c5 d9'],
  ])('moves %s', (_, ids, target, result) => {
    const project = onCells([0, 1, 5, 9])
    const moved = moveTrackGroup(project, 'x', ids, target)
    expect(grid(moved)).toBe(result)
    expect(moved === project).toBe(result === 'a0 b1 c5 d9')
  })

  // The cards left behind get their list positions as cells, so b and c show 1 and 2 once a has
  // gone to 7.
  it('writes down the places of an all-music view that had no cells', () => {
    const project = onCells([0, 1, 2])
    expect(grid(moveTrackGroup(project, null, ['a'], { slot: 7 }), 'allSlot')).toBe('b1 c2 a7')
    expect(
      moveTrackGroup(project, null, ['a'], { anchorId: 'c', placement: 'after' }).tracks.map(({ id }) => id),
    ).toEqual(['b', 'c', 'a'])
  })

  it('stays where it is in a sorted show', () => {
    const project = onCells([0, 1], { sortMode: 'name-asc' })
    expect(moveTrackGroup(project, 'x', ['a'], { slot: 7 })).toBe(project)
  })
})

describe('imported cards', () => {
  const files = [song('p'), song('q'), song('r')]

  // All files ask for the same start cell and are laid out from there in order. In the case
  // without room, p and q still get 19999 and 20000 one by one, which pushes c to 20001; r can't
  // ask for 20001, so it goes behind c. Category cells may thus pass the limit, as no card is
  // dropped.
  it.each([
    ['after a card', [5, 6, 7], into({ anchorId: 'a', placement: 'after' }), 'a5 p6 q7 r8 b9 c10'],
    ['before a card', [2, 3, 9], into({ anchorId: 'a', placement: 'before' }), 'p2 q3 r4 a5 b6 c9'],
    ['at the end', [2, 3, 9], into({}), 'a2 b3 c9 p10 q11 r12'],
    [
      'at the end, when the grid has no room',
      [0, 1, 20000],
      into({ slot: 19999 }),
      'a0 b1 p19999 q20000 c20001 r20002',
    ],
    ['not in another show', [0, 1], into({ projectId: 'other' }), 'a0 b1'],
  ])('land %s', (_, cells, target, result) => {
    expect(grid(insertImportedTracks(onCells(cells), files, target))).toBe(result)
  })

  // By descending name the cards look like c0 b1 a2, so p behind b takes 2 and a moves to 3.
  // Without an anchor or cell nothing has to be fixed, and the sort mode stays.
  it('turn a sorted show to one sorted by hand that looks the same', () => {
    const project = onCells([0, 1, 2], { sortMode: 'name-desc' })
    const placed = insertImportedTracks(project, [song('p')], into({ anchorId: 'b', placement: 'after' }))
    expect(placed.sortMode).toBe('manual')
    expect(grid(placed)).toBe('c0 b1 p2 a3')
    expect(insertImportedTracks(project, [song('p')], into({})).sortMode).toBe('name-desc')
  })

  // With p on 20000, c would need 20001. All cards therefore lose their all-music cells, and p is
  // appended to the stored order.
  it('give up the all-music cells rather than a card', () => {
    const project = onCells([0, 7, 20000], {}, 'allSlot')
    const placed = insertImportedTracks(project, [song('p')], into({ scope: 'all', slot: 20000 }))
    expect(placed.tracks.map(({ id, allSlot }) => `${id}${allSlot ?? ''}`)).toEqual(['a', 'b', 'c', 'p'])
  })
})

/**
 * The copy bears its source's letter in upper case, so A2 in a result is the copy of a on cell 2.
 */
const copyOf = (sourceId: string, categoryId = 'x') => ({
  sourceId,
  track: song(sourceId.toUpperCase(), { categoryId }),
})

describe('copies', () => {
  // Both target cells come from the grid before the insertion: A wants 2 and C wants 5. The gap at
  // 3 takes b, so c stays on 4, and the copy without a source is skipped.
  it('are duplicated next to their own sources', () => {
    const copies = [copyOf('a'), copyOf('gone'), copyOf('c')]
    const placed = placeTrackCopies(onCells([1, 2, 4]), copies, { kind: 'duplicate', scope: 'category' })
    expect(grid(placed)).toBe('a1 A2 b3 c4 C5')
  })

  // In the all-music view the copy of a joins category y of its anchor b, at that category's end.
  // In a category view an anchor from another category is ignored, and the copy goes to the end of
  // its own.
  it('are pasted after a card of any category, or after the last card', () => {
    const project = frozen(
      show([
        song('a', { categoryId: 'x', slot: 0, allSlot: 0 }),
        song('b', { categoryId: 'y', slot: 0, allSlot: 1 }),
        song('c', { categoryId: 'y', slot: 4, allSlot: 2 }),
      ]),
    )
    const behindB = placeTrackCopies(project, [copyOf('a')], { kind: 'paste', scope: 'all', anchorId: 'b' })
    expect([grid(behindB, 'allSlot'), grid(behindB, 'slot', 'y')]).toEqual(['a0 b1 A2 c3', 'b0 c4 A5'])
    const atEnd = placeTrackCopies(project, [copyOf('a', 'y')], {
      kind: 'paste',
      scope: 'category',
      anchorId: 'a',
    })
    expect(grid(atEnd, 'slot', 'y')).toBe('b0 c4 A5')
  })

  // By hand the tail is the highest cell plus one, 9 + 1 = 10. A sorted show ignores its cells, so
  // the count of cards, 3, is the tail.
  it('find the end of a view', () => {
    expect(tailSlot(onCells([0, 1, 9]), 'x', 'category')).toBe(10)
    expect(tailSlot(onCells([0, 1, 9], { sortMode: 'duration-asc' }), 'x', 'category')).toBe(3)
  })
})
