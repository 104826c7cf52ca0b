import { normalizeLyrics } from '../lyrics/document'
import type { TrackLyrics } from '../lyrics/records'
import { normalizeMarkerLinks } from '../show/markers/marker-links'
import { normalizeWaveformMarkers } from '../show/markers/markers'
import {
  type AudioTrack,
  MAX_MARKER_LINKS,
  MAX_WAVEFORM_MARKERS,
  type Track,
  type TrackTimecodePolicy,
} from '../show/records'
import { hasExactKeys } from './exact-keys'

/** Seconds by which the same file may be longer on another computer. */
export const DURATION_TOLERANCE = 0.05

/** Lyrics, markers and timecode of one music card, without anything that only one computer knows. */
export interface SyncCueData {
  readonly version: 1
  readonly lyrics: TrackLyrics | null
  /** Seconds, ascending. */
  readonly markers: readonly number[]
  /** `target` is the linked card's place among the music of the show. */
  readonly links: readonly { readonly time: number; readonly target: number }[]
  readonly channelCopyEnabled: boolean
  /** Null: as all cards. */
  readonly timecode: Exclude<TrackTimecodePolicy, { mode: 'inherit' }> | null
}

type CueFields = Pick<
  AudioTrack,
  'lyrics' | 'waveformMarkers' | 'waveformMarkerLinks' | 'channelCopyEnabled' | 'timecode'
>

/** "HH:MM:SS:FF"; a semicolon before the frames counts them as broadcast does. */
const TIMECODE = /^(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d[:;][0-2]\d$/

function validTimecode(value: unknown): value is SyncCueData['timecode'] {
  if (value === null) return true
  if (hasExactKeys(value, ['mode'])) return value.mode === 'off'
  if (!hasExactKeys(value, ['mode', 'start'])) return false
  return value.mode === 'custom' && typeof value.start === 'string' && TIMECODE.test(value.start)
}

/** Takes a card's cue data; `places` tells where each music card of the show stands among its music. */
export function captureCueData(card: AudioTrack, places: ReadonlyMap<string, number>): SyncCueData {
  const timecode = card.timecode === undefined || card.timecode.mode === 'inherit' ? null : card.timecode
  return {
    version: 1,
    lyrics: normalizeLyrics(card.lyrics) ?? null,
    markers: normalizeWaveformMarkers(card.waveformMarkers, card.duration),
    links: normalizeMarkerLinks(card).flatMap(({ time, targetId }) => {
      const target = places.get(targetId)
      return target === undefined || targetId === card.id ? [] : [{ time, target }]
    }),
    channelCopyEnabled: card.channelCopyEnabled === true,
    // A start that nobody could read must not fall back to the common one.
    timecode: validTimecode(timecode) ? timecode : { mode: 'off' },
  }
}

const isRising = (times: readonly unknown[], end: number) =>
  times.every((time, at) => Number(time) <= end && (at === 0 ? Number(time) >= 0 : time! > times[at - 1]!))

/**
 * Judges cue data from outside, for the card at `place` of these cards, which lasts `duration` seconds on
 * the computer that judges.
 */
export function validCueData(
  value: unknown,
  duration: number,
  cards: readonly { readonly kind?: unknown }[],
  place: number,
): value is SyncCueData {
  const keys = ['version', 'lyrics', 'markers', 'links', 'channelCopyEnabled', 'timecode'] as const
  if (!hasExactKeys(value, keys)) return false
  const { version, lyrics, markers, links, channelCopyEnabled, timecode } = value
  if (version !== 1 || typeof channelCopyEnabled !== 'boolean' || !validTimecode(timecode)) return false
  if (lyrics !== null && (lyrics === undefined || normalizeLyrics(lyrics) !== lyrics)) return false
  if (!Array.isArray(markers) || markers.length > MAX_WAVEFORM_MARKERS) return false
  if (!Array.isArray(links) || links.length > MAX_MARKER_LINKS) return false
  if (!markers.every(Number.isFinite) || !isRising(markers, duration + DURATION_TOLERANCE)) return false

  const isMusic = (target: unknown) => {
    const card = Number.isInteger(target) ? cards[target as number] : undefined
    return card !== undefined && card.kind !== 'note' && card.kind !== 'program'
  }
  const free = new Set<unknown>(markers)
  let last = Number.NEGATIVE_INFINITY
  for (const link of links) {
    if (!hasExactKeys(link, ['time', 'target'])) return false
    if (!free.has(link.time) || (link.time as number) <= last) return false
    if (link.target === place || !isMusic(link.target)) return false
    last = link.time as number
  }
  return true
}

/**
 * The fields that cue data gives a card: all of them, so that what the host's card lacks goes. Circles
 * between cards can only be found afterwards, in the whole show.
 */
export function applyCueData(data: SyncCueData, music: readonly Track[], duration: number): CueFields {
  const within = (time: number) => Math.min(time, duration)
  const links = data.links.map(({ time, target }) => ({ time: within(time), targetId: music[target]!.id }))
  return {
    lyrics: data.lyrics ?? undefined,
    waveformMarkers: data.markers.length > 0 ? data.markers.map(within) : undefined,
    waveformMarkerLinks: links.length > 0 ? links : undefined,
    channelCopyEnabled: data.channelCopyEnabled || undefined,
    timecode: data.timecode ?? undefined,
  }
}

const applied = new WeakMap<SyncCueData, { readonly duration: number; readonly fields: CueFields }>()

/** The same, and the very same fields as long as nothing has changed: a card that takes them again stays as it is. */
export function appliedCueData(data: SyncCueData, music: readonly Track[], duration: number): CueFields {
  const last = applied.get(data)
  const hasTargets = data.links.every(
    ({ target }, at) => last?.fields.waveformMarkerLinks?.[at]?.targetId === music[target]!.id,
  )
  if (last?.duration === duration && hasTargets) return last.fields
  const fields = applyCueData(data, music, duration)
  applied.set(data, { duration, fields })
  return fields
}
