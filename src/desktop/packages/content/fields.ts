import { isNoteTrack, type Project, SORT_MODES } from '#shared/show/records'

/**
 * What every release since the first knows of a show. These lists never grow: a field added since then
 * travels in an extension of the package.
 */
export const CORE_PROJECT_KEYS = ['id', 'name', 'sequential', 'sortMode', 'sequentialCategoryId'] as const

export const CORE_CATEGORY_KEYS = ['id', 'name', 'color', 'isStandby'] as const

export const BASE_AUDIO_KEYS = [
  ...['id', 'title', 'fileName', 'format', 'duration', 'categoryId', 'color', 'loop', 'solo', 'fadeIn'],
  ...['fadeOut', 'cueIn', 'cueOut', 'note', 'status', 'mediaId', 'originalMediaId', 'slot', 'importedAt'],
  ...['quickPlayKey', 'volumeRatio'],
]

const TEXT_KEYS = [
  ...['noteText', 'noteRuns', 'noteFontSize', 'noteTextColor', 'programName', 'programBackground'],
  ...['noteTextAlign', 'noteFontFamily', 'noteFontWeight', 'noteItalic', 'noteContentVersion'],
]

export const CORE_AUDIO_OPTION_KEYS = [
  ...['kind', 'cardColor', 'allSlot', 'waveform', 'waveformDetail', 'seekIndexPending', 'hasPlayed'],
  ...['error', 'playbackProfile', 'playbackRate', 'preservePitch', 'pitchSemitones', 'channelMode'],
  ...['loudnessGainDb', 'loudnessMeasurementMediaId', 'loudnessAnalysisStatus', 'loudnessAnalysisError'],
  ...['loudnessMeasuredAt', 'loudnessLufs', 'loudnessTruePeakDb', 'loudnessTargetLufs'],
  ...['jumpToStandby', 'standbyCategoryId', ...TEXT_KEYS],
]

export const CORE_TRACK_KEYS = [...BASE_AUDIO_KEYS, ...CORE_AUDIO_OPTION_KEYS]

export const CORE_CUE_KEYS = [
  ...['id', 'kind', 'title', 'fileName', 'format', 'duration', 'categoryId', 'color', 'loop', 'solo'],
  ...['fadeIn', 'fadeOut', 'cueIn', 'cueOut', 'status', 'slot', 'allSlot', 'importedAt', 'note'],
  ...['cardColor', ...TEXT_KEYS],
]

/** The fields of the record that are named, as far as it has them. */
export function pickFields<T extends object>(record: T, names: readonly string[]): T {
  const fields = record as Readonly<Record<string, unknown>>
  const picked = names.flatMap((name) => (Object.hasOwn(fields, name) ? [[name, fields[name]]] : []))
  return Object.fromEntries(picked) as T
}

/** The show with what every release knows of it. */
export function coreProject(project: Project): Project {
  const core = pickFields(project, CORE_PROJECT_KEYS)
  return {
    ...core,
    // An older release would play all cards of the view in order, not only the chosen ones.
    ...(project.sequentialTrackIds && { sequential: false }),
    ...(core.sortMode && !SORT_MODES.includes(core.sortMode) && { sortMode: 'manual' }),
    categories: project.categories.map((category) => pickFields(category, CORE_CATEGORY_KEYS)),
    tracks: project.tracks.map((card) =>
      pickFields(card, isNoteTrack(card) ? CORE_CUE_KEYS : CORE_TRACK_KEYS),
    ),
  }
}
