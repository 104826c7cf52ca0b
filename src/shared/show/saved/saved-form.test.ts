/*
 * Follows shows from their edited state to the form that is saved, and holds that form against the
 * library check. The first cases settle which fields are left out, the next ones when the preparer
 * may hand back its earlier answer by identity. A long sweep then puts odd values into field after
 * field and demands a result that the check accepts and that a second preparation leaves alone.
 * The rest covers the record of the whole library with its defaults, the volume and the interface
 * scales.
 */
import { describe, expect, it } from 'vitest'
import { category, frozen, note, show, song } from '../../testing/cards'
import type { AudioTrack, Project, Track } from '../records'
import { isPersistedState } from './library-check'
import {
  createPersistedProjectPreparer,
  isValidUiScale,
  makePersistedState,
  normalizeVolume,
  preparePersistedProjects,
} from './saved-form'

const levels = { waveform: [0.5], seekIndexPending: true }

// The stored identifier decides: with `mediaId` the address goes, and the levels go too if the
// option asks for it. A file in memory loses its address but keeps its levels even with the option
// on, because without `mediaId` they count as not recoverable. Likewise `originalSrc` goes only
// when `originalMediaId` is there.
it.each<[string, Partial<AudioTrack>, boolean, string[]]>([
  ['a stored file', { mediaId: 'm', ...levels }, false, ['mediaId', 'waveform', 'seekIndexPending']],
  ['a stored file, levels left out', { mediaId: 'm', ...levels }, true, ['mediaId']],
  ['a file in memory', { src: 'blob:x', ...levels }, true, ['waveform', 'seekIndexPending']],
  ['another address', { src: '/x', originalSrc: '/y' }, false, ['src', 'originalSrc']],
  [
    'a prepared copy',
    { src: '/x', originalMediaId: 'o', originalSrc: '/y' },
    false,
    ['src', 'originalMediaId'],
  ],
])('saves of %s what can’t be had again', (_, fields, omitCachedLevels, kept) => {
  const [saved] = preparePersistedProjects(frozen([show([song('a', fields)])]), { omitCachedLevels })
  // The address is taken out of the expected basic fields, so a row names `src` only where it must
  // survive.
  const plain = Object.keys(song('a', { src: undefined })).filter((field) => field !== 'src')
  expect(Object.keys(saved!.tracks[0]!).sort()).toEqual([...plain, ...kept].sort())
})

describe('the preparer', () => {
  const first = show([song('a', { mediaId: 'm' }), note('n', { noteText: 'Hi', noteRuns: [{ text: 'Hi' }] })])
  const second = show([song('b')], { id: 'second' })
  // Gives a new show, a new list and a new first card while the other cards stay the same records,
  // as an edit in the running program would.
  const edit = (card: object, project: Project = first): Project => ({
    ...project,
    tracks: project.tracks.map((track, index) => (index === 0 ? ({ ...track, ...card } as Track) : track)),
  })

  it('answers the very list as long as nothing that is saved changes', () => {
    const prepare = createPersistedProjectPreparer()
    const saved = prepare([first, second])
    expect(prepare([first, second])).toBe(saved)
    // Both versions of the card have `mediaId`, so the address is unsaved before and after and its
    // change doesn't count.
    expect(prepare([edit({ src: '/media/new' }), second])).toBe(saved)
    // The repair of a text card gives a new record, which must not look like an edit.
    expect(prepare([{ ...first, tracks: [first.tracks[0]!, { ...first.tracks[1]! }] }, second])).toBe(saved)
  })

  it('prepares only the show that changed', () => {
    const prepare = createPersistedProjectPreparer()
    const saved = prepare([first, second])
    const edited = prepare([edit({ title: 'New' }), second])
    expect(edited).not.toBe(saved)
    expect(edited[0]!.tracks[0]!.title).toBe('New')
    expect(edited[1]).toBe(saved[1])
    // Categories are compared by identity, so a new list is enough to have the show prepared
    // again.
    expect(prepare([edit({ title: 'New' }), { ...second, categories: [] }])[1]).not.toBe(saved[1])
    // Equal but not identical: the call before remembered `second` with an empty list of
    // categories, so it is prepared anew here.
    expect(prepare([second])).toEqual([saved[1]])
  })

  it('minds the levels only where they are saved', () => {
    const prepare = createPersistedProjectPreparer()
    const omit = { omitCachedLevels: true }
    const saved = prepare([first], omit)
    expect(prepare([edit(levels)], omit)).toBe(saved)
    // Changing the option clears what the preparer remembers; otherwise the answer without levels
    // would be handed out again.
    expect(prepare([edit(levels)])[0]!.tracks[0]).toMatchObject(levels)
    // Without `mediaId` the levels are saved even though the option is on.
    expect(prepare([edit({ ...levels, mediaId: undefined })], omit)[0]!.tracks[0]).toMatchObject(levels)
  })
})

describe('a single odd value', () => {
  // The keys of this record drive the sweep below, so a field missing here and in `content` is not
  // tried on a card.
  const full: AudioTrack = song('odd', {
    kind: 'audio',
    categoryId: 'x',
    cardColor: '#123456',
    note: 'Name',
    slot: 3,
    allSlot: 5,
    importedAt: 1,
    compatibilityPlayback: { version: 1, originalMediaId: 'o', mediaId: 'm' },
    lyrics: { version: 1, id: 'l', fileName: '', offsetMs: 0, lines: [{ time: 0, text: 'La' }] },
    mediaId: 'm',
    originalMediaId: 'o',
    originalSrc: '/o',
    quickPlayKey: 'KeyA',
    tagLabel: 'Tag',
    tagColor: '#123456',
    noteFontScale: 1.2,
    tagFontScale: 0.8,
    waveform: [0, 1],
    waveformDetail: { v: 1, bins: 64, peak: '' },
    waveformMarkers: [1],
    waveformMarkerLinks: [{ time: 1, targetId: 'other' }],
    timecode: { mode: 'off' },
    seekIndexPending: true,
    playbackProfile: 'p',
    error: 'e',
    hasPlayed: true,
    volumeRatio: 50,
    playbackRate: 1.5,
    preservePitch: false,
    pitchSemitones: 2,
    channelMode: 'original',
    channelCopyEnabled: true,
    monitorOutput: true,
    loudnessGainDb: 1,
    loudnessMeasurementMediaId: 'm',
    loudnessAnalysisStatus: 'measured',
    loudnessAnalysisError: 'e',
    loudnessMeasuredAt: 1,
    loudnessLufs: 1,
    loudnessTruePeakDb: 1,
    loudnessTargetLufs: 1,
    jumpToStandby: true,
    standbyCategoryId: 'x',
  })
  const content = { noteText: 'Hi', noteRuns: [{ text: 'Hi' }], noteTextColor: '#123456', programName: 'P' }
  const categories = [category('x', { isStandby: true })]
  const sheet = { ...note('sheet', { kind: 'program' }), ...content, allSlot: 7 } as Track
  // The sequence names the category "x" and the card "odd", so a bad value in that card's category
  // also puts the references of the show to the test.
  const project = frozen(
    show([full, sheet, song('other', { allSlot: 1 })], {
      categories,
      sequential: true,
      sortMode: 'manual',
      sequentialCategoryId: 'x',
      sequentialTrackIds: ['odd'],
      sequentialScopes: [{ categoryId: null }],
    }),
  )
  // Wrong in type, range or shape: 1.0001 is just past the highest peak, [2] is a list with a peak
  // too high, and [{ time: 1 }] is a list of incomplete records.
  const oddities = [
    null,
    -1,
    1.0001,
    1e9,
    Number.NaN,
    Number.POSITIVE_INFINITY,
    '',
    'odd',
    true,
    {},
    [],
    [2],
    [null],
    [{ time: 1 }],
  ]
  // The check judges the parsed text, not the object in memory: JSON drops undefined fields and
  // turns NaN and infinity into null, so a survivor would show up as it would in a file.
  const saves = (changed: object) => {
    const projects = preparePersistedProjects(frozen([changed as Project]))
    const text = JSON.stringify(projects)
    const stored = JSON.parse(text)
    expect(isPersistedState({ version: 1, projects: stored })).toBe(true)
    // What was mended once stays as it is.
    expect(JSON.stringify(preparePersistedProjects(stored))).toBe(text)
    return projects[0]!
  }
  // Found by identifier, as preparing orders the cards by their all-music cells and an odd
  // `allSlot` may move one.
  const cardOf = (saved: Project, id: string) => saved.tracks.find((track) => track.id === id)
  // The unspoilt show must pass as well, and serves as the measure for the neighbouring cards.
  const sound = saves(project)

  // Each card is also given the fields of the other kind, such as a duration on a sheet or note
  // text on a song.
  it.each([
    ['music card', 0, Object.keys({ ...full, ...content })],
    ['text card', 1, Object.keys({ ...full, ...sheet })],
  ])('in a %s never keeps the library from being saved', (_, position, fields) => {
    // The identifier is left out because the card rules don't mend it, while the check refuses an
    // empty or repeated one.
    for (const field of fields.filter((name) => name !== 'id')) {
      for (const oddity of [undefined, ...oddities]) {
        const odd = { ...project.tracks[position]!, [field]: oddity } as Track
        const saved = saves({ ...project, tracks: project.tracks.with(position, odd) })
        expect(cardOf(saved, 'other')).toEqual(cardOf(sound, 'other'))
        // The odd card must be mended, not dropped.
        expect(saved.tracks).toHaveLength(3)
      }
    }
  })

  it('in a show or category doesn’t either', () => {
    for (const oddity of [undefined, ...oddities]) {
      for (const field of [
        'name',
        'sequential',
        'sortMode',
        'sequentialCategoryId',
        'sequentialTrackIds',
        'sequentialScopes',
        'syncMirror',
        'keptWriting',
      ]) {
        expect(saves({ ...project, [field]: oddity }).tracks).toEqual(sound.tracks)
      }
      for (const field of ['name', 'color', 'isStandby']) {
        const saved = saves({ ...project, categories: [{ ...categories[0]!, [field]: oddity }] })
        // Only the neighbour is compared, since an odd `isStandby` may cost the first card its
        // standby room.
        expect(cardOf(saved, 'other')).toEqual(cardOf(sound, 'other'))
      }
    }
  })
})

it('makes the record of the whole library', () => {
  const workspace = {
    activeProjectId: 'show',
    activeCategoryId: null,
    selectedId: 'a',
    volume: 84,
    outputDeviceId: 'default',
    uiScale: 100,
  }
  const state = makePersistedState([show([song('a')])], workspace)
  expect(state).toMatchObject({ version: 1, ...workspace, columns: 3, gridRows: 3 })
  expect(state).not.toHaveProperty('shortcuts')
  const preparedProjects = preparePersistedProjects([])
  expect(makePersistedState([], { ...workspace, columns: 5 }, { preparedProjects })).toMatchObject({
    columns: 5,
  })
  // Prepared shows are taken over as the very list, without a second preparation.
  expect(makePersistedState([], workspace, { preparedProjects }).projects).toBe(preparedProjects)
})

// Text is read as a number and rounded, and numbers out of range are clamped. Null must give the
// fallback, although Number(null) would be 0.
it.each([
  ['55.6', 56],
  [-5, 0],
  [250, 100],
  [undefined, 84],
  [null, 84],
  ['loud', 84],
])('reads the volume %s as %d', (value, volume) => {
  expect(normalizeVolume(value)).toBe(volume)
})

// 105 lies between two steps, and "100" is refused because the lookup doesn't convert text.
it('knows the interface scales', () => {
  expect([115, 175, 105, '100'].map(isValidUiScale)).toEqual([true, true, false, false])
})
