import { expect, it } from 'vitest'
import { category, frozen, show, song } from '../../testing/cards'
import type { AudioTrack } from '../records'
import { isPlayable, standbyAfter } from './standby'

const waiting = [
  song('checked', { categoryId: 'r', slot: 0, status: 'checking' }),
  song('empty', { categoryId: 'r', slot: 1, src: '' }),
  song('second', { categoryId: 'r', slot: 3 }),
  song('first', { categoryId: 'r', slot: 2 }),
  song('other', { categoryId: 's', slot: 0 }),
]

it.each<[string, Partial<AudioTrack>, string[], string | undefined]>([
  ['the first ready card of the only room', {}, ['r'], 'first'],
  ['the named room', { standbyCategoryId: 's' }, ['r', 's'], 'other'],
  ['nothing between two rooms', {}, ['r', 's'], undefined],
  ['nothing when the named room is an ordinary category now', { standbyCategoryId: 's' }, ['r'], undefined],
  ['nothing for a looping card', { loop: true }, ['r'], undefined],
  ['nothing within the room itself', { categoryId: 'r' }, ['r'], undefined],
  ['nothing without the jump', { jumpToStandby: false }, ['r'], undefined],
])('after a card comes %s', (_, fields, rooms, next) => {
  const card = song('a', { jumpToStandby: true, ...fields })
  const categories = ['r', 's'].map((id) => category(id, { isStandby: rooms.includes(id) }))
  const project = frozen(show([card, ...waiting], { categories }))
  expect(standbyAfter(project, card, isPlayable)?.id).toBe(next)
})
