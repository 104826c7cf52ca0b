import { isCardColor, validTagLabel } from '../card-fields'
import { isAllTrackSlot } from '../cells/all-music-cells'
import {
  FieldRules,
  inRange,
  isFiniteNumber,
  isFlag,
  isText,
  oneOf,
  optional,
  required,
} from '../field-rules'
import { CHANNEL_MODES, type Project, SORT_MODES } from '../records'
import { CONTENT_RULES } from '../text-content'

type Card = Readonly<Record<string, unknown>>

const isTextCard = (card: Card) => card.kind === 'note' || card.kind === 'program'
const isSeconds = (value: unknown) => isFiniteNumber(value) && value >= 0
const isPeakList = (value: unknown) =>
  Array.isArray(value) && value.every((peak) => typeof peak === 'number' && peak >= 0 && peak <= 1)

/** A text card holds only the value of silence. */
const silent = (silence: unknown, accepts: (value: unknown) => boolean) => (value: unknown, card: Card) =>
  isTextCard(card) ? value === silence : accepts(value)

/** A text card must not have the field at all. */
const ofMusic = (accepts: (value: unknown) => boolean) =>
  optional((value, card) => !isTextCard(card) && accepts(value))

/**
 * What the fields of a saved card may hold, identifiers aside. The test of a whole library judges by these
 * rules, and the saved form is mended by them, so that one odd value can never keep a library from being
 * saved. Fields that are not named have normalisers of their own.
 */
export const CARD_RULES = new FieldRules({
  kind: optional(oneOf(['audio', 'note', 'program'])),
  title: required(isText, ''),
  fileName: required(silent('', isText), ''),
  format: required(silent('', isText), ''),
  categoryId: required(isText, ''),
  color: required(isText, ''),
  duration: required(silent(0, isSeconds), 0),
  fadeIn: required(isSeconds, 0),
  fadeOut: required(isSeconds, 0),
  cueIn: required(isSeconds, 0),
  cueOut: required(isSeconds, 0),
  loop: required(isFlag, false),
  solo: required(isFlag, false),
  status: required(silent('ready', oneOf(['checking', 'ready', 'error'])), 'checking'),
  cardColor: optional(isCardColor),
  ...CONTENT_RULES,
  stageAssistantAutoSend: optional((value, card) => isFlag(value) && card.kind === 'note'),
  mediaId: ofMusic(isText),
  src: ofMusic(isText),
  originalMediaId: ofMusic(isText),
  originalSrc: ofMusic(isText),
  quickPlayKey: ofMusic(() => true),
  tagLabel: ofMusic(validTagLabel),
  tagColor: ofMusic(isCardColor),
  channelMode: ofMusic(oneOf(CHANNEL_MODES)),
  channelCopyEnabled: ofMusic(isFlag),
  monitorOutput: ofMusic(isFlag),
  jumpToStandby: optional(isFlag),
  standbyCategoryId: optional((value) => isText(value) && value !== ''),
  note: optional(isText),
  error: optional(isText),
  playbackProfile: optional(isText),
  slot: optional(isFiniteNumber),
  allSlot: optional(isAllTrackSlot),
  importedAt: optional(isFiniteNumber),
  volumeRatio: optional(isFiniteNumber),
  playbackRate: optional(inRange(0.5, 2)),
  preservePitch: optional(isFlag),
  pitchSemitones: optional(inRange(-12, 12)),
  waveform: optional(isPeakList),
  loudnessGainDb: optional(inRange(-120, 60)),
  loudnessLufs: optional(isFiniteNumber),
  loudnessTruePeakDb: optional(isFiniteNumber),
  loudnessTargetLufs: optional(isFiniteNumber),
  loudnessMeasuredAt: optional(isFiniteNumber),
  loudnessMeasurementMediaId: optional(isText),
  loudnessAnalysisStatus: optional(oneOf(['measured', 'silent', 'error'])),
  loudnessAnalysisError: optional(isText),
})

export const CATEGORY_RULES = new FieldRules({
  name: required(isText, ''),
  color: required(isText, ''),
  isStandby: optional(isFlag),
})

export const PROJECT_RULES = new FieldRules({
  name: required(isText, ''),
  sequential: optional(isFlag),
  sortMode: optional(oneOf(SORT_MODES)),
  keptWriting: optional(isText),
})

/** The show with every value that these rules refuse left out or neutral, in its categories and cards too. */
export function repairFields(project: Project): Project {
  return {
    ...PROJECT_RULES.repair(project),
    categories: project.categories.map((category) => CATEGORY_RULES.repair(category)),
    tracks: project.tracks.map((card) => CARD_RULES.repair(card)),
  }
}
