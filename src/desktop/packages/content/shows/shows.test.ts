/*
 * Checks how shows are written into the package and read back. Some tests send a show through
 * encoding, a JSON copy and decoding, while others hand a made-up extension record to the
 * restoring step and look at what it lets through. Together they hold two rules: what the core
 * can't carry travels in an extension and returns to its place, and a value that doesn't fit never
 * damages the show it was meant for.
 */
import { expect, test } from 'vitest'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { category, note, show, song } from '#shared/testing/cards'
import { lyrics } from '#shared/testing/lyrics'
import { projectValidator } from '../../format/check-manifest'
import type { ShowPackageMedia } from '../../format/manifest'
import { decodeContent } from '../decode'
import { encodeContent, type ManifestContent } from '../encode'
import { restoreProjectContent } from './join'
import { encodeProjectContent, PROJECT_CONTENT_EXTENSION } from './split'
import { TRACK_OPTIONS_EXTENSION } from './track-options'

const ids = ['a', 'b', 'c'].map((digit) => digit.repeat(64))
const media: ShowPackageMedia[] = ids.map((mediaId, at) => ({
  mediaId,
  entry: `media/000${at + 1}.mp3`,
  fileName: 'x.mp3',
  size: 1,
}))
/**
 * The patch is spread last, so a test can replace even the media file and the category.
 */
const card = (id: string, patch: Partial<AudioTrack> = {}) =>
  song(id, { src: undefined, mediaId: ids[0]!, categoryId: 'one', ...patch })

/** What arrives on the other computer. */
const travelled = <T>(value: T): T => JSON.parse(JSON.stringify(value))
/**
 * The JSON copy drops undefined fields and shared references, so the decoder sees only what a real
 * package could hold.
 */
const decode = (content: ManifestContent) =>
  decodeContent(travelled(content), { validateProject: projectValidator(media) }).projects

const words = lyrics('l1')

/**
 * The parts depend on each other: the marker link at 2 needs the marker at 2 and the card b, and
 * the compatibility record of b repeats both media ids of its card. Changing one side alone would
 * make the values unusable on reading.
 */
const full = show(
  [
    card('a', {
      ...{
        quickPlayKey: 'KeyQ',
        volumeRatio: 80,
        playbackRate: 1.5,
        channelMode: 'left-to-both',
        lyrics: words,
      },
      ...{ waveformMarkers: [1, 2], waveformMarkerLinks: [{ time: 2, targetId: 'b' }] },
      ...{ tagLabel: 'Tag', tagColor: '#aabbcc', noteFontScale: 1.2, channelCopyEnabled: true },
      timecode: { mode: 'custom', start: '01:00:00:00' },
    }),
    note('sheet', { kind: 'program', programName: 'Act 1' } as Partial<Track> as object),
    card('b', {
      ...{ jumpToStandby: true, standbyCategoryId: 'room' },
      ...{ mediaId: ids[1]!, originalMediaId: ids[2]! },
      compatibilityPlayback: { version: 1, originalMediaId: ids[2]!, mediaId: ids[1]! },
    }),
    note('n', { noteText: 'Go', noteRuns: [{ text: 'Go' }], stageAssistantAutoSend: true }),
    card('c', { categoryId: 'room' }),
  ],
  {
    categories: [category('one'), category('room', { isStandby: true })],
    ...{ sequential: true, sequentialCategoryId: 'one', sequentialTrackIds: ['a', 'b'] },
    sequentialScopes: [{ categoryId: 'room' }],
  },
)

test('a show comes back with all that it has, and older releases read a core that they know', () => {
  const content = encodeContent({ projects: [full] }, media)
  expect(decode(content)).toEqual([travelled(full)])
  const [core] = content.projects
  // The flag is false although the show plays in order, because only a and b do so; the true value
  // travels as `sequentialEnabled`. All five cards must still be in the core, as the array is
  // matched by length too.
  expect(core).toMatchObject({
    sequential: false,
    tracks: [{ quickPlayKey: 'KeyQ', playbackRate: 1.5 }, {}, {}, {}, {}],
  })
  // `toMatchObject` overlooks additional fields, so their absence has to be checked by name.
  for (const field of ['sequentialTrackIds', 'sequentialScopes']) expect(core).not.toHaveProperty(field)
  for (const field of ['lyrics', 'waveformMarkers', 'tagLabel'])
    expect(core!.tracks[0]).not.toHaveProperty(field)
  // A show with nothing beyond the core gets no empty extension.
  expect(encodeContent({ projects: [show([card('a')])] }, media)).not.toHaveProperty('extensions')
})

test('what the reader of an older release refuses travels beside the core, and returns to its place', () => {
  // Stands in for an older reader. It refuses the program card and any playback rate, so the whole
  // show fails and is tried card by card.
  const strict = (project: Project) => {
    for (const one of project.tracks) {
      if (one.kind === 'program' || one.playbackRate || one.title === 'refused') throw new Error('unknown')
    }
  }
  const { projects, extension } = encodeProjectContent([full], media, strict)
  // The program card can't be reduced to a simpler one, so it leaves the core and is recorded as a
  // cue with index 1.
  expect(projects[0]!.tracks.map(({ id }) => id)).toEqual(['a', 'b', 'n', 'c'])
  // Options are tried one at a time, so a loses only its rate of 1.5 and keeps the key and the
  // channel mode beside it.
  expect(projects[0]!.tracks[0]).toMatchObject({ quickPlayKey: 'KeyQ', channelMode: 'left-to-both' })
  expect(projects[0]!.tracks[0]).not.toHaveProperty('playbackRate')
  const [restored] = decode({ projects, extensions: { [PROJECT_CONTENT_EXTENSION]: extension } })
  expect(restored!.tracks.map(({ id }) => id)).toEqual(['a', 'sheet', 'b', 'n', 'c'])
  expect(restored!.tracks[0]).toMatchObject({ playbackRate: 1.5 })
  // The title belongs to the base of a card, which is checked without catching the error, so the
  // refusal reaches the caller.
  const hopeless = show([card('x', { title: 'refused' })])
  expect(() => encodeProjectContent([hopeless], media, strict)).toThrow('unknown')
})

/**
 * Card b goes on into the room, which is why a record may not turn that category into an ordinary
 * one.
 */
const core = show([card('a'), card('b', { categoryId: 'room', standbyCategoryId: 'room' })], {
  categories: [category('one'), category('room', { isStandby: true })],
})
/**
 * The record is spread last, so a case can also replace the id and the index that bind it to its
 * show.
 */
const restore = (record: object, projects = [core]) =>
  restoreProjectContent(
    projects,
    { [PROJECT_CONTENT_EXTENSION]: { version: 1, projects: [{ id: 'show', index: 0, ...record }] } },
    { validateProject: projectValidator(media) },
  )[0]!
/**
 * The patch changes the card, not its position: `cue(0, { id: 'a' })` still asks for place 0.
 */
const cue = (index: number, patch: object = {}) => ({ index, track: { ...note(`n${index}`), ...patch } })

// A record falls as a unit: the media id takes the playback rate beside it down too, and of two
// entries for one card or one place neither wins, not even the first.
test.each<[string, object]>([
  ['of another show', { id: 'other', options: { sequentialCategoryId: 'one' } }],
  ['out of the list', { index: 1, options: { sequentialCategoryId: 'one' } }],
  ['with a media file', { tracks: [{ id: 'a', options: { mediaId: ids[1], playbackRate: 2 } }] }],
  ['that closes a room into which a card goes on', { categories: [{ id: 'room', isStandby: false }] }],
  [
    'that names a card twice',
    { tracks: [1, 2].map((playbackRate) => ({ id: 'a', options: { playbackRate } })) },
  ],
  ['with a taken card', { cues: [cue(0, { id: 'a' })] }],
  ['with a text card that has a key', { cues: [cue(0, { quickPlayKey: 'KeyQ' })] }],
  ['with a text card in no category of the show', { cues: [cue(0, { categoryId: 'gone' })] }],
  ['with music among the text cards', { cues: [{ index: 0, track: card('new') }] }],
  ['with two cards at one place', { cues: [cue(0), cue(0, { id: 'other' })] }],
])('a record %s changes nothing', (_, record) => expect(restore(record)).toEqual(core))

test('of a card’s options those are taken that are sound, but loudness only as a whole', () => {
  const options = {
    ...{ kind: 'note', playbackRate: 1.5, channelMode: 'surround', future: 1 },
    ...{ loudnessGainDb: 3, loudnessAnalysisStatus: 'unheard of' },
  }
  // Of six options only the rate stays. The gain of 3 would need a known analysis status beside
  // it.
  expect(restore({ tracks: [{ id: 'a', options }] }).tracks[0]).toEqual({ ...card('a'), playbackRate: 1.5 })
})

test('refused text cards leave no gap', () => {
  // The card for place 1 is refused. The others keep places 0, 3 and 4, and a and b move up into 1
  // and 2.
  const cues = [cue(0), cue(1, { duration: 5 }), cue(3), cue(4)]
  expect(restore({ cues }).tracks.map(({ id }) => id)).toEqual(['n0', 'a', 'b', 'n3', 'n4'])
})

/**
 * `options` come by the extension, `inline` stands in the core card itself, so a case can set one
 * against the other.
 */
const withOptions = (options: object, inline: Partial<AudioTrack> = {}) =>
  decode({
    projects: [show([card('a', inline)])],
    extensions: {
      [TRACK_OPTIONS_EXTENSION]: {
        version: 1,
        projects: [{ id: 'show', tracks: [{ id: 'a', ...options }] }],
      },
    },
  })[0]!.tracks[0]!

// An unusable option leaves the inline value alone: [1, 61] is dropped whole for the time past the
// end, and [5] stays. A font scale of 1 means the default and clears the inline 1.2. An unreadable
// timecode such as hour 24 becomes off instead of being dropped. Lyrics and timecode count only
// when the extension brings them, so inline ones vanish.
test.each<[given: object, kept: object, inline?: Partial<AudioTrack>]>([
  [
    { timecode: { mode: 'custom', start: ' 23:59:59;29 ' } },
    { timecode: { mode: 'custom', start: '23:59:59;29' } },
  ],
  [{ timecode: { mode: 'custom', start: '24:00:00:00' } }, { timecode: { mode: 'off' } }],
  [{ timecode: { mode: 'inherit' } }, {}],
  [{ waveformMarkers: [3, 1, 3] }, { waveformMarkers: [1, 3] }],
  [
    { waveformMarkers: [1, 61], tagLabel: 'x' },
    { tagLabel: 'x', waveformMarkers: [5] },
    { waveformMarkers: [5] },
  ],
  [{ noteFontScale: 1, tagFontScale: 2 }, { tagFontScale: 1.5 }, { noteFontScale: 1.2, tagFontScale: 1.5 }],
  [{ compatibilityPlayback: { version: 1, originalMediaId: ids[1], mediaId: ids[0] } }, {}],
  [{}, {}, { lyrics: words, timecode: { mode: 'off' }, waveformMarkers: [70] }],
  [{ lyrics: { version: 7 }, channelCopyEnabled: 1, tagColor: 'red', future: 1 }, {}],
])('the options %j give %j', (given, kept, inline) => {
  expect(withOptions(given, inline)).toEqual({ ...travelled(card('a')), ...kept })
})

// The same values that reading drops quietly stop an export, since these options have a refusal
// text.
test.each<[Partial<AudioTrack>, string]>([
  [{ waveformMarkers: [61] }, '波形标记'],
  [{ waveformMarkers: Array.from({ length: 513 }, (_, at) => at / 10) }, '波形标记'],
  [{ tagLabel: 'a\nb' }, '标签标记'],
])('a card with %j is not exported', (patch, message) => {
  expect(() => encodeContent({ projects: [show([card('a', patch)])] }, media)).toThrow(message)
})

test('fields of a later release never enter the library', () => {
  const later = { ...full, future: 1, tracks: full.tracks.map((one) => ({ ...one, future: 1 })) }
  const [read] = decode(encodeContent({ projects: [later] }, media))
  // This way skips the encoder, so the decoder alone has to remove the unknown fields.
  const inline = decode({ projects: [later] })[0]!
  for (const record of [read, inline, ...read!.tracks, ...inline.tracks]) {
    expect(record).not.toHaveProperty('future')
  }
  // Without this count, the loop would also pass if the cards had been thrown away with their
  // unknown field.
  expect(inline.tracks.filter(isAudioTrack)).toHaveLength(3)
})
