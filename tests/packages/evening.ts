/*
 * Fills a data folder with one rich show: music with cues, markers and lyrics, text cards, a
 * standby category, a sequence, effects and a schedule. The music is first stored by the shared
 * helper, then the saved state is read back, extended and written again. The ids tie the parts
 * together, so a renamed card or category has to be renamed wherever it is referred to.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AudioTrack, PersistedState, Track } from '../../src/shared/show/records'
import { note } from '../../src/shared/testing/cards'
import { lyrics } from '../../src/shared/testing/lyrics'
import { prepareShow, type ToneCard, writePreferences } from '../harness/library'

/**
 * The spread objects only group the fields; no key occurs twice within a card, so their order has
 * no effect. The first card must stay first, as the measurement below goes to it, and its marker
 * at 9 seconds leads to card-2.
 */
const MUSIC: readonly ToneCard[] = [
  {
    ...{ id: 'card-1', name: '开场', hertz: 400, seconds: 20, categoryId: 'act', cueIn: 2, fadeOut: 3 },
    ...{ quickPlayKey: 'KeyQ', volumeRatio: 80, playbackRate: 1.25, channelMode: 'left-to-both' },
    ...{ tagLabel: '主持', tagColor: '#426eaf', lyrics: lyrics('words') },
    ...{ waveformMarkers: [4, 9], waveformMarkerLinks: [{ time: 9, targetId: 'card-2' }] },
  },
  {
    ...{ id: 'card-2', name: '谢幕', hertz: 900, seconds: 20, categoryId: 'act' },
    ...{ jumpToStandby: true, standbyCategoryId: 'room' },
  },
  { id: 'card-3', name: '候场', hertz: 600, seconds: 20, categoryId: 'room' },
]

/**
 * The patch is spread last, so it wins over the text and its red run.
 */
const textCard = (id: string, text: string, patch: object): Track =>
  note(id, { noteText: text, noteRuns: [{ text, color: '#ff0000' }], ...patch })

const TEXTS: readonly Track[] = [
  textCard('card-4', '灯光', { slot: 4, stageAssistantAutoSend: true }),
  textCard('card-5', '第一幕', { slot: 5, kind: 'program', programName: '节目单' }),
]

/**
 * The measurement names the medium it was made of. That id is taken from the saved track, so this
 * can only be applied once the music is stored.
 */
const measured = ({ mediaId }: Track): Partial<AudioTrack> => ({
  ...{ loudnessGainDb: 3, loudnessMeasurementMediaId: mediaId, loudnessAnalysisStatus: 'measured' },
  ...{ loudnessLufs: -19, loudnessTruePeakDb: -6, loudnessTargetLufs: -16, loudnessMeasuredAt: 1 },
})

/** A show that uses whatever a show can have, in the data folder of a computer that is set up for it. */
export async function prepareEvening(folder: string): Promise<void> {
  await prepareShow(folder, MUSIC, {
    categories: [
      { id: 'act', name: '第一幕', color: '#11a99a' },
      { id: 'room', name: '候场室', color: '#ef8b48', isStandby: true },
    ],
    ...{ sequential: true, sequentialCategoryId: 'act', sequentialTrackIds: ['card-1', 'card-2'] },
    sequentialScopes: [{ categoryId: 'room' }],
  })
  // Read back because the helper has written the tracks with their media ids. Only the first
  // project is kept, with its first track measured and the text cards added at the end.
  const state = join(folder, 'state.json')
  const { data }: { data: PersistedState } = JSON.parse(await readFile(state, 'utf8'))
  const [opening, ...others] = data.projects[0]!.tracks
  const tracks = [{ ...opening, ...measured(opening!) }, ...others, ...TEXTS]
  const projects = [{ ...data.projects[0], tracks }]
  const library = { ...data, projects, columns: 4, shortcuts: { next: 'Mod+KeyN' } }
  await writeFile(state, JSON.stringify({ version: 1, data: library }))
  await writePreferences(folder, { theme: 'graphite', libraryView: 'list' })
  // The key becomes part of the file name, so 'schedule' goes to pro-settings-schedule.json.
  const store = (key: string, document: object) =>
    writeFile(join(folder, `pro-settings-${key}.json`), JSON.stringify(document))
  await store('outputFx', { enabled: true, compressor: { enabled: true, ratio: 4 } })
  // Points to the project and the first card by their ids, which have to exist in the library
  // written above.
  const rule = { id: 'schedule-1', enabled: true, time: '19:30:00', projectId: 'show', trackId: 'card-1' }
  await store('schedule', { enabled: true, rules: [rule] })
}
