// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Track } from '#shared/show/records'
import { category, show, song } from '#shared/testing/cards'
import { setUiPreferences } from '../preferences/store'
import { LIST_ROW_HEIGHTS } from './board/list-geometry'
import type { CardActions, CardProps } from './cards/card-state'
import { TrackCard } from './cards/track-card'
import { playbackLocations, projectMonogram } from './frame/show-counts'
import { Sidebar } from './frame/sidebar'
import { TRACKS_DRAG } from './gestures/drag-types'
import { Library } from './library'
import type { LibraryProps } from './props'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

let root: ReturnType<typeof createRoot>
const draw = (element: React.ReactNode) => act(() => root.render(element))
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!
const fire = (selector: string, event: Event) => act(() => find(selector).dispatchEvent(event))

beforeEach(() => {
  const place = document.body.appendChild(document.createElement('div'))
  root = createRoot(place)
})
afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

const SIDEBAR = {
  activeProjectId: 'show',
  activeCategoryId: null,
  tracks: [],
  showLocked: false,
  onChooseProject: vi.fn(),
  onChooseCategory: vi.fn(),
  onOpenSettings: vi.fn(),
}

const tracks: readonly Track[] = [song('x', { slot: 0 }), song('y', { slot: 1 })]

const library = (props: Partial<LibraryProps> = {}): LibraryProps => ({
  activeProject: show(tracks),
  activeCategoryId: 'a',
  activeCategoryName: 'A',
  visible: tracks,
  search: '',
  sortMode: 'manual',
  columns: 3,
  gridRows: 3,
  showLocked: false,
  selectedIds: [],
  primarySelectedId: null,
  playingIds: [],
  startingIds: [],
  primaryPlayingId: null,
  revealTrack: null,
  playbackFailures: new Map(),
  canPrepareTrack: () => false,
  monitorPendingIds: [],
  stopAfterPlayingIds: [],
  markerLinkSources: new Map(),
  sequentialPlay: false,
  sequentialPartial: false,
  canCopy: false,
  copyingCategory: false,
  canPaste: false,
  onSearch: vi.fn(),
  onSelect: vi.fn(),
  onSelectMany: vi.fn(),
  onColumns: vi.fn(),
  onGridRows: vi.fn(),
  onPlayTrack: vi.fn(),
  onResetPlayed: vi.fn(),
  ...props,
})

test('new events alone draw nothing, and the newest one is called', () => {
  let asked = 0
  const data = library({ canPrepareTrack: () => ++asked < 0 })
  draw(<Library {...data} />)
  const first = asked
  const onSelect = vi.fn()
  draw(<Library {...data} onSelect={onSelect} />)
  expect(asked).toBe(first)
  fire('[data-track-id="y"]', new MouseEvent('click', { bubbles: true, detail: 1, shiftKey: true }))
  expect(onSelect).toHaveBeenCalledWith(tracks[1], 'range')
  draw(<Library {...data} onImport={vi.fn()} />)
  expect(asked).toBeGreaterThan(first)
})

test('the keys leave a card when the selection moves on from it, but not one that was only reached with Tab', () => {
  const select = (id: string) => draw(<Library {...library({ selectedIds: [id], primarySelectedId: id })} />)
  select('x')
  find('[data-track-id="x"]').focus()
  select('y')
  expect(document.activeElement).toBe(document.body)
  find('[data-track-id="x"]').focus()
  select('z')
  expect(document.activeElement).toBe(find('[data-track-id="x"]'))
})

test.each([
  ['is ready', { status: 'ready' }, 1],
  ['asks to be played again for its check', { status: 'checking', error: 'not finished' }, 1],
  ['is still in its check', { status: 'checking' }, 0],
  ['has a bad file', { status: 'error', error: 'damaged' }, 0],
] as const)('a double click on a card that %s', (_, state, starts) => {
  setUiPreferences({ doubleClickPlay: true })
  const data = library({ visible: [song('x', { slot: 0, ...state })] })
  draw(<Library {...data} />)
  fire('[data-track-id="x"]', new MouseEvent('dblclick', { bubbles: true, detail: 2 }))
  expect(data.onPlayTrack).toHaveBeenCalledTimes(starts)
})

test('a card that a search found stays under the pointer when choosing it opens its show', () => {
  setUiPreferences({ libraryView: 'list', libraryListSize: 'standard' })
  const found = { search: 'song', primarySelectedId: 'y' }
  draw(<Library {...library({ ...found, activeProject: show(tracks, { id: 'a' }) })} />)
  const viewport = find('.tracks-viewport')
  viewport.scrollTop = 300
  draw(<Library {...library({ ...found, activeProject: show(tracks, { id: 'b' }) })} />)
  expect(viewport.scrollTop).toBe(300)
  // A show that sorts otherwise moves what was found.
  const sorted = { visible: tracks.toReversed(), activeProject: show(tracks, { id: 'c' }) }
  draw(<Library {...library({ ...found, ...sorted })} />)
  expect(viewport.scrollTop).toBe(300 - LIST_ROW_HEIGHTS.standard)
  draw(<Library {...library({ ...found, search: 'other' })} />)
  expect(viewport.scrollTop).toBe(0)
  setUiPreferences({ libraryView: 'grid' })
})

test('a card inside a marquee keeps its mark when a song starts meanwhile', () => {
  const actions = { isSwept: () => true } as unknown as CardActions
  const card = { track: tracks[0]!, actions, platform: 'linux' } as CardProps
  draw(<TrackCard {...card} displayActive />)
  draw(<TrackCard {...card} displayActive nowPlaying />)
  expect([...find('.track-card').classList]).toEqual(expect.arrayContaining(['playing', 'marquee-preview']))
})

test.each([
  ['a category', 'B', {}, ['show', ['x'], 'show', 'b', false]],
  ['a category, with the copy key', 'B', { ctrlKey: true }, ['show', ['x'], 'show', 'b', true]],
  ['a category of another show', 'B', { from: 'other' }, ['other', ['x'], 'show', 'b', true]],
  ['a show, its own too', 'Show', {}, ['show', ['x'], 'show', null, true]],
])(
  'cards dropped on %s',
  (_, name, { from = 'show', ...keys }: { from?: string; ctrlKey?: boolean }, expected) => {
    const onDropTracks = vi.fn()
    const project = show(tracks, { categories: [category('b', { name: 'B' })] })
    draw(
      <Sidebar
        {...SIDEBAR}
        projects={[project]}
        categories={project.categories}
        onDropTracks={onDropTracks}
      />,
    )
    const value = JSON.stringify({ projectId: from, trackIds: ['x'] })
    const dataTransfer = { types: [TRACKS_DRAG], getData: () => value }
    const event = new MouseEvent('drop', { bubbles: true, cancelable: true, ...keys })
    fire(`.place[title="${name}"]`, Object.assign(event, { dataTransfer }))
    expect(onDropTracks.mock.calls).toEqual([expected])
  },
)

test('a place is marked where music sounds that the library does not show', () => {
  const shows = [
    show([song('x', { categoryId: 'a' }), song('y', { categoryId: 'b' })]),
    show([song('z')], { id: 'other' }),
  ]
  const marked = (playing: string[], view: string | null) => {
    const { projects, categories } = playbackLocations(shows, playing, 'show', view)
    return [...projects, ...categories]
  }
  expect(marked(['x'], 'a')).toEqual([])
  expect(marked(['y'], 'a')).toEqual(['show', 'b'])
  expect(marked(['y', 'z'], null)).toEqual(['other'])
  expect([projectMonogram('  stage'), projectMonogram(' '), projectMonogram('🎹 night')]).toEqual([
    'S',
    '·',
    '🎹',
  ])
})
