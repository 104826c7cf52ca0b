/*
 * Times the pure functions that test, repair, prepare and rearrange shows, without starting a
 * player. Nearly all are set against `structuredClone` of the same data, so the limits follow the
 * size of the library and not the speed of the machine. The saved form after a single edit is set
 * against preparing the whole library instead. Two sets of data serve all comparisons: twenty
 * shows of 150 cards, and one show with as many cards as those together.
 */
import { normalizeTrackSlots } from '../../src/shared/show/cells/category-cells'
import { normalizeProjectMarkerLinks } from '../../src/shared/show/markers/marker-links'
import { insertImportedTracks, placeTrackCopies } from '../../src/shared/show/places/placement'
import type { Project, Track } from '../../src/shared/show/records'
import { isPersistedState } from '../../src/shared/show/saved/library-check'
import {
  createPersistedProjectPreparer,
  preparePersistedProjects,
} from '../../src/shared/show/saved/saved-form'
import { normalizeCueProject } from '../../src/shared/show/shows'
import { category, note, song } from '../../src/shared/testing/cards'
import { compare } from '../harness/bench'

const SHOWS = 20
/**
 * `library` is built while the module loads and reads both numbers, so they have to stand above
 * it.
 */
const CARDS = 150

/** A library as it comes out of its file: without waveforms, which would only slow the copying down. */
const library: Project[] = JSON.parse(
  JSON.stringify(Array.from({ length: SHOWS }, (_, index) => makeShow(`show-${index}`))),
)

function makeShow(id: string, count = CARDS): Project {
  const categories = Array.from({ length: 6 }, (_, index) => category(`${index}`, { isStandby: index === 5 }))
  const tracks = Array.from({ length: count }, (_, index): Track => {
    const place = { categoryId: `${index % 6}`, slot: index, importedAt: 1_700_000_000_000 + index }
    // The last of every fifteen cards is a note and the first carries a marker link to the card
    // after it. A show of 150 thus has 10 notes, 140 songs and 10 links.
    if (index % 15 === 14) {
      return note(`${id}-${index}`, { ...place, noteText: '上场', noteRuns: [{ text: '上场' }] })
    }
    return song(`${id}-${index}`, {
      ...place,
      cardColor: '#42aebe',
      volumeRatio: 100,
      mediaId: index.toString(16).padStart(64, '0'),
      playbackProfile: 'an engine',
      hasPlayed: true,
      loudnessGainDb: -2,
      loudnessLufs: -12,
      loudnessTargetLufs: -14,
      loudnessTruePeakDb: -1,
      loudnessMeasuredAt: 1_700_000_000_000,
      loudnessAnalysisStatus: 'measured',
      waveformMarkers: [1, 2],
      ...(index % 15 === 0 && { waveformMarkerLinks: [{ time: 1, targetId: `${id}-${index + 1}` }] }),
    })
  })
  return { id, name: id, categories, tracks, sequential: false, sortMode: 'manual' }
}

const cards = `${SHOWS * CARDS} cards in ${SHOWS} shows`
const copy = () => void structuredClone(library)
const options = { omitCachedLevels: true }

compare({
  name: `testing ${cards}, beside copying them`,
  atMost: 1,
  rounds: 25,
  ours: () => {
    // A refusal could return early and look fast, so it fails the run.
    if (!isPersistedState({ version: 1, projects: library })) throw new Error('the library was refused')
  },
  yardstick: copy,
})

compare({
  name: `repairing ${cards}, beside copying them`,
  atMost: 1,
  rounds: 25,
  ours: () => {
    for (const project of library) {
      // The steps feed each other: the repaired show goes on to its marker links, and the tracks
      // from there to the slots.
      const { tracks } = normalizeProjectMarkerLinks(normalizeCueProject(project))
      normalizeTrackSlots(tracks)
    }
  },
  yardstick: copy,
})

compare({
  name: `the saved form of ${cards}, beside copying them`,
  atMost: 1,
  rounds: 25,
  ours: () => void preparePersistedProjects(library, options),
  yardstick: copy,
})

const prepare = createPersistedProjectPreparer()
// The first call handles the whole library outside the timing, so each round measures only what
// follows an edit.
prepare(library, options)
/**
 * Counting up gives each round a title that the preparer hasn't seen yet.
 */
let edits = 0

compare({
  name: 'the saved form after an edit to one card, beside that of the whole library',
  atMost: 0.1,
  rounds: 25,
  ours: () => {
    const [first, ...others] = library as [Project, ...Project[]]
    const edited = { ...first.tracks[0]!, title: `edit ${edits++}` } as Track
    // Only the first show, its list and its first card are new objects. The other 19 shows and 149
    // cards keep their identity.
    prepare([{ ...first, tracks: first.tracks.with(0, edited) }, ...others], options)
  },
  yardstick: () => void preparePersistedProjects(library, options),
})

const large = makeShow('large', SHOWS * CARDS)
const copyLarge = () => void structuredClone(large)
const files = Array.from({ length: 32 }, (_, index) => song(`file-${index}`))
const copies = large.tracks.slice(0, 1000).map(({ id }) => ({ sourceId: id, track: song(`copy-${id}`) }))

compare({
  name: `placing 32 imported cards in a show of ${large.tracks.length}, beside copying it`,
  atMost: 2,
  rounds: 25,
  ours: () => {
    // Card 7 lies in category 7 % 6 = 1, the same one that the import names below.
    const beside = { anchorId: large.tracks[7]!.id, placement: 'after' } as const
    insertImportedTracks(large, files, { projectId: 'large', categoryId: '1', scope: 'all', ...beside })
  },
  yardstick: copyLarge,
})

compare({
  name: `placing 1000 copies beside their cards in a show of ${large.tracks.length}, beside copying it`,
  atMost: 5,
  rounds: 25,
  ours: () => void placeTrackCopies(large, copies, { kind: 'duplicate', scope: 'all' }),
  yardstick: copyLarge,
})
