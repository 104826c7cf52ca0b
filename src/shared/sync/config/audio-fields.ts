import { normalizeQuickPlayKey } from '../../keyboard/play-keys'
import { isMeasured } from '../../media/compatibility'
import { normalizeTrackFontScale, validTagLabel } from '../../show/card-fields'
import { type AudioTrack, CHANNEL_MODES } from '../../show/records'
import type { SettingsRequirements } from '../capabilities'
import {
  appliedCueData,
  captureCueData,
  DURATION_TOLERANCE,
  type SyncCueData,
  validCueData,
} from '../cue-data'
import { COMMON_FIELDS } from './common-fields'
import { only, type Received, type SyncFields } from './fields'
import type { SyncAudioCard } from './records'
import {
  count,
  finiteOr,
  flag,
  hexColor,
  LATEST_MOMENT,
  number,
  oneOf,
  orMissing,
  orNull,
  type Rule,
  text,
  whole,
} from './rules'

/** A field that a card has under the same name. */
type Having<Name extends string, Value = unknown> = { readonly [Key in Name]?: Value | undefined }

/** A number that has a usual value where the card has none. */
const amount = <Name extends string>(name: Name, accepts: Rule<number>, usual: number) => ({
  accepts,
  read: (card: Having<Name>) => finiteOr(card[name], usual),
  take: (value: number) => only(name, value),
})

const choice = <Name extends string>(name: Name, usual: boolean) => ({
  accepts: flag,
  read: (card: Having<Name>) => (card[name] ?? usual) === true,
  take: (value: boolean) => only(name, value),
})

/** What a card may be without. */
const maybe = <Name extends string, Value>(name: Name, rule: Rule<Value>) => ({
  accepts: orNull(rule),
  read: (card: Having<Name, Value>): Value | null => card[name] ?? null,
  take: (value: Value | null) => only(name, value ?? undefined),
})

/** The same, for what older players don't know: they leave it out, and a follower then keeps its own. */
const added = <Name extends string, Value>(name: Name, rule: Rule<Value>) => ({
  accepts: orMissing(orNull(rule)),
  read: (card: Having<Name, Value>): Value | null => card[name] ?? null,
  take: (value: Value | null | undefined) => (value === undefined ? {} : only(name, value ?? undefined)),
})

const fontScale = <Name extends string>(name: Name) => ({
  ...added(name, number(0.5, 1.5)),
  read: (card: Having<Name>) => normalizeTrackFontScale(card[name]) ?? null,
  take: (value: number | null | undefined) =>
    value === undefined ? {} : only(name, normalizeTrackFontScale(value)),
})

const decibels = number(-200, 100)

const isWithin = (value: unknown, { duration }: Received): value is number =>
  number(0, duration + DURATION_TOLERANCE)(value)

/** What music takes over from the host. Files, waveforms and play marks of each computer stay its own. */
export const AUDIO_FIELDS: SyncFields<SyncAudioCard, AudioTrack> = {
  ...COMMON_FIELDS,
  kind: { accepts: oneOf(['audio']), read: () => 'audio', take: (kind) => ({ kind }) },
  cueIn: {
    accepts: isWithin,
    read: ({ cueIn }) => finiteOr(cueIn, 0),
    take: (value, { duration }) => ({ cueIn: Math.min(duration, value) }),
  },
  cueOut: {
    accepts: (value, received): value is number | null =>
      value === null || (isWithin(value, received) && value >= Number(received.card.cueIn)),
    read: ({ cueOut, duration }) =>
      cueOut > 0 && Math.abs(duration - cueOut) > DURATION_TOLERANCE ? cueOut : null,
    take: (value, { duration }) => ({ cueOut: Math.min(duration, value ?? duration) }),
  },
  fadeIn: amount('fadeIn', number(0, 60), 0),
  fadeOut: amount('fadeOut', number(0, 60), 0),
  volumeRatio: amount('volumeRatio', number(0, 100), 100),
  solo: choice('solo', false),
  loop: choice('loop', false),
  preservePitch: choice('preservePitch', true),
  playbackRate: amount('playbackRate', number(0.5, 2), 1),
  pitchSemitones: amount('pitchSemitones', whole(-12, 12), 0),
  quickPlayKey: maybe('quickPlayKey', (value): value is string => normalizeQuickPlayKey(value) !== undefined),
  jumpToStandby: {
    accepts: flag,
    read: (card, host) => card.jumpToStandby === true && host.standbyOf(card) !== undefined,
    take: () => ({}),
  },
  standbyCategory: {
    accepts: (value, { config }): value is number | undefined =>
      value === undefined || (count(value) && config.categories[value]?.isStandby === true),
    read: (card, host) => host.standbyOf(card),
    take(value, _own, { categories }, { jumpToStandby }) {
      const rooms = categories.filter(({ isStandby }) => isStandby)
      const room =
        value === undefined ? (jumpToStandby && rooms.length === 1 ? rooms[0] : undefined) : categories[value]
      return { standbyCategoryId: room?.id, jumpToStandby: jumpToStandby && room !== undefined }
    },
  },
  loudnessCurrent: {
    accepts: (value, { card }): value is boolean =>
      typeof value === 'boolean' &&
      (!value ||
        card.loudnessAnalysisStatus !== 'measured' ||
        (card.loudnessLufs !== null && card.loudnessTruePeakDb !== null)),
    read: isMeasured,
    take: (isCurrent, { mediaId }) => ({ loudnessMeasurementMediaId: isCurrent ? mediaId : undefined }),
  },
  loudnessGainDb: maybe('loudnessGainDb', number(-120, 60)),
  loudnessLufs: maybe('loudnessLufs', decibels),
  loudnessTruePeakDb: maybe('loudnessTruePeakDb', decibels),
  loudnessTargetLufs: maybe('loudnessTargetLufs', decibels),
  loudnessAnalysisStatus: maybe('loudnessAnalysisStatus', oneOf(['measured', 'silent', 'error'])),
  loudnessAnalysisError: maybe('loudnessAnalysisError', text()),
  loudnessMeasuredAt: maybe('loudnessMeasuredAt', number(0, LATEST_MOMENT)),
  channelMode: {
    accepts: orMissing(oneOf(CHANNEL_MODES)),
    read: ({ channelMode }) => (channelMode === 'original' ? undefined : channelMode),
    take: (value) => ({ channelMode: value === 'original' ? undefined : value }),
  },
  tagLabel: added('tagLabel', validTagLabel),
  tagColor: added('tagColor', hexColor),
  noteFontScale: fontScale('noteFontScale'),
  tagFontScale: fontScale('tagFontScale'),
  cueData: {
    accepts: (value, { duration, config, place }): value is SyncCueData | undefined =>
      value === undefined || validCueData(value, duration, config.tracks, place),
    read: (card, host) => captureCueData(card, host.places),
    take: (data, { duration }, { music }) => (data ? appliedCueData(data, music, duration) : {}),
  },
}

/** Fields that a host sends only where all followers have learned of them. */
const EXTENSIONS: readonly [keyof SettingsRequirements, ...(keyof SyncAudioCard)[]][] = [
  ['requiresChannelMode', 'channelMode'],
  ['requiresStandbyTargets', 'standbyCategory'],
  ['requiresTagLabels', 'tagLabel', 'tagColor'],
  ['requiresFontScales', 'noteFontScale', 'tagFontScale'],
  ['requiresCueData', 'cueData'],
]

/** What a host leaves out where its followers know only these extensions. */
export const hiddenAudioFields = (extensions: SettingsRequirements): readonly (keyof SyncAudioCard)[] =>
  EXTENSIONS.flatMap(([extension, ...fields]) => (extensions[extension] ? [] : fields))
