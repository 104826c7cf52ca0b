/*
 * Holds the field rules for saved cards, categories and projects as plain tables of field name and
 * test. A test receives the value and, where the kind matters, the whole card, so one field can be
 * valid on music and invalid on a text card. Some entries also carry a neutral value that passes
 * for that field, others have none. The small predicates above the tables are shared by many
 * entries, so a change to one of them shifts several fields at once.
 */
import { isAllTrackSlot } from './all-music-cells'
import { isCardColor, validTagLabel } from './card-fields'
import { type FieldRules, inRange, isFiniteNumber, isFlag, isText, oneOf } from './field-rules'
import { SORT_MODES } from './records'
import { CONTENT_RULES } from './text-content'

type Card = Readonly<Record<string, unknown>>

/**
 * Any other kind, even an unknown one, counts as music here; only the rule for `kind` itself turns
 * such a value down.
 */
const isTextCard = (card: Card) => card.kind === 'note' || card.kind === 'program'
/**
 * Zero passes, which the fades and cues need because 0 is their neutral value.
 */
const isSeconds = (value: unknown) => isFiniteNumber(value) && value >= 0
/**
 * An empty list passes, while a single peak outside 0 to 1 fails the whole list. NaN fails too,
 * since both comparisons are false for it.
 */
const isPeakList = (value: unknown) =>
  Array.isArray(value) && value.every((peak) => typeof peak === 'number' && peak >= 0 && peak <= 1)

/** Fields of media, keys, tags and channels, which a saved text card must not have at all. */
const ofMusic = (accepts: (value: unknown) => boolean) => ({
  // The kind is asked first, so on a note or program even a well-formed value fails: a `tagColor`
  // of '#196860' is accepted on music and refused on a note.
  accepts: (value: unknown, card: Card) => !isTextCard(card) && accepts(value),
})
/**
 * Leaves the decision to the card's kind alone: used through `ofMusic`, it lets `quickPlayKey`
 * hold whatever it likes on music.
 */
const anything = () => true

/**
 * What the fields of a saved card may hold, identifiers aside. The test of a whole library judges by these
 * rules, and the saved form is mended by them, so that one odd value can never keep a library from being
 * saved. Fields that are not named have normalisers of their own.
 */
export const CARD_RULES: FieldRules = [
  ['kind', { accepts: oneOf(['audio', 'note', 'program']) }],
  ['title', { accepts: isText, neutral: '' }],
  [
    'fileName',
    { accepts: (value, card) => isText(value) && (value === '' || !isTextCard(card)), neutral: '' },
  ],
  ['format', { accepts: (value, card) => isText(value) && (value === '' || !isTextCard(card)), neutral: '' }],
  ['categoryId', { accepts: isText, neutral: '' }],
  ['color', { accepts: isText, neutral: '' }],
  [
    'duration',
    { accepts: (value, card) => isSeconds(value) && (value === 0 || !isTextCard(card)), neutral: 0 },
  ],
  ['fadeIn', { accepts: isSeconds, neutral: 0 }],
  ['fadeOut', { accepts: isSeconds, neutral: 0 }],
  ['cueIn', { accepts: isSeconds, neutral: 0 }],
  ['cueOut', { accepts: isSeconds, neutral: 0 }],
  ['loop', { accepts: isFlag, neutral: false }],
  ['solo', { accepts: isFlag, neutral: false }],
  [
    'status',
    {
      // A text card passes with 'ready' only, the status that its normaliser in cards.ts gives it;
      // the two other states are for media.
      accepts: (value, card) =>
        value === 'ready' || (!isTextCard(card) && (value === 'checking' || value === 'error')),
      neutral: 'checking',
    },
  ],
  ['cardColor', { accepts: isCardColor }],
  ...CONTENT_RULES,
  ['stageAssistantAutoSend', { accepts: (value, card) => isFlag(value) && card.kind === 'note' }],
  ['tagLabel', ofMusic(validTagLabel)],
  ['tagColor', ofMusic(isCardColor)],
  ['mediaId', ofMusic(isText)],
  ['src', ofMusic(isText)],
  ['originalMediaId', ofMusic(isText)],
  ['originalSrc', ofMusic(isText)],
  ['quickPlayKey', ofMusic(anything)],
  ['channelMode', ofMusic(oneOf(['original', 'left-to-both', 'right-to-both']))],
  ['channelCopyEnabled', ofMusic(isFlag)],
  ['monitorOutput', ofMusic(isFlag)],
  ['jumpToStandby', { accepts: isFlag }],
  ['standbyCategoryId', { accepts: (value) => isText(value) && value !== '' }],
  ['note', { accepts: isText }],
  ['error', { accepts: isText }],
  ['playbackProfile', { accepts: isText }],
  ['loudnessMeasurementMediaId', { accepts: isText }],
  ['loudnessAnalysisError', { accepts: isText }],
  ['slot', { accepts: isFiniteNumber }],
  ['importedAt', { accepts: isFiniteNumber }],
  ['volumeRatio', { accepts: isFiniteNumber }],
  ['allSlot', { accepts: isAllTrackSlot }],
  ['playbackRate', { accepts: inRange(0.5, 2) }],
  ['pitchSemitones', { accepts: inRange(-12, 12) }],
  ['preservePitch', { accepts: isFlag }],
  ['loudnessGainDb', { accepts: inRange(-120, 60) }],
  ['loudnessLufs', { accepts: isFiniteNumber }],
  ['loudnessTruePeakDb', { accepts: isFiniteNumber }],
  ['loudnessTargetLufs', { accepts: isFiniteNumber }],
  ['loudnessMeasuredAt', { accepts: isFiniteNumber }],
  ['loudnessAnalysisStatus', { accepts: oneOf(['measured', 'silent', 'error']) }],
  ['waveform', { accepts: isPeakList }],
]

/**
 * `isStandby` has no neutral value, unlike the two texts. Only an exact true makes a category a
 * standby room in `standbyRooms`.
 */
export const CATEGORY_RULES: FieldRules = [
  ['name', { accepts: isText, neutral: '' }],
  ['color', { accepts: isText, neutral: '' }],
  ['isStandby', { accepts: isFlag }],
]

/**
 * `sortMode` is tested against the shared `SORT_MODES`, so a mode added to that list is accepted
 * here without a change.
 */
export const PROJECT_RULES: FieldRules = [
  ['name', { accepts: isText, neutral: '' }],
  ['sequential', { accepts: isFlag }],
  ['sortMode', { accepts: oneOf(SORT_MODES) }],
]
