/*
 * Turns whatever the player reports into a complete state with bounded values. `cleanState`
 * settles the lists first, from the value itself or from those already held, and throws when
 * neither gives any. The remaining fields are then repaired one by one, so a bad field costs only
 * itself. Optional parts are left out as keys instead of being set to undefined.
 */
import { safePlaybackRate } from '../audio/playback-rate'
import { normalizeLyrics } from '../lyrics/document'
import type { LyricsDocument } from '../lyrics/records'
import { readMonitorNotice } from '../stage/notice'
import { isRecord } from '../values'
import { idOf, isCount, listOf, momentOf, numberOf, textOf } from './fields'
import type {
  NavigationState,
  NavigationTarget,
  RemoteLists,
  RemoteNavigation,
  RemoteState,
  RemoteTrack,
} from './records'
import { cleanStageAssistant } from './stage-assistant'
import { cleanTextCues } from './text-cues'

export const MAX_SHOWS = 1000
/** Cards as well as categories. */
export const MAX_ENTRIES = 5000

const NAVIGATION_STATES: readonly NavigationState[] = ['ready', 'unready', 'end', 'empty', 'blocked']

/**
 * The player's state as phones may see it. A state that leaves its lists out has those that are held. Refuses only
 * one that has none at all.
 */
export function cleanState(value: unknown, held?: RemoteLists): RemoteState {
  // Held lists step in only when `tracks` is undefined, and then replace projects and categories
  // too. A `tracks` that is there but is no array is refused even if lists are held.
  const lists = isRecord(value) ? (value.tracks === undefined ? held : cleanLists(value)) : undefined
  if (!isRecord(value) || !lists) throw new Error('远程播放器状态无效')
  const navigation = cleanNavigation(value.navigation)
  const stageAssistant = cleanStageAssistant(value.stageAssistant)
  // Spreading undefined or false adds no key, which is how the optional fields stay absent.
  return {
    ...(navigation && { navigation }),
    ...cleanLyrics(value),
    ...((value.locale === 'zh' || value.locale === 'en') && { locale: value.locale }),
    projects: lists.projects,
    showLocked: value.showLocked === true,
    canClearPlayed: value.canClearPlayed === true,
    canEditTextCues: value.canEditTextCues === true && value.showLocked !== true,
    canSendNotice: value.canSendNotice === true,
    // Whether its time is over is judged by whoever shows it.
    notice: readMonitorNotice(value.notice, 0),
    ...(stageAssistant && { stageAssistant }),
    sampledAt: momentOf(value.sampledAt),
    textCues: cleanTextCues(value.textCues),
    tracks: lists.tracks,
    categories: lists.categories,
    projectId: idOf(value.projectId),
    projectName: textOf(value.projectName),
    selectedTrackId: idOf(value.selectedTrackId),
    playingTrackId: idOf(value.playingTrackId),
    playingName: textOf(value.playingName),
    isPlaying: value.isPlaying === true,
    isFading: value.isFading === true,
    position: secondsOf(value.position),
    duration: secondsOf(value.duration),
    rate: safePlaybackRate(value.rate),
    volume: numberOf(value.volume, 0, 1, 1),
  }
}

const secondsOf = (value: unknown) => numberOf(value, 0, Number.MAX_VALUE)

/** `lyrics` stays absent where it was left out: the receiver holds them. */
export function cleanLyrics(value: Record<string, unknown>): {
  lyricsEnabled: boolean
  lyrics?: LyricsDocument | null
} {
  const lyricsEnabled = value.lyricsEnabled === true
  // The test is for the key, not its value: lyrics that can't be read become null, which says
  // there are none, while a missing key says nothing has changed.
  return 'lyrics' in value
    ? { lyricsEnabled, lyrics: normalizeLyrics(value.lyrics) ?? null }
    : { lyricsEnabled }
}

function cleanNavigation(value: unknown): RemoteNavigation | undefined {
  if (!isRecord(value)) return undefined
  const previous = cleanTarget(value.previous)
  const next = cleanTarget(value.next)
  // Both targets or neither: a receiver never has to deal with half a navigation.
  return previous && next && { previous, next }
}

function cleanTarget(value: unknown): NavigationTarget | undefined {
  // `find` returns the entry of the known list, so the result has the narrow type without a cast.
  const state = isRecord(value) ? NAVIGATION_STATES.find((known) => known === value.state) : undefined
  return isRecord(value) && state ? { name: textOf(value.name), state } : undefined
}

function cleanLists(value: Record<string, unknown>): RemoteLists | undefined {
  if (!Array.isArray(value.tracks)) return undefined
  const categories = records(value.categories, MAX_ENTRIES).map(({ id, name }) => ({
    id,
    name: textOf(name),
  }))
  // Taken from the cleaned categories, so a track can't refer to one that was dropped or cut off.
  const known = new Set(categories.map(({ id }) => id))
  return {
    projects: records(value.projects, MAX_SHOWS).map(({ id, name, trackCount }) => ({
      id,
      name: textOf(name),
      trackCount: Math.floor(numberOf(trackCount, 0, Number.MAX_SAFE_INTEGER)),
    })),
    categories,
    tracks: records(value.tracks, MAX_ENTRIES).map((track) => cleanTrack(track, known)),
  }
}

/**
 * Only `id` has been cleaned; the other fields are still raw, and whoever copies one has to clean
 * it.
 */
type Entry = Record<string, unknown> & { id: string }

/** The entries that have an identifier. */
const records = (value: unknown, limit: number): Entry[] =>
  listOf(value, limit).flatMap((entry) => {
    const id = isRecord(entry) ? idOf(entry.id) : ''
    // `id` comes last so that the cleaned one replaces the raw one.
    return id === '' ? [] : [{ ...(entry as object), id }]
  })

function cleanTrack(track: Entry, categories: ReadonlySet<string>): RemoteTrack {
  const category = idOf(track.categoryId)
  // A track whose category is unknown is kept, without a category.
  const categoryId = categories.has(category) ? category : null
  const { categoryOrder } = track
  // The order only means something within a category, so it goes when the category does. An order
  // of 0 is valid and stays.
  return {
    id: track.id,
    name: textOf(track.name),
    duration: secondsOf(track.duration),
    rate: safePlaybackRate(track.rate),
    categoryId,
    ...(categoryId !== null && isCount(categoryOrder) && { categoryOrder }),
    hasPlayed: track.hasPlayed === true,
  }
}
