import { isNoteTrack, type Project, type Track } from '#shared/show/records'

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

const SINGLE_OPTION_KEYS = [
  ...['kind', 'cardColor', 'allSlot', 'waveform', 'waveformDetail', 'seekIndexPending', 'hasPlayed'],
  ...['error', 'playbackProfile', 'playbackRate', 'preservePitch', 'pitchSemitones', 'channelMode'],
]

const LOUDNESS_KEYS = [
  ...['loudnessGainDb', 'loudnessMeasurementMediaId', 'loudnessAnalysisStatus', 'loudnessAnalysisError'],
  ...['loudnessMeasuredAt', 'loudnessLufs', 'loudnessTruePeakDb', 'loudnessTargetLufs'],
]

const STANDBY_KEYS = ['jumpToStandby', 'standbyCategoryId']

export const CORE_AUDIO_OPTION_KEYS = [...SINGLE_OPTION_KEYS, ...LOUDNESS_KEYS, ...STANDBY_KEYS, ...TEXT_KEYS]

/** Options that only have a meaning together are taken or refused together. */
export const AUDIO_OPTION_GROUPS: readonly (readonly string[])[] = [
  LOUDNESS_KEYS,
  TEXT_KEYS,
  STANDBY_KEYS,
  ...SINGLE_OPTION_KEYS.map((field) => [field]),
]

const CORE_TRACK_KEYS = [...BASE_AUDIO_KEYS, ...CORE_AUDIO_OPTION_KEYS]

/** Of a show, beside its core. */
export const CURRENT_PROJECT_EXTENSION_KEYS = ['sequentialTrackIds', 'sequentialScopes'] as const

/** Of a card, beside its core. */
const CURRENT_TRACK_EXTENSION_KEYS = [
  ...['timecode', 'lyrics', 'compatibilityPlayback', 'waveformMarkers', 'waveformMarkerLinks'],
  ...['channelCopyEnabled', 'tagLabel', 'tagColor', 'noteFontScale', 'tagFontScale'],
]

/** The files of a card, and what only this computer can do with them. */
export const MEDIA_FIELDS = ['mediaId', 'originalMediaId', 'src', 'originalSrc', 'monitorOutput']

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

/** The card with what every release knows of its kind. */
export const coreCard = (card: Track): Track =>
  pickFields(card, isNoteTrack(card) ? CORE_CUE_KEYS : CORE_TRACK_KEYS)

const SUPPORTED_PROJECT_KEYS = [...CORE_PROJECT_KEYS, ...CURRENT_PROJECT_EXTENSION_KEYS]
const SUPPORTED_TRACK_KEYS = {
  audio: [...CORE_TRACK_KEYS, ...CURRENT_TRACK_EXTENSION_KEYS],
  note: [...CORE_CUE_KEYS, 'stageAssistantAutoSend'],
  program: CORE_CUE_KEYS,
}

/**
 * The shows with the fields that this release knows. What a later one has written never enters the library, from
 * where it would go into the next package.
 */
export const supportedProjectContent = (projects: readonly Project[]): readonly Project[] =>
  projects.map((project) => ({
    ...pickFields(project, SUPPORTED_PROJECT_KEYS),
    categories: project.categories.map((category) => pickFields(category, CORE_CATEGORY_KEYS)),
    tracks: project.tracks.map((card) => pickFields(card, SUPPORTED_TRACK_KEYS[card.kind ?? 'audio'])),
  }))
