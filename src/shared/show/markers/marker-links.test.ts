/*
 * Tests how links from a marker on one music card to another card are repaired, checked, drawn,
 * removed and carried over to copies. Small shows go through the exported functions, and results
 * are mostly compared as short strings written by graph. Several tests use toBe instead: an
 * operation that changes nothing has to hand back the very object it was given.
 */
import { describe, expect, it } from 'vitest'
import { frozen, note, show, song } from '../../testing/cards'
import type { Project, Track } from '../records'
import {
  normalizeMarkerLinks,
  normalizeProjectMarkerLinks,
  remapMarkerLinks,
  removeMarkerLink,
  setMarkerLink,
  validateMarkerLink,
} from './marker-links'

/** A card with a marker on each second, linked in turn to these targets. */
const linked = (id: string, ...targets: string[]) =>
  song(id, {
    duration: 1000,
    waveformMarkers: targets.map((_, index) => index + 1),
    waveformMarkerLinks: targets.map((targetId, index) => ({ time: index + 1, targetId })),
  })

/**
 * Writes a card as its identifier, ">" and its targets run together, so "a>bc" is a card a linked
 * to b, then c. Times don't appear, and a card without links ends in ">".
 */
const graph = (project: Project) =>
  project.tracks.map(
    ({ id, waveformMarkerLinks = [] }) =>
      `${id}>${waveformMarkerLinks.map((link) => link.targetId).join('')}`,
  )

// 12.0004 and 12.0001 both round to the marker at 12, so the earlier row, to b, takes it and c is
// dropped. 13 has no marker, 21 lies past the end at 20, and an empty target is no target.
it('keeps the first link of each marker, in order of time', () => {
  const card = song('a', {
    duration: 20,
    waveformMarkers: [15, 12],
    waveformMarkerLinks: [
      { time: 15, targetId: 'd' },
      { time: 12.0004, targetId: 'b' },
      { time: 12.0001, targetId: 'c' },
      { time: 13, targetId: 'b' },
      { time: 21, targetId: 'b' },
      { time: 12, targetId: '' },
    ],
  })
  expect(normalizeMarkerLinks(card)).toEqual([
    { time: 12, targetId: 'b' },
    { time: 15, targetId: 'd' },
  ])
})

describe('repair of a show', () => {
  // Cards are walked depth first in show order, so the order decides which link of a circle goes.
  // In the circle of three, a, b and c are all open when c's link to a is met, and that one is
  // cut; a's second link to c then finds c done and stays. A doubled identifier loses its own
  // links and those that lead to it.
  it.each([
    ['a link that closes a circle', [linked('a', 'b'), linked('b', 'a')], ['a>b', 'b>']],
    ['the other one in another order', [linked('b', 'a'), linked('a', 'b')], ['b>a', 'a>']],
    [
      'a circle of three, not its detour',
      [linked('a', 'b', 'c'), linked('b', 'c'), linked('c', 'a')],
      ['a>bc', 'b>c', 'c>'],
    ],
    [
      'links to itself, to text and to nothing',
      [linked('a', 'a', 'n', 'x', 'b'), note('n'), song('b')],
      ['a>b', 'n>', 'b>'],
    ],
    [
      'links from and to a doubled identifier',
      [linked('a', 'b'), linked('b', 'c'), linked('b', 'c'), song('c')],
      ['a>', 'b>', 'b>', 'c>'],
    ],
  ])('drops %s', (_, tracks, result) => {
    expect(graph(normalizeProjectMarkerLinks(frozen(show(tracks))))).toEqual(result)
  })

  // Two markers may lead to the same card: the second link finds b already done, not open, so it
  // closes no circle.
  it('answers the very show when its links are sound', () => {
    const project = frozen(show([linked('a', 'b', 'b'), linked('b', 'c'), song('c')]))
    expect(normalizeProjectMarkerLinks(project)).toBe(project)
  })

  it('follows a chain of any length', () => {
    const chain = Array.from({ length: 8000 }, (_, index) => linked(`${index}`, `${index + 1}`))
    const project = show([...chain, song('8000')])
    expect(normalizeProjectMarkerLinks(project)).toBe(project)
    // Marker 1 of card 0 already has a link, which the new one would replace, and nothing leads
    // from 8000 back to 0. The next check has to follow the whole chain from 0 to 7999 before it
    // can refuse.
    expect(validateMarkerLink(project, '0', 1, '8000')).toEqual({ ok: true })
    expect(validateMarkerLink(project, '7999', 1, '0')).toMatchObject({ ok: false })
  })
})

describe('drawing a link', () => {
  const project = frozen(show([linked('a', 'b'), linked('b', 'c'), linked('c', 'd'), song('d'), note('n')]))

  // The cards are checked before the marker, and the marker before the circle. In the last case a
  // leads to b and b to c, so a link from c to a would close the round.
  it.each([
    ['a', 1, 'n', '只能连接同一演出内的音乐卡片'],
    ['a', 1, 'x', '只能连接同一演出内的音乐卡片'],
    ['a', 1, 'a', '标记不能连接到自身'],
    ['a', 2, 'd', '请先在主波形上添加标记'],
    ['a', Number.NaN, 'd', '请先在主波形上添加标记'],
    ['c', 1, 'a', '此连接会形成循环，请选择其他音乐'],
  ])('from %s at %d to %s is refused: %s', (source, time, target, error) => {
    expect(validateMarkerLink(project, source, time, target)).toEqual({ ok: false, error })
    expect(setMarkerLink(project, source, time, target)).toBe(project)
  })

  // 1.0004 rounds to 1, where the link to b sits, so d replaces b. Card b isn't touched and stays
  // the same object. Nothing is linked at 2, so removing there answers the same show.
  it('takes the place of the link at that marker and lets the target sound beside its source', () => {
    const changed = setMarkerLink(project, 'a', 1.0004, 'd')
    expect(graph(changed)[0]).toBe('a>d')
    expect(changed.tracks[3]).toMatchObject({ id: 'd', solo: false })
    expect(changed.tracks[1]).toBe(project.tracks[1])
    expect(graph(removeMarkerLink(changed, 'a', 1))[0]).toBe('a>')
    expect(removeMarkerLink(changed, 'a', 2)).toBe(changed)
  })

  // Sixteen cards with 512 links each make 8192. A link on the free card would be one more, while
  // marker 1 of card 0 already holds a link, so a new target there leaves the count as it is.
  it('counts new links against the limits, not replaced ones', () => {
    const targets = Array.from({ length: 512 }, () => 'z')
    const free = { ...linked('free', 'z'), waveformMarkerLinks: undefined }
    const full = show([
      ...Array.from({ length: 16 }, (_, index) => linked(`${index}`, ...targets)),
      free,
      song('y'),
      song('z'),
    ])
    expect(validateMarkerLink(full, 'free', 1, 'z')).toEqual({ ok: false, error: '此演出的标记连接已达上限' })
    expect(validateMarkerLink(full, '0', 1, 'y')).toEqual({ ok: true })
  })
})

it.each([
  ['of a group that stays in its show', true, ['A>Bc', 'B>c']],
  ['of a group that leaves its show', false, ['A>B', 'B>']],
])('points the links of copies %s', (_, retainUnmappedTargets, result) => {
  const copies = [linked('A', 'b', 'c'), linked('B', 'c')] as Track[]
  // Card c has no copy in this map, so its identifier survives only when unmapped targets are
  // retained.
  const ids = new Map([
    ['a', 'A'],
    ['b', 'B'],
  ])
  expect(graph(show(remapMarkerLinks(frozen(copies), ids, { retainUnmappedTargets })))).toEqual(result)
})
