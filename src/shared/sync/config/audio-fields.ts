import { normalizeQuickPlayKey } from '../../keyboard/play-keys'
import { normalizeTrackFontScale, validTagLabel } from '../../show/card-fields'
import { type AudioTrack, CHANNEL_MODES } from '../../show/records'
import type { SettingsRequirements } from '../capabilities'
import { appliedCueData, captureCueData, DURATION_TOLERANCE, validCueData } from '../cue-data'
import { COMMON_FIELDS } from './common-fields'
import type { SyncField, SyncFields } from './fields'
import type { SyncAudioCard } from './records'
import {
  type Accepts,
  finiteOr,
  flag,
  hexColor,
  LATEST_MOMENT,
  number,
  oneOf,
  orNull,
  text,
  whole,
} from './rules'

type AudioField<Name extends keyof SyncAudioCard> = SyncField<SyncAudioCard, Name, AudioTrack>
type Same = keyof SyncAudioCard & keyof AudioTrack

/** A number that has a usual value where the card has none. */
const amount = <Name extends Same>(name: Name, accepts: Accepts, usual: number) =>
  ({
    accepts,
    read: (card: AudioTrack) => finiteOr(card[name], usual),
    take: (value: unknown) => ({ [name]: value }),
  }) as unknown as AudioField<Name>

const choice = <Name extends Same>(name: Name, usual: boolean) =>
  ({
    accepts: flag,
    read: (card: AudioTrack) => (card[name] ?? usual) === true,
    take: (value: unknown) => ({ [name]: value }),
  }) as unknown as AudioField<Name>

/** What a card may be without. */
const maybe = <Name extends Same>(name: Name, accepts: Accepts) =>
  ({
    accepts: orNull(accepts),
    read: (card: AudioTrack) => card[name] ?? null,
    take: (value: unknown) => ({ [name]: value ?? undefined }),
  }) as unknown as AudioField<Name>

/** The same, for what older players don't know: they leave it out, and a follower then keeps its own. */
const added = <Name extends Same>(name: Name, accepts: Accepts) =>
  ({
    ...maybe(name, accepts),
    optional: true,
    take: (value: unknown) => (value === undefined ? {} : { [name]: value ?? undefined }),
  }) as unknown as AudioField<Name>

const fontScale = <Name extends 'noteFontScale' | 'tagFontScale'>(name: Name): AudioField<Name> => {
  const field = added(name, number(0.5, 1.5))
  return {
    ...field,
    read: (card) => normalizeTrackFontScale(card[name]) ?? null,
    take: (value) => (value === undefined ? {} : { [name]: normalizeTrackFontScale(value) }),
  }
}

const decibels = number(-200, 100)

const withinFile: Accepts = (value, { duration }) =>
  number(0, duration + DURATION_TOLERANCE)(value, undefined as never)

/** What music takes over from the host. Files, waveforms and play marks of each computer stay its own. */
export const AUDIO_FIELDS: SyncFields<SyncAudioCard, AudioTrack> = {
  ...(COMMON_FIELDS as unknown as SyncFields<SyncAudioCard, AudioTrack>),
  kind: { accepts: oneOf(['audio']), read: () => 'audio', take: () => ({ kind: 'audio' }) },
  cueIn: {
    accepts: withinFile,
    read: ({ cueIn }) => finiteOr(cueIn, 0),
    take: (value, { duration }) => ({ cueIn: Math.min(duration, value!) }),
  },
  cueOut: {
    accepts: (value, received) =>
      value === null || (withinFile(value, received) && (value as number) >= (received.card.cueIn as number)),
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
  quickPlayKey: maybe('quickPlayKey', (value) => normalizeQuickPlayKey(value) !== undefined),
  jumpToStandby: {
    accepts: flag,
    read: (card, host) => card.jumpToStandby === true && host.standbyOf(card) !== undefined,
    take: () => ({}),
  },
  standbyCategory: {
    accepts: (value, { config }) => config.categories[value as number]?.isStandby === true,
    optional: true,
    read: (card, host) => host.standbyOf(card),
    take(value, _own, { categories }, { jumpToStandby }) {
      const rooms = categories.filter(({ isStandby }) => isStandby)
      const room =
        value === undefined ? (jumpToStandby && rooms.length === 1 ? rooms[0] : undefined) : categories[value]
      return { standbyCategoryId: room?.id, jumpToStandby: jumpToStandby && room !== undefined }
    },
  },
  loudnessCurrent: {
    accepts: (value, { card }) =>
      typeof value === 'boolean' &&
      (!value ||
        card.loudnessAnalysisStatus !== 'measured' ||
        (card.loudnessLufs !== null && card.loudnessTruePeakDb !== null)),
    read: ({ mediaId, loudnessMeasurementMediaId }) => !!mediaId && mediaId === loudnessMeasurementMediaId,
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
    accepts: oneOf(CHANNEL_MODES),
    optional: true,
    read: ({ channelMode }) => (channelMode === 'original' ? undefined : channelMode),
    take: (value) => ({ channelMode: value === 'original' ? undefined : value }),
  },
  tagLabel: added('tagLabel', validTagLabel),
  tagColor: added('tagColor', hexColor),
  noteFontScale: fontScale('noteFontScale'),
  tagFontScale: fontScale('tagFontScale'),
  cueData: {
    accepts: (value, { duration, config, place }) => validCueData(value, duration, config.tracks, place),
    optional: true,
    read: (card, host) => captureCueData(card, host.places),
    take: (data, { duration }, { music }) => (data ? appliedCueData(data, music, duration) : {}),
  },
}

/** Fields that a host sends only where all followers have learned of them. */
const EXTENSIONS: Partial<Record<keyof SettingsRequirements, readonly (keyof SyncAudioCard)[]>> = {
  requiresChannelMode: ['channelMode'],
  requiresStandbyTargets: ['standbyCategory'],
  requiresTagLabels: ['tagLabel', 'tagColor'],
  requiresFontScales: ['noteFontScale', 'tagFontScale'],
  requiresCueData: ['cueData'],
}

/** The table for a host whose followers know these extensions. */
export function audioFieldsFor(extensions: SettingsRequirements): SyncFields<SyncAudioCard, AudioTrack> {
  const hidden = Object.entries(EXTENSIONS)
    .filter(([name]) => !extensions[name as keyof SettingsRequirements])
    .flatMap(([, fields]) => fields)
  const shown = Object.entries(AUDIO_FIELDS).filter(([name]) => !hidden.includes(name as never))
  return Object.fromEntries(shown) as typeof AUDIO_FIELDS
}
