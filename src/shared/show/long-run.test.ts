/*
 * Puts a show through long runs of random edits, each drawn from a seeded `Dice` and fed the
 * result of the one before. After every step the show must pass the library check, have no two
 * cards in one cell, and hold no new copies of songs whose content is the same. At the end, the
 * surviving show is prepared for saving, written as JSON, read and prepared again, which must
 * change nothing.
 */
import { isDeepStrictEqual } from 'node:util'
import { describe, expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../testing/cards'
import { Dice } from '../testing/random'
import { normalizeNoteTrack } from './cards'
import { moveTrackToAllSlot, reorderAllTracks } from './cells/all-music-cells'
import { insertTrackInCategory, moveTrackToSlot, normalizeTrackSlots } from './cells/category-cells'
import { removeMarkerLink, setMarkerLink } from './markers/marker-links'
import { removeCategoryKeepingMusic, setCategorySequence } from './order/sequences'
import { pasteCategory, snapshotTracks } from './places/copies'
import { moveTrackGroup } from './places/group-move'
import { insertCueNote } from './places/insert'
import { insertImportedTracks, placeTrackCopies } from './places/placement'
import { type Project, SORT_MODES, type Track } from './records'
import { isPersistedState } from './saved/library-check'
import { preparePersistedProjects } from './saved/saved-form'

const idsOf = (items: readonly { readonly id: string }[]) => items.map(({ id }) => id)

function startingShow(dice: Dice): Project {
  const categories = ['x', 'y', 'r'].map((id) => category(id, { isStandby: id === 'r' }))
  // Indexes 4 and 9 become notes in x; the other ten are songs spread at random over the three
  // categories. With only four file names for ten songs, some songs must share one.
  const tracks = Array.from({ length: 12 }, (_, index) =>
    index % 5 === 4
      ? normalizeNoteTrack(note(`n${index}`, { categoryId: 'x', noteText: `Text ${index}` }))
      : song(`s${index}`, {
          categoryId: dice.pick(['x', 'y', 'r']),
          fileName: `${dice.below(4)}.mp3`,
          waveformMarkers: [1, 2, 3],
          jumpToStandby: dice.chance(0.3),
        }),
  )
  return show(normalizeTrackSlots(tracks), { categories })
}

/** One random edit, as the operator could make it. */
function edit(project: Project, dice: Dice, step: number, cells: readonly number[]): Project {
  const { tracks, categories } = project
  // Edits need a card and a category to pick from, so an empty show starts over.
  if (tracks.length === 0 || categories.length === 0) return startingShow(dice)
  // Above 60 cards the step only thins the list, which keeps a run with many inserts and pastes
  // from growing without end.
  if (tracks.length > 60) return { ...project, tracks: dice.some(tracks, 0.4) }
  const card = dice.pick(tracks)
  // Drawn apart from `card`, so both can be the same one; moves and links of a card onto itself
  // are tried too.
  const other = dice.pick(tracks)
  const view = dice.pick([null, ...idsOf(categories)])
  const cell = dice.pick(cells)
  const placement = dice.pick(['before', 'after'] as const)
  const scope = dice.pick(['all', 'category'] as const)
  const selected = idsOf(dice.some(tracks))
  const into = dice.pick(categories).id
  // The step and the index make ids that don't come back later in the run. A repeated id would
  // make `insertCueNote` return the show unchanged, and the step would test nothing.
  const fresh = (count: number) =>
    Array.from({ length: count }, (_, index) =>
      song(`new${step}-${index}`, { categoryId: into, waveformMarkers: [1] }),
    )
  // The new id, category and empty all-music cell follow the spread, so they win over the values
  // of the source.
  const copies = () =>
    snapshotTracks(dice.some(tracks), project).map((source, index) => ({
      sourceId: source.id,
      track: { ...source, id: `copy${step}-${index}`, categoryId: into, allSlot: undefined } as Track,
    }))

  // Each edit is a function, so only the picked one runs and makes its own draws. Categories are
  // removed only while more than two are left, and manual order is listed extra times to come up
  // more often than another sort mode.
  const edits: (() => Project)[] = [
    () =>
      insertCueNote(
        project,
        fresh(1)[0]!,
        dice.pick([null, other.id]),
        dice.pick([undefined, { scope, slot: cell }]),
      ),
    () =>
      moveTrackGroup(project, view, selected, dice.pick([{ slot: cell }, { anchorId: other.id, placement }])),
    () => ({ ...project, tracks: moveTrackToSlot(tracks, card.id, card.categoryId, cell) }),
    () => ({ ...project, tracks: moveTrackToAllSlot(tracks, card.id, cell) }),
    () => ({ ...project, tracks: reorderAllTracks(tracks, card.id, other.id, placement) }),
    () => ({
      ...project,
      tracks: insertTrackInCategory(tracks, card.id, other.id, card.categoryId, placement),
    }),
    () =>
      insertImportedTracks(project, fresh(3), {
        projectId: 'show',
        categoryId: into,
        scope,
        anchorId: other.id,
        placement,
      }),
    () =>
      insertImportedTracks(project, fresh(2), {
        projectId: 'show',
        categoryId: into,
        scope,
        slot: dice.pick([undefined, cell]),
      }),
    () =>
      placeTrackCopies(project, copies(), {
        kind: dice.pick(['duplicate', 'paste']),
        scope,
        anchorId: dice.pick([undefined, other.id]),
      }),
    () => {
      const copied = tracks.filter(({ categoryId }) => categoryId === into)
      const clipboard = {
        kind: 'category',
        sourceProjectId: 'show',
        category: category(into),
        tracks: snapshotTracks(copied, project),
      } as const
      // Counts across all calls of the id maker, so one paste gets different ids even for the same
      // prefix: in step 7 they end in 7-0, 7-1 and so on.
      let count = 0
      return pasteCategory(project, clipboard, (prefix) => `${prefix}${step}-${count++}`, step)
    },
    () => (categories.length > 2 ? removeCategoryKeepingMusic(project, into) : project),
    () => setMarkerLink(project, card.id, dice.pick([1, 2, 3]), other.id),
    () => removeMarkerLink(project, card.id, 1),
    () => setCategorySequence(project, view, dice.chance(0.7), dice.pick([undefined, selected])),
    () => ({ ...project, sortMode: dice.pick([...SORT_MODES, 'manual', 'manual', 'manual']) }),
  ]
  return dice.pick(edits)()
}

/**
 * Names every cell that is taken again. Category cells are told apart by category, while the
 * all-music grid is one for all cards.
 */
function doubledCells(tracks: readonly Track[]): string[] {
  const seen = new Set<string>()
  // The left size is read before the cell is added. The first "x 3" in an empty set compares 0
  // with 1 and is dropped; a second compares 1 with 1 and is reported.
  return tracks
    .flatMap(({ categoryId, slot, allSlot }) => [
      ...(slot === undefined || categoryId === '' ? [] : [`${categoryId} ${slot}`]),
      ...(allSlot === undefined ? [] : [`all music ${allSlot}`]),
    ])
    .filter((cell) => seen.size === seen.add(cell).size)
}

describe('a long run of mixed edits', () => {
  // The few cells in each row make edits land on the same ones again and again, so cards have to
  // give way. The seed tells apart two runs on the same cells.
  it.each([
    ['a roomy grid', 1, [0, 1, 5, 12, 25, 19000]],
    ['a roomy grid', 2, [0, 1, 5, 12, 25, 19000]],
    ['the last cells', 3, [0, 7, 19999, 20000]],
    ['the last cells', 4, [0, 7, 19999, 20000]],
  ])('keeps the library sound after each step, on %s (%d)', (_, seed, cells) => {
    const dice = new Dice(seed)
    let project = frozen(startingShow(dice))
    for (let step = 0; step < 250; step += 1) {
      const next = frozen(edit(project, dice, step, cells))
      // The check judges a whole saved state, so the show is wrapped in one.
      expect(isPersistedState({ version: 1, projects: [next] })).toBe(true)
      expect(doubledCells(next.tracks)).toEqual([])
      const before = new Map(project.tracks.map((card) => [card.id, card]))
      // A card with equal content must still be the very same object as before the edit. New cards
      // have no old record to compare, and notes are exempt.
      const needlessCopies = next.tracks.filter((card) => {
        const old = before.get(card.id)
        return old && old !== card && old.kind !== 'note' && isDeepStrictEqual(old, card)
      })
      // Comparing ids rather than a count lets a failure name the cards.
      expect(idsOf(needlessCopies)).toEqual([])
      project = next
    }
    const projects = preparePersistedProjects([project])
    const saved = JSON.stringify(projects)
    // Comparing strings also catches a changed order of fields, which a deep comparison would let
    // pass.
    expect(JSON.stringify(preparePersistedProjects(JSON.parse(saved)))).toBe(saved)
  })
})
