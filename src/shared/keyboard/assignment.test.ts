/*
 * Checks how a key moves between cards, actions and utilities, and which cards a key can play. The
 * cases build small shows with the helpers, run a planner and compare the returned plan with the
 * state before. Where `toBe` compares records, it is the identity that counts: what a plan leaves
 * alone must stay the same object.
 */
import { describe, expect, it } from 'vitest'
import type { Project, Track } from '#shared/show/records'
import {
  planShortcutAssignment,
  planShortcutReset,
  type ShortcutOwners,
  shortcutAssignmentProblem,
} from './assignment'
import { quickPlayIndex } from './play-keys'
import { DEFAULT_SHORTCUTS } from './shortcuts'

/**
 * Absent options leave no property behind, just as a card without a key has none after a plan.
 */
const card = (id: string, quickPlayKey?: string, kind?: 'note') =>
  ({
    id,
    title: `song ${id}`,
    note: '',
    ...(kind && { kind }),
    ...(quickPlayKey && { quickPlayKey }),
  }) as Track
const show = (name: string, ...tracks: Track[]) => ({ id: name, name, categories: [], tracks }) as Project
const owners = (...projects: Project[]): ShortcutOwners => ({
  projects,
  shortcuts: DEFAULT_SHORTCUTS,
  preferences: { duckingShortcut: 'F8', waveformMarkerShortcut: 'KeyM' },
})
/**
 * One entry for each card across the shows, in order, with '-' for a card without a key.
 */
const keys = (projects: readonly Project[]) =>
  projects.flatMap((project) => project.tracks.map((track) => track.quickPlayKey ?? '-')).join(' ')
const accepted = (plan: ReturnType<typeof planShortcutAssignment>) => {
  if (!plan.ok) throw new Error(plan.reason)
  return plan
}

describe('giving a key to an owner', () => {
  // Cards b and c share KeyQ without conflict, because they are in different shows.
  const before = owners(show('one', card('a'), card('b', 'KeyQ')), show('two', card('c', 'KeyQ')))

  it('takes it from cards of the same show for a card, from every show for an action', () => {
    const forCard = accepted(planShortcutAssignment(before, { kind: 'track', trackId: 'a' }, 'KeyQ'))
    expect(keys(forCard.projects)).toBe('KeyQ - KeyQ')
    expect(forCard.projects[1]).toBe(before.projects[1])
    expect(forCard.replaced).toEqual([
      { target: { kind: 'track', trackId: 'b' }, trackTitle: 'song b', projectTitle: 'one' },
    ])

    // An action belongs to no show, so the planner goes through them all and both b and c lose
    // KeyQ.
    const forAction = accepted(
      planShortcutAssignment(before, { kind: 'action', action: 'clearPlayed' }, 'KeyQ'),
    )
    expect(keys(forAction.projects)).toBe('- - -')
    expect(forAction.shortcuts.clearPlayed).toBe('KeyQ')
  })

  it('takes it from actions and utilities, and names them first', () => {
    const plan = accepted(planShortcutAssignment(before, { kind: 'track', trackId: 'a' }, 'Space'))
    expect(plan.shortcuts.toggle).toBe('')
    expect(plan.replaced[0]?.target).toEqual({ kind: 'action', action: 'toggle' })
    // F8 moves over from ducking, and the marker's own KeyM is simply overwritten.
    const marker = accepted(planShortcutAssignment(before, { kind: 'utility', utility: 'marker' }, 'F8'))
    expect(marker.preferences).toEqual({ duckingShortcut: '', waveformMarkerShortcut: 'F8' })
  })

  it('changes nothing for a key that the card has already', () => {
    const plan = accepted(planShortcutAssignment(before, { kind: 'track', trackId: 'b' }, 'KeyQ'))
    expect(plan).toMatchObject({ changed: false, replaced: [] })
    expect(plan.projects).toBe(before.projects)
  })

  it('refuses a text card as its owner', () =>
    expect(
      planShortcutAssignment(
        owners(show('one', card('n', undefined, 'note'))),
        { kind: 'track', trackId: 'n' },
        'F9',
      ),
    ).toEqual({ ok: false, reason: 'missing-track' }))

  // An unknown utility is refused even with an empty key, since the target is checked first; `as
  // never` lets it past the types.
  it.each([
    [{ kind: 'action', action: 'selectPrevious' }, 'ArrowLeft', undefined],
    [{ kind: 'track', trackId: 'a' }, 'ArrowLeft', 'navigation'],
    [{ kind: 'track', trackId: 'a' }, 'Shift+ArrowLeft', 'waveform'],
    [{ kind: 'utility', utility: 'volume' }, '', 'invalid'],
    [{ kind: 'track', trackId: 'a' }, '', undefined],
  ])('%o with "%s": %s', (target, key, problem) =>
    expect(shortcutAssignmentProblem(target as never, key)).toBe(problem),
  )
})

it('restores the default keys, which cards and utilities give way to', () => {
  // Enter is the default of `play`, so card a loses it, while KeyQ is no default and stays. The
  // marker loses KeyM although no default needs it.
  const before = owners(show('one', card('a', 'Enter'), card('b', 'KeyQ')))
  const plan = planShortcutReset({ ...before, shortcuts: { ...DEFAULT_SHORTCUTS, next: 'KeyN' } })
  expect(keys(plan.projects)).toBe('- KeyQ')
  expect(plan.shortcuts).toEqual(DEFAULT_SHORTCUTS)
  expect(plan.preferences).toEqual({ duckingShortcut: 'F8', waveformMarkerShortcut: '' })
  expect(plan.replaced.map(({ target }) => target.kind)).toEqual(['track', 'utility'])
  expect(planShortcutReset({ ...plan }).changed).toBe(false)
})

it('plays nothing from a key that two cards hold, nor from one that belongs to an action', () => {
  // The third F1 shows that a doubled key stays out: a enters, b removes it, c is skipped. Space
  // belongs to `toggle`.
  const tracks = [card('a', 'F1'), card('b', 'F1'), card('c', 'F1'), card('d', 'F2'), card('e', 'Space')]
  expect([...quickPlayIndex(tracks, DEFAULT_SHORTCUTS).values()].map(({ id }) => id)).toEqual(['d'])
})
