import { expect, it } from 'vitest'
import { category, frozen, show, song } from '../../testing/cards'
import { Dice } from '../../testing/random'
import { normalizeTrackSlots } from '../cells/category-cells'
import { type Project, SORT_MODES } from '../records'
import { insertImportedTracks, type PlacementTarget, placeTrackCopies } from './placement'

const ROOMY = [0, 1, 2, 3, 4, 5, 8, 9, 13, 40, 700]
const LAST_CELLS = [0, 1, 19990, 19995, 19996, 19998, 19999, 20000]

function randomShow(dice: Dice, cells: readonly number[]): Project {
  const hasGrid = dice.chance(0.5)
  const tracks = Array.from({ length: dice.below(25) + 1 }, (_, index) =>
    song(`s${index}`, {
      categoryId: dice.pick(['x', 'y']),
      fileName: `${dice.below(9)}.mp3`,
      slot: dice.pick(cells),
      ...(hasGrid && dice.chance(0.8) && { allSlot: dice.pick(cells) }),
    }),
  )
  return frozen(
    show(normalizeTrackSlots(tracks), {
      categories: [category('x'), category('y')],
      sortMode: dice.pick([...SORT_MODES, 'manual', 'manual', 'manual', 'manual']),
    }),
  )
}

it.each([
  ['a roomy grid', ROOMY],
  ['the last cells', LAST_CELLS],
])('cards that come together land as they do one after another, on %s', (_, cells) => {
  for (let seed = 0; seed < 150; seed += 1) {
    const dice = new Dice(seed)
    const project = randomShow(dice, cells)
    const scope = dice.pick(['all', 'category'] as const)

    const slot = dice.pick([undefined, ...cells])
    const files = Array.from({ length: dice.below(8) + 1 }, (_, index) => song(`new${index}`))
    const target: PlacementTarget = { projectId: 'show', categoryId: 'x', scope }
    const filesInTurn = files.reduce(
      (before, file, index) =>
        insertImportedTracks(before, [file], { ...target, slot: slot === undefined ? slot : slot + index }),
      project,
    )
    expect(insertImportedTracks(project, files, { ...target, slot }), `files, ${seed}`).toEqual(filesInTurn)

    const sources = dice.some(project.tracks, 0.5)
    const copies = sources.map(({ id }) => ({ sourceId: id, track: song(`copy-${id}`) }))
    const copiesInTurn = sources.reduce((before, { id, categoryId }) => {
      const beside = { ...target, categoryId, anchorId: id, placement: 'after' } as const
      return insertImportedTracks(before, [song(`copy-${id}`)], beside)
    }, project)
    const duplicated = placeTrackCopies(project, copies, { kind: 'duplicate', scope })
    expect(duplicated, `copies, ${seed}`).toEqual(copiesInTurn)
  }
})
