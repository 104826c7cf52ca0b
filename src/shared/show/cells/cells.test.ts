/*
 * Checks both grids through small lists whose cards are named a, b, c by position, so an expected
 * result can be read as letter and cell. The category half compares cells by card, since stored
 * order is not what those moves change; the all-music half compares order and cells together.
 * Frozen lists make sure that the functions build new ones.
 */
import { describe, expect, it } from 'vitest'
import { frozen, song } from '../../testing/cards'
import type { Track } from '../records'
import {
  allGridTracks,
  moveTrackToAllSlot,
  normalizeAllTrackSlots,
  placeAllTrackAtSlot,
  reorderAllTracks,
} from './all-music-cells'
import { insertTrackInCategory, moveTrackToSlot, normalizeTrackSlots } from './category-cells'

/** Cards named a, b, c … on these cells. */
const onCells = (field: 'slot' | 'allSlot', ...cells: (number | undefined)[]) =>
  frozen(
    cells.map((cell, index) =>
      song(String.fromCharCode(97 + index), cell === undefined ? {} : { [field]: cell }),
    ),
  )

const category = (...cells: (number | undefined)[]) => onCells('slot', ...cells)
const allMusic = (...cells: (number | undefined)[]) => onCells('allSlot', ...cells)
const slots = (tracks: readonly Track[]) => Object.fromEntries(tracks.map(({ id, slot }) => [id, slot]))
/**
 * Keeps the order of the list in the text, and a card without a cell shows as its bare letter.
 */
const allSlots = (tracks: readonly Track[]) =>
  tracks.map(({ id, allSlot }) => `${id}${allSlot ?? ''}`).join(' ')

describe('category cells', () => {
  // In the first row the first card keeps 0, its duplicate takes 1 and the card without a cell
  // takes 2, while 5 stays behind its gap. The last row shows 20000 as the highest valid cell.
  it.each([
    [
      [0, 0, undefined, 5],
      [0, 1, 2, 5],
    ],
    [
      [0, 2.5, undefined, 5],
      [0, 1, 2, 5],
    ],
    [
      [-3, 1],
      [0, 1],
    ],
    [
      [20001, 20000],
      [0, 20000],
    ],
  ])('repairs %o to %o', (given, repaired) => {
    expect(normalizeTrackSlots(category(...given)).map(({ slot }) => slot)).toEqual(repaired)
  })

  it('numbers a category with more cards than cells', () => {
    // One card more than the 20001 cells, all claiming cell 7: no claim is honoured and the
    // numbering runs from 0 to 20001.
    const tracks = Array.from({ length: 20002 }, (_, index) => song(`${index}`, { slot: 7 }))
    expect(normalizeTrackSlots(tracks).map(({ slot }) => slot)).toEqual([...tracks.keys()])
  })

  // Moving a to 2 puts it before c, giving b, a, c, d over the cells 0, 1, 2, 5, so a ends on 1.
  // Cell 3 is empty, so there a lands exactly and nobody else moves.
  it.each([
    ['d', 1, { a: 0, d: 1, b: 2, c: 5 }],
    ['a', 2, { b: 0, a: 1, c: 2, d: 5 }],
    ['a', 3, { a: 3, b: 1, c: 2, d: 5 }],
    ['a', 20001, { a: 0, b: 1, c: 2, d: 5 }],
    ['a', -1, { a: 0, b: 1, c: 2, d: 5 }],
    ['x', 3, { a: 0, b: 1, c: 2, d: 5 }],
  ])('moves %s to cell %d', (id, cell, result) => {
    expect(slots(moveTrackToSlot(category(0, 1, 2, 5), id, '', cell))).toEqual(result)
  })

  it('moves a card next to another on the same cells and leaves the others alone', () => {
    const tracks = category(0, 4, 9, 12)
    const moved = insertTrackInCategory(tracks, 'c', 'a', '', 'after')
    expect(slots(moved)).toEqual({ a: 0, c: 4, b: 9, d: 12 })
    // The last card keeps both position and cell, so it has to stay the very record.
    expect(moved[3]).toBe(tracks[3])
  })
})

describe('all-music cells', () => {
  // New cells go behind the highest one, hence c8 and d9. With 20000 taken there is nothing behind
  // it, and the gaps 1 and 2 are filled instead.
  it.each([
    [[undefined, undefined], 'a b'],
    [[0, 7, 7, undefined], 'a0 b7 c8 d9'],
    [[0, 20000, undefined, undefined], 'a0 c1 d2 b20000'],
    [[9, 2], 'b2 a9'],
  ])('orders %o as %s', (given, result) => {
    expect(allSlots(allGridTracks(allMusic(...given)))).toBe(result)
  })

  it('gives every card a cell when activated, and none to more cards than cells', () => {
    expect(allSlots(normalizeAllTrackSlots(allMusic(undefined, undefined), true))).toBe('a0 b1')
    // The cells 0 to 4 are valid by themselves; it is the length of the list that makes all of
    // them go.
    const many = Array.from({ length: 20002 }, (_, index) => song(`${index}`, { allSlot: index % 5 }))
    expect(normalizeAllTrackSlots(many).some(({ allSlot }) => allSlot !== undefined)).toBe(false)
  })

  // With 19999 and 20000 occupied the run would be pushed past the last cell, so the list stays as
  // it was. In the row after it, the cards first receive 0 and 1, then b gives way to the new card
  // and moves to 2.
  it.each([
    ['an empty cell', [0, 1, 2], 4, 'a0 b1 c2 new4'],
    ['an occupied cell', [0, 1, 2], 1, 'a0 new1 b2 c3'],
    ['a run that ends at a gap', [0, 1, 5], 0, 'new0 a1 b2 c5'],
    ['a run that ends at the last cell', [0, 19999, 20000], 19999, 'a0 b19999 c20000'],
    ['the first exact cell', [undefined, undefined], 1, 'a0 new1 b2'],
    ['an invalid cell', [undefined, undefined], 20001, 'a b'],
  ])('places a card on %s', (_, given, cell, result) => {
    expect(allSlots(placeAllTrackAtSlot(allMusic(...given), song('new'), cell))).toBe(result)
  })

  it('moves a card of the list, which frees its old cell', () => {
    // c leaves cell 5 before it is placed, so the run 3, 4 can move up into 4, 5.
    expect(allSlots(moveTrackToAllSlot(allMusic(3, 4, 5), 'c', 3))).toBe('c3 a4 b5')
    expect(allSlots(moveTrackToAllSlot(allMusic(3, 4), 'x', 3))).toBe('a3 b4')
  })

  it('reorders over the same cells', () => {
    expect(allSlots(reorderAllTracks(allMusic(0, 2, 9), 'c', 'a', 'before'))).toBe('c0 a2 b9')
    // Without cells there is nothing to deal out, so only the order changes and no card gains a
    // cell.
    expect(allSlots(reorderAllTracks(allMusic(undefined, undefined), 'b', 'a', 'before'))).toBe('b a')
  })
})
