/*
 * Checks the placing rules with plain numbers in place of measured elements: how far the actions
 * move, which lane the time takes, and when the OUT label is raised.
 */
import { describe, expect, it } from 'vitest'
import { freeLane, shiftActions } from './badge-layout'
import { shouldRaiseCueOut } from './label-layout'

const from = (left: number, right: number) => ({ left, right })

describe('the quick actions', () => {
  // At a width of 160 the actions cover 340 to 500. A badge at 450 moves their right edge to 448,
  // two pixels clear of it, hence -52; with three badges it falls to 148, and 148 - 160 lies
  // outside the row.
  const row = from(0, 500)
  it.each([
    ['stay where no badge is near', [from(300, 320)], 0],
    ['move left of a badge that they would cover', [from(450, 470), from(100, 120)], -52],
    ['and of the next one, when that is in the way there', [from(450, 470), from(360, 380)], -142],
    [
      'take the second line when badges leave no room',
      [from(450, 470), from(300, 320), from(150, 170)],
      null,
    ],
  ])('%s', (_, badges, shift) => {
    expect(shiftActions(badges, row, 160)).toBe(shift)
  })
})

it('puts the pointer’s time into the first lane in which it covers nothing', () => {
  const lanes = [0, 20, 40].map((top) => ({ top, bottom: top + 18 }))
  const badge = { ...from(100, 120), ...lanes[0]! }
  const button = { ...from(90, 200), top: 20, bottom: 44 }
  expect(freeLane(from(130, 180), [badge], lanes)).toBe(0)
  expect(freeLane(from(110, 160), [badge], lanes)).toBe(1)
  expect(freeLane(from(110, 160), [badge, { ...button, bottom: 39 }], lanes)).toBe(2)
  // This button reaches down to 44, into the third lane as well. With no lane free the answer is
  // 0.
  expect(freeLane(from(110, 160), [badge, button], lanes)).toBe(0)
})

it('raises OUT when it would touch IN, and lowers it only once it is well clear', () => {
  const cueIn = from(100, 160)
  // A gap of 3 to 8 pixels keeps whichever state the label had, so it does not flicker during a
  // drag.
  expect([161, 163, 168, 170].map((left) => shouldRaiseCueOut(cueIn, from(left, left + 60), false))).toEqual([
    true,
    false,
    false,
    false,
  ])
  expect([163, 168, 169].map((left) => shouldRaiseCueOut(cueIn, from(left, left + 60), true))).toEqual([
    true,
    true,
    false,
  ])
})
