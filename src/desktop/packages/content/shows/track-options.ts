import { normalizeLyrics } from '#shared/lyrics/document'
import { hasValidCompatibilityPlayback } from '#shared/media/compatibility'
import { MAX_PROJECTS } from '#shared/packages/records'
import { isCardColor, normalizeTrackFontScale, validTagLabel } from '#shared/show/card-fields'
import { isFiniteNumber, isFlag } from '#shared/show/field-rules'
import { normalizeProjectMarkerLinks } from '#shared/show/markers/marker-links'
import { isTimeWithin } from '#shared/show/markers/markers'
import {
  type AudioTrack,
  type CompatibilityPlayback,
  isAudioTrack,
  MAX_WAVEFORM_MARKERS,
  type Project,
  type Track,
  type TrackTimecodePolicy,
} from '#shared/show/records'
import { isRecord, patched } from '#shared/values'
import { t } from '../../../text/localization'
import { distinctEntries, type Entry, extensionOf } from '../outside-data'

export const TRACK_OPTIONS_EXTENSION = 'ombrixlive.track-options'

interface TrackOptionsExtension {
  readonly version: 1
  readonly projects: readonly { readonly id: string; readonly tracks: readonly Entry[] }[]
}

/** An option of a card that came after the core of the format. */
interface CardOption {
  readonly field: keyof Track
  /** The value as it is carried: undefined for an unusable one, null for what a card has without any. */
  readonly read: (value: unknown, card: Track) => unknown
  /** Why a card with an unusable value isn't exported; without it the value alone stays behind. */
  readonly refusal?: string
}

const START = /^([01]\d|2[0-3]):[0-5]\d:[0-5]\d[:;][0-2]\d$/

/** What can't be read switches the start by timecode off: a card must not start at a wrong time. */
function portableTimecode(value: unknown): TrackTimecodePolicy | null {
  if (value === null || (isRecord(value) && value.mode === 'inherit')) return null
  const start = isRecord(value) && value.mode === 'custom' ? String(value.start).trim() : ''
  return START.test(start) ? { mode: 'custom', start } : { mode: 'off' }
}

function compatiblePlayback(value: unknown, card: Track): CompatibilityPlayback | undefined {
  const proof = value as CompatibilityPlayback
  if (!hasValidCompatibilityPlayback({ ...(card as AudioTrack), compatibilityPlayback: proof }))
    return undefined
  const { originalMediaId, mediaId } = proof
  return { version: 1, originalMediaId, mediaId }
}

/** All of them or none: a list with one wrong time may have been made for another file. */
function normalizedMarkers(value: unknown, { duration }: Track): number[] | undefined {
  const isSound =
    Array.isArray(value) &&
    value.length <= MAX_WAVEFORM_MARKERS &&
    isFiniteNumber(duration) &&
    value.every((time) => isTimeWithin(time, duration))
  return isSound ? [...new Set(value)].sort((a, b) => a - b) : undefined
}

const when =
  (accepts: (value: unknown) => boolean) =>
  (value: unknown): unknown =>
    accepts(value) ? value : undefined

const fontScale = (value: unknown) => (value === 1 ? null : normalizeTrackFontScale(value))

const MUSIC_OPTIONS: readonly CardOption[] = [
  { field: 'timecode', read: portableTimecode },
  // The rules of the whole show decide about them.
  { field: 'waveformMarkerLinks', read: when(Array.isArray) },
  { field: 'lyrics', read: normalizeLyrics },
  { field: 'compatibilityPlayback', read: compatiblePlayback },
  { field: 'waveformMarkers', read: normalizedMarkers, refusal: '演出包中的波形标记无效' },
  { field: 'channelCopyEnabled', read: when(isFlag), refusal: '演出包中的智能双声道设置无效' },
  { field: 'tagLabel', read: when(validTagLabel), refusal: '演出包中的标签标记无效' },
  { field: 'tagColor', read: when(isCardColor), refusal: '演出包中的标签颜色无效' },
  { field: 'noteFontScale', read: fontScale },
  { field: 'tagFontScale', read: fontScale },
]

const OPTIONS = {
  audio: MUSIC_OPTIONS,
  note: [{ field: 'stageAssistantAutoSend', read: when(isFlag) }],
  program: [],
} satisfies Record<string, readonly CardOption[]>

const optionsOf = ({ kind }: Track): readonly CardOption[] => OPTIONS[kind ?? 'audio']

/** The options of all cards; fails in words at one that the package can't carry. */
export function encodeTrackOptions(projects: readonly Project[]): TrackOptionsExtension | undefined {
  const records = projects.flatMap((project) => {
    const tracks = normalizeProjectMarkerLinks(project).tracks.flatMap((card) => {
      const options = portableOptions(card)
      return options.length > 0 ? [{ id: card.id, ...Object.fromEntries(options) }] : []
    })
    return tracks.length > 0 ? [{ id: project.id, tracks }] : []
  })
  return records.length > 0 ? { version: 1, projects: records } : undefined
}

const portableOptions = (card: Track): (readonly [string, unknown])[] =>
  optionsOf(card).flatMap(({ field, read, refusal }) => {
    if (card[field] === undefined) return []
    const value = read(card[field], card)
    if (value === undefined && refusal) throw new Error(t(refusal))
    return value === undefined || value === null ? [] : [[field, value] as const]
  })

/** The shows with the options that the extension has for their cards; what doesn't fit is left out by itself. */
export function restoreTrackOptions(
  projects: readonly Project[],
  extensions: Entry | undefined,
): readonly Project[] {
  const given = extensionOf(extensions, TRACK_OPTIONS_EXTENSION)?.projects
  const records = Array.isArray(given) && given.length <= MAX_PROJECTS ? given : []
  const byShow = distinctEntries(records, ({ id }) => id)
  return projects.map((project) => {
    const entries = byShow.get(project.id)?.tracks
    const isSound = Array.isArray(entries) && entries.length <= project.tracks.length
    const byCard = distinctEntries(isSound ? entries : [], ({ id }) => id)
    const tracks = project.tracks.map((card) => withOptions(coreOptions(card), byCard.get(card.id)))
    return normalizeProjectMarkerLinks({ ...project, tracks })
  })
}

/** The card without the options that only the extension may bring, whatever stands in the core. */
function coreOptions(card: Track): Track {
  const { waveformMarkers, noteFontScale, tagFontScale } = card
  const isAudio = isAudioTrack(card)
  return patched<AudioTrack>(card as AudioTrack, {
    compatibilityPlayback: undefined,
    lyrics: undefined,
    timecode: undefined,
    waveformMarkerLinks: undefined,
    waveformMarkers: isAudio ? normalizedMarkers(waveformMarkers, card) : undefined,
    noteFontScale: isAudio ? normalizeTrackFontScale(noteFontScale) : undefined,
    tagFontScale: isAudio ? normalizeTrackFontScale(tagFontScale) : undefined,
  })
}

function withOptions(card: Track, entry: Entry | undefined): Track {
  const patch = optionsOf(card).flatMap(({ field, read }) => {
    const value = entry?.[field] === undefined ? undefined : read(entry[field], card)
    return value === undefined ? [] : [[field, value ?? undefined]]
  })
  return patched<Track>(card, Object.fromEntries(patch))
}
