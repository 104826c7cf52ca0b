import { describe, expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../../testing/cards'
import type { Track } from '../records'
import { type CopiedCategory, pasteCategory, remapStandbyTarget, snapshotTracks } from './copies'

describe('copies', () => {
  it('share no list with the live cards', () => {
    const links = [{ time: 1, targetId: 'b' }]
    const live = [
      song('a', { waveform: [1], waveformMarkers: [1], waveformMarkerLinks: links }),
      note('n', { noteText: 'Hi', noteRuns: [{ text: 'Hi' }] }),
    ]
    const copies = snapshotTracks(frozen(live))
    expect(copies).toMatchObject([live[0]!, { noteText: 'Hi' }])
    for (const field of ['waveform', 'waveformMarkers', 'waveformMarkerLinks', 'noteRuns'] as const) {
      const [own, copied] = [live, copies].map(
        (cards: readonly Track[]) => cards.find((card) => card[field])?.[field],
      )
      expect(copied).not.toBe(own)
    }
  })

  it.each([
    ['keeps its room within its show', 'show', true],
    ['stops jumping in another show', 'other', false],
    ['stops jumping without a show', null, false],
  ])('a copy %s', (_, source, jumpToStandby) => {
    const destination = { id: 'show', categories: [category('r', { isStandby: true })] }
    const card = song('a', { jumpToStandby: true, standbyCategoryId: 'r' })
    expect(remapStandbyTarget(card, source, destination)).toMatchObject({ jumpToStandby })
  })
})

describe('a pasted category', () => {
  const room = category('r', { name: 'Intro', isStandby: true })
  const clipboard: CopiedCategory = frozen({
    kind: 'category',
    sourceProjectId: 'show',
    category: room,
    tracks: [
      song('a', {
        categoryId: 'r',
        slot: 4,
        allSlot: 3,
        hasPlayed: true,
        quickPlayKey: 'KeyA',
        waveformMarkers: [1, 2],
        waveformMarkerLinks: [
          { time: 1, targetId: 'b' },
          { time: 2, targetId: 'c' },
        ],
      }),
      song('b', { categoryId: 'r', slot: 9, jumpToStandby: true, standbyCategoryId: 'r' }),
    ],
  })
  const paste = (id: string, names: string[]) => {
    let count = 0
    const categories = names.map((name, index) => category(`${index}`, { name }))
    const project = frozen(show([song('c')], { id, categories }))
    return pasteCategory(project, clipboard, (prefix) => `${prefix}${count++}`, 1000)
  }

  it('keeps its layout, its links and its room', () => {
    const { categories, tracks } = paste('show', [])
    expect(categories).toEqual([{ ...room, id: 'category0' }])
    expect(tracks.slice(1)).toStrictEqual([
      song('a', {
        id: 'track1',
        categoryId: 'category0',
        slot: 4,
        importedAt: 1000,
        waveformMarkers: [1, 2],
        waveformMarkerLinks: [
          { time: 1, targetId: 'track2' },
          { time: 2, targetId: 'c' },
        ],
      }),
      song('b', {
        id: 'track2',
        categoryId: 'category0',
        slot: 9,
        importedAt: 1001,
        jumpToStandby: true,
        standbyCategoryId: 'category0',
      }),
    ])
  })

  it('drops links out of the category in another show, and takes a free name', () => {
    const { categories, tracks } = paste('other', ['Intro', 'Intro (2)'])
    expect(tracks[1]!.waveformMarkerLinks).toEqual([{ time: 1, targetId: 'track2' }])
    expect(categories[2]!.name).toBe('Intro (3)')
    expect(paste('other', ['intro']).categories[1]!.name).toBe('Intro')
  })
})
