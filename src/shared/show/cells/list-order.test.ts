/*
 * Checks the three list helpers with tables of cases. Lists and grids are written as strings of
 * one-letter ids, so each row shows its input beside the expected order, item or index.
 */
import { expect, it } from 'vitest'
import { type GridDirection, gridNavigationItemIndex, nextSequentialItem, reorderById } from './list-order'

const items = (ids: string) => [...ids].map((id) => ({ id }))
const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id).join('')

it.each([
  ['a', 'c', 'after', 'bca'],
  ['c', 'a', 'before', 'cab'],
  ['a', 'c', 'before', 'bac'],
  ['a', 'a', 'after', 'abc'],
  ['x', 'a', 'after', 'abc'],
  ['a', 'x', 'after', 'abc'],
] as const)('moves %s next to %s (%s): %s', (source, target, placement, result) => {
  // For a after c, the list without a is bc; c stands at 1, so a goes in at 2. An unknown id on
  // either side leaves the order as it was.
  expect(ids(reorderById(items('abc'), source, target, placement))).toBe(result)
})

it.each([
  ['c', 'a', 'a'],
  ['b', 'b', 'b'],
  ['b', 'abc', 'c'],
  ['b', '', undefined],
  ['x', 'abc', undefined],
])('after %s, with %s eligible, comes %s', (current, eligible, next) => {
  expect(nextSequentialItem(items('abc'), current, ({ id }) => eligible.includes(id))?.id).toBe(next)
})

// A grid of four columns; "-" is an empty cell, "t" one that is not accepted.
it.each<[string, number, GridDirection, number]>([
  ['aaaaaa', 3, 'right', 4],
  ['aaaaaa', 4, 'left', 3],
  ['aaaaaa', 1, 'down', 5],
  ['aaaaaa', 1, 'up', 1],
  ['atta', 1, 'up', -1],
  ['aaaaaa--a', 5, 'right', 8],
  ['a---t---a', 0, 'down', 8],
  ['--a', 0, 'right', 2],
  ['', 0, 'right', -1],
])('in %s from cell %d, %s leads to %d', (grid, current, direction, result) => {
  const cells = [...grid].map((cell) => (cell === '-' ? null : cell))
  // With four columns, down from 0 in "a---t---a" tries 4, where t is refused, and then 8.
  expect(gridNavigationItemIndex(cells, current, 4, direction, (cell) => cell === 'a')).toBe(result)
})
