import { beforeEach, expect, test, vi } from 'vitest'
import type { RemoteTrack, StateReply } from '#shared/remote/records'
import type { Mode } from '../page'
import { mergeReply } from '../state'
import { categoryChoices, listTracks, steadyCard } from './listing'
import { createTrackPress } from './track-press'

const track = (id: string, categoryId: string | null = null, categoryOrder?: number): RemoteTrack => ({
  id,
  name: `Song ${id}`,
  duration: 60,
  rate: 1,
  categoryId,
  ...(categoryOrder !== undefined && { categoryOrder }),
  hasPlayed: false,
})
const ids = (tracks: readonly RemoteTrack[]) => tracks.map(({ id }) => id).join('')

test('a category has its own order when all its cards have a place, whatever a search hides', () => {
  const tracks = [track('a', 'x', 2), track('b', 'x', 0), track('c'), track('d', 'x', 1)]
  expect(ids(listTracks(tracks, '', ''))).toBe('abcd')
  expect(ids(listTracks(tracks, 'id:x', ''))).toBe('bda')
  expect(ids(listTracks(tracks, 'id:x', ' song A'))).toBe('a')
  expect(ids(listTracks(tracks, 'none', ''))).toBe('c')
  const unplaced = [...tracks, track('e', 'x')]
  expect(ids(listTracks(unplaced, 'id:x', ''))).toBe('abde')
})

test('categories are told with their cards, and those without one only when there are any', () => {
  const categories = [
    { id: 'x', name: 'Opening' },
    { id: 'y', name: 'Empty' },
  ]
  const counts = (tracks: RemoteTrack[]) =>
    categoryChoices({ tracks, categories }).map(({ filter, count }) => `${filter}=${count}`)
  expect(counts([track('a', 'x'), track('b')])).toEqual(['=2', 'id:x=1', 'id:y=0', 'none=1'])
  expect(counts([track('a', 'x')])).toEqual(['=1', 'id:x=1', 'id:y=0'])
})

test.each([
  { what: 'one above it goes', after: 'bcde', steady: 'b' },
  { what: 'it goes itself', after: 'acde', steady: 'c' },
  { what: 'it moves away', after: 'acdeb', steady: 'c' },
  { what: 'another list comes', after: 'xyz', steady: undefined },
])('the list stands by the first card that can be seen, or the next one that stays: $what', (example) => {
  expect(steadyCard([...'abcde'], [...example.after], 1)).toBe(example.steady)
})

const reply = (patch: Partial<StateReply> = {}) =>
  ({
    projectId: 'evening',
    projectName: 'Evening',
    playingTrackId: 'a',
    textCuesRevision: 't',
    lyricsEnabled: false,
    lyricsRevision: '',
    ...patch,
  }) as StateReply
const whole = reply({
  libraryRevision: 'old',
  tracks: [track('a')],
  categories: [],
  projects: [],
  textCues: [],
  navigation: {} as never,
})

test('a reply about the transport keeps the lists, but nothing of another show', () => {
  const held = mergeReply(null, whole)
  const moved = mergeReply(held, reply({ partial: true, libraryRevision: 'new' }))
  expect(moved.tracks).toBe(held.tracks)
  expect(moved.navigation).toBeUndefined()
  // It goes on asking for the lists that it has missed.
  expect(moved.libraryRevision).toBe('old')
  const elsewhere = mergeReply(held, reply({ partial: true, projectId: 'rehearsal', libraryRevision: 'new' }))
  expect(elsewhere).toMatchObject({ tracks: [], libraryRevision: '' })
})

let mode: Mode
let context: string
let sent: string[]
let press: (id: string) => void

beforeEach(() => {
  vi.useFakeTimers()
  mode = 'prompt'
  context = 'evening'
  sent = []
  press = createTrackPress({
    mode: () => mode,
    context: () => context,
    select: (id) => sent.push(`select ${id}`),
    play: (id) => sent.push(`play ${id}`),
  })
})

const taps = (...steps: (string | number)[]) => {
  for (const step of steps) typeof step === 'number' ? vi.advanceTimersByTime(step) : press(step)
  vi.advanceTimersByTime(1000)
}

test.each([
  { what: 'a double tap plays', steps: ['a', 300, 'a'], sends: ['play a'] },
  { what: 'two slow taps select twice', steps: ['a', 400, 'a'], sends: ['select a', 'select a'] },
  { what: 'of two cards the second is selected', steps: ['a', 100, 'b'], sends: ['select b'] },
])('in the prompter, $what', ({ steps, sends }) => {
  taps(...steps)
  expect(sent).toEqual(sends)
})

test('a tap that waits is void when the page has changed meanwhile', () => {
  press('a')
  context = 'rehearsal'
  taps()
  expect(sent).toEqual([])
})

test('in music control a tap selects at once, and a double tap plays nothing', () => {
  mode = 'control'
  press('a')
  press('a')
  expect(sent).toEqual(['select a', 'select a'])
})
