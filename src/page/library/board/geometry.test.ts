/*
 * Checks the arithmetic that decides what the library draws, where it scrolls and which slot a
 * point means. The functions take plain numbers and entries, so no DOM is needed here. Grid cases
 * depend on the difference between a display index, which counts standby tiles, and `baseIndex`,
 * which doesn't. Expected numbers follow from row pitch, gaps and the limits of the scroll range.
 */
import { expect, test } from 'vitest'
import type { LibraryDisplayEntry } from './entries'
import { emptyGridSlotAtPoint, gridContentWindow, windowEmptyGridRows } from './grid-geometry'
import { listMarqueeRange, listScrollForIndex, listWindow } from './list-geometry'
import {
  libraryWheelScrollTop,
  marqueeEdgeScrollTop,
  playbackFollowScroll,
  viewportSelectionFallback,
} from './scroll-geometry'

const LIST = { offset: 3, inset: 3, gap: 4 }

// Row 20 spans 963 to 1007 with offset and gap counted, so 1007 + 3 - 480 gives 530. The card at
// 1900 would be centred at 1622, but the content ends at 2000 - 600 = 1400.
test.each([
  ['the rows around the viewport', listWindow(100, 480, 480, 48), { start: 4, end: 26 }],
  ['no rows of an empty list', listWindow(0, 0, 480, 48), { start: 0, end: 0 }],
  ['a row below the viewport', listScrollForIndex(20, 0, 480, 48, LIST), 530],
  ['a row above it', listScrollForIndex(2, 480, 480, 48, LIST), 96],
  ['a row in it', listScrollForIndex(4, 100, 480, 48, LIST), 100],
  ['a card that begins in the upper half', playbackFollowScroll(100, 44, 0, 600, 2000), 0],
  ['one in the lower half', playbackFollowScroll(400, 44, 0, 600, 2000), 122],
  ['one at the very end', playbackFollowScroll(1900, 44, 0, 600, 2000), 1400],
  ['a long step of the wheel', libraryWheelScrollTop(1000, 0, 600, 2000), 480],
  ['a step that is none', libraryWheelScrollTop('far', 100, 600, 2000), 100],
  [
    'the cells around the viewport',
    gridContentWindow(40, 4, 450, 300, 100, 20),
    { start: 8, end: 40, visibleStart: 16, visibleEnd: 32 },
  ],
  ['the rows that a sweep touches', listMarqueeRange(10, 48, 50, 95, 4), { start: 1, end: 2 }],
  ['a sweep in the gap below a row', listMarqueeRange(10, 48, 45, 47, 4), { start: 1, end: 1 }],
])('%s', (_, answer, expected) => expect(answer).toEqual(expected))

test('the edge of the viewport scrolls faster the deeper the pointer is, and a late frame never jumps', () => {
  const view = {
    ...{ clientX: 200, left: 0, right: 800, top: 100, bottom: 700 },
    ...{ scrollTop: 500, scrollHeight: 3000, clientHeight: 600 },
  }
  const scrolled = (clientY: number, ms: number) => marqueeEdgeScrollTop({ ...view, clientY }, ms)
  // The edge zone is 36 px deep, from 100 to 136. At 118 the depth is half: 80 + 480 * 0.5 = 320
  // px a second, or 5.12 px in 16 ms.
  expect(scrolled(118, 16)).toBeCloseTo(494.88)
  expect(scrolled(50, 16)).toBeCloseTo(491.04)
  // The 100 ms count as 48, so full speed of 560 px a second moves 26.88 px.
  expect(scrolled(50, 100)).toBeCloseTo(473.12)
  expect(scrolled(400, 16)).toBe(500)
  expect(marqueeEdgeScrollTop({ ...view, clientY: 50, clientX: 900 }, 16)).toBe(500)
})

const cells = (count: number, cards: readonly number[]): LibraryDisplayEntry[] =>
  Array.from({ length: count }, (_, baseIndex) =>
    cards.includes(baseIndex)
      ? { kind: 'track', track: { id: `${baseIndex}` } as never, baseIndex }
      : { kind: 'empty', baseIndex },
  )

test('only complete empty rows out of view are merged, and never a single one, the first, or that of the add tile', () => {
  const entries = cells(30, [4, 13])
  // Row 1 is in view and row 4 holds card 13, which leaves rows 2 to 3 and 5 to 7 to merge. Row 8
  // has the add tile, and row 9 is empty but alone.
  const drawn = windowEmptyGridRows(entries, 3, 3, 6, 24)
  expect(drawn.filter((item) => typeof item !== 'number')).toEqual([
    { index: 6, rows: 2, slots: 6 },
    { index: 15, rows: 3, slots: 9 },
  ])
  expect(drawn.filter((item) => typeof item === 'number')).toEqual([
    ...[0, 1, 2, 3, 4, 5, 12, 13, 14, 24, 25, 26, 27, 28, 29],
  ])
})

test('a point in merged rows means the slot that is stored, and between two cells none', () => {
  const standby = { kind: 'standby', status: { id: 's' } } as never
  // The standby tile in front makes each display index one more than its `baseIndex`.
  const entries = [standby, ...cells(11, [])]
  const box = { left: 10, top: 200, width: 100, height: 50, columnGap: 6, rowGap: 6 }
  const slotAt = (x: number, y: number) => emptyGridSlotAtPoint(entries, 3, 9, 3, box, x, y)
  expect(slotAt(15, 205)).toBe(2)
  // Column 2 of the second row is cell 5 of the spacer, display index 8, hence slot 7.
  expect(slotAt(230, 260)).toBe(7)
  // In turn: the column gap, the row gap, left of the box, and below the nine slots of the spacer.
  expect([slotAt(112, 205), slotAt(15, 252), slotAt(5, 205), slotAt(15, 400)]).toEqual([
    null,
    null,
    null,
    null,
  ])
})

test('after scrolling away the arrows start at the first music card that is wholly in view', () => {
  const isMusic = (at: number) => at !== 5
  expect(viewportSelectionFallback(4, [4, 5, 6], isMusic)).toBeUndefined()
  // Card 4 is only partly in view and 5 is no music, so 6 is next.
  expect(viewportSelectionFallback(0, [4, 5, 6], isMusic, [5, 6])).toBe(6)
  expect(viewportSelectionFallback(0, [5], isMusic)).toBe(-1)
})
