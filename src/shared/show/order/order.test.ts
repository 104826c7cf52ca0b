import { describe, expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../../testing/cards'
import type { SortMode } from '../records'
import {
  categoryItems,
  musicControlTarget,
  navigationAudioQueue,
  searchAllCues,
  selectionForProject,
} from './order'

const ids = (tracks: readonly { id: string }[]) => tracks.map(({ id }) => id).join('')

describe('order of a view', () => {
  const tracks = [
    song('a', { fileName: 'Song 10.mp3', importedAt: 3, duration: 5, slot: 4, categoryId: 'x' }),
    song('b', { fileName: 'song 2.mp3', duration: 9, slot: 1, categoryId: 'x' }),
    song('c', { fileName: 'SONG 2.mp3', importedAt: 3, duration: 5, categoryId: 'x' }),
    song('d', { fileName: '安静.mp3', importedAt: 1, duration: 7, allSlot: 0, categoryId: 'y' }),
  ]

  it.each<[SortMode | undefined, string, string]>([
    [undefined, 'cba', 'abcd'],
    ['manual', 'cba', 'abcd'],
    ['name-asc', 'bca', 'dbca'],
    ['name-desc', 'acb', 'acbd'],
    ['import-asc', 'bac', 'bdac'],
    ['import-desc', 'cab', 'cadb'],
    ['duration-asc', 'acb', 'acdb'],
    ['duration-desc', 'bca', 'bdca'],
  ])('sorted by %s', (sortMode, inCategory, inAll) => {
    const project = frozen(show(tracks, { sortMode }))
    expect([ids(categoryItems(project, 'x')), ids(categoryItems(project, null))]).toEqual([inCategory, inAll])
  })
})

describe('playback queue', () => {
  const project = frozen(
    show([song('a', { allSlot: 7 }), note('n', { allSlot: 1 }), song('b', { allSlot: 3 })]),
  )

  it('follows the all-music grid, without text cards', () => {
    expect(ids(navigationAudioQueue(project, null))).toBe('ba')
    expect(ids(navigationAudioQueue({ ...project, sortMode: 'name-asc' }, null))).toBe('ab')
  })

  it('is built once for each show record, and given out as a copy', () => {
    let reads = 0
    const watched = {
      ...project,
      tracks: project.tracks.map(
        (track) =>
          new Proxy(track, {
            get: (card, field) => {
              reads += 1
              return Reflect.get(card, field)
            },
          }),
      ),
    }
    navigationAudioQueue(watched, null).pop()
    reads = 0
    expect(navigationAudioQueue(watched, null)).toHaveLength(2)
    expect(reads).toBe(0)
  })
})

it('searches the names and texts of all shows', () => {
  const first = show([song('a', { title: 'Overture', categoryId: 'x' }), song('b', { note: ' OVER it ' })])
  const second = show([note('n', { noteText: 'Curtain\nover' }), song('c')], { id: 'other', name: 'Other' })
  expect(
    searchAllCues([first, second], ' oVer ').map((hit) => [hit.track.id, hit.projectName, hit.categoryName]),
  ).toEqual([
    ['a', 'Show', 'x'],
    ['b', 'Show', '未分类'],
    ['n', 'Other', '未分类'],
  ])
  expect(searchAllCues([first], '  ')).toEqual([])
})

it('keeps the part of a selection that belongs to a show', () => {
  const project = show([song('a'), song('b')], { categories: [category('x')] })
  expect(selectionForProject([project], ['b', 'z', 'a', 'b'], 'show')).toEqual(['b', 'a'])
  expect(selectionForProject([project], ['b'], 'gone')).toEqual([])
})

it.each([
  ['a', 'a'],
  ['m', 'b'],
  ['z', 'b'],
  ['gone', 'a'],
])('a controller acts with %s selected on %s', (selected, target) => {
  const tracks = [song('a'), note('m'), song('b'), note('z')]
  expect(musicControlTarget(tracks, selected)?.id).toBe(target)
  expect(musicControlTarget([note('m')], selected)).toBeNull()
})
