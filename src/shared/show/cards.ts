import { patched } from '../values'
import { isCardColor, normalizeTagLabel, normalizeTrackFontScale, validTagLabel } from './card-fields'
import { isFlag, oneOf } from './field-rules'
import {
  type AudioFields,
  type AudioTrack,
  type Category,
  CHANNEL_MODES,
  isNoteTrack,
  type TextTrack,
  type Track,
} from './records'
import { normalizeNoteContent } from './text-content'

/** A text card about to be made: the normaliser fills in the rest. */
export type TextTrackDraft = Pick<TextTrack, 'id' | 'kind' | 'categoryId' | 'color'> & Partial<TextTrack>

/** What every text card holds of the fields of music: nothing, or the value of silence. */
const SILENT: Readonly<Record<keyof AudioFields, undefined>> & Partial<TextTrack> = {
  fileName: '',
  format: '',
  duration: 0,
  status: 'ready',
  loop: false,
  solo: false,
  fadeIn: 0,
  fadeOut: 0,
  cueIn: 0,
  cueOut: 0,
  mediaId: undefined,
  src: undefined,
  originalMediaId: undefined,
  originalSrc: undefined,
  quickPlayKey: undefined,
  tagLabel: undefined,
  tagColor: undefined,
  noteFontScale: undefined,
  tagFontScale: undefined,
  waveform: undefined,
  waveformDetail: undefined,
  waveformMarkers: undefined,
  waveformMarkerLinks: undefined,
  timecode: undefined,
  seekIndexPending: undefined,
  playbackProfile: undefined,
  error: undefined,
  hasPlayed: undefined,
  volumeRatio: undefined,
  playbackRate: undefined,
  preservePitch: undefined,
  pitchSemitones: undefined,
  channelMode: undefined,
  channelCopyEnabled: undefined,
  monitorOutput: undefined,
  loudnessGainDb: undefined,
  loudnessMeasurementMediaId: undefined,
  loudnessAnalysisStatus: undefined,
  loudnessAnalysisError: undefined,
  loudnessMeasuredAt: undefined,
  loudnessLufs: undefined,
  loudnessTruePeakDb: undefined,
  loudnessTargetLufs: undefined,
  jumpToStandby: undefined,
  standbyCategoryId: undefined,
}

const isChannelMode = oneOf(CHANNEL_MODES)

function valid<Value>(value: Value, accepts: (value: unknown) => boolean): Value | undefined {
  return accepts(value) ? value : undefined
}

/**
 * Gives a card the field set of its kind and repairs what it holds in a wrong form.
 * A sound music card is the answer itself; a text card always comes back as a new record.
 */
export function normalizeNoteTrack(card: Track | TextTrackDraft): Track {
  return card.kind === 'note' || card.kind === 'program' ? normalizeTextCard(card) : normalizeAudioCard(card)
}

function normalizeTextCard(card: TextTrack | TextTrackDraft): TextTrack {
  const text = card as TextTrack
  const repaired = patched<TextTrack>(patched<TextTrack>(text, SILENT), {
    ...normalizeNoteContent(text),
    stageAssistantAutoSend: text.kind === 'note' ? valid(text.stageAssistantAutoSend, isFlag) : undefined,
    cardColor: valid(text.cardColor, isCardColor),
  } as Partial<TextTrack>)
  return { ...repaired }
}

function normalizeAudioCard(card: AudioTrack): AudioTrack {
  return patched<AudioTrack>(card, {
    stageAssistantAutoSend: undefined,
    channelMode: valid(card.channelMode, isChannelMode),
    monitorOutput: valid(card.monitorOutput, isFlag),
    channelCopyEnabled: valid(card.channelCopyEnabled, isFlag),
    tagLabel: valid(card.tagLabel, validTagLabel) ?? (normalizeTagLabel(card.tagLabel) || undefined),
    tagColor: valid(card.tagColor, isCardColor),
    noteFontScale: normalizeTrackFontScale(card.noteFontScale),
    tagFontScale: normalizeTrackFontScale(card.tagFontScale),
  })
}

/** The identifiers of a show's standby rooms. */
export function standbyRooms(categories: readonly Category[]): ReadonlySet<string> {
  return new Set(categories.filter((category) => category.isStandby === true).map(({ id }) => id))
}

/**
 * Binds a card that jumps to standby to its room: the named one, or the only one. A card without such a
 * room stops jumping, even where another room exists: the operator chose that one for a reason.
 */
export function normalizeStandbyTargetIds(card: Track, rooms: ReadonlySet<string>): Track {
  if (isNoteTrack(card)) return normalizeNoteTrack(card)
  if (card.jumpToStandby !== true) return patched<AudioTrack>(card, { standbyCategoryId: undefined })
  const [only] = rooms
  const room = card.standbyCategoryId ?? (rooms.size === 1 ? only : undefined)
  return room !== undefined && rooms.has(room)
    ? patched<AudioTrack>(card, { standbyCategoryId: room })
    : patched<AudioTrack>(card, { jumpToStandby: false, standbyCategoryId: undefined })
}

export function normalizeStandbyTarget(card: Track, categories: readonly Category[]): Track {
  return normalizeStandbyTargetIds(card, standbyRooms(categories))
}

/** A new identifier, such as "track-1767225600000-k3x9f0a". */
export function makeId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 9)}`
}

/** The name that lists show. */
export function cueLabel(card: Pick<Track, 'note' | 'title'>): string {
  return card.note?.trim() || card.title
}
