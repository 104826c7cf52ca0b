/*
 * Rebuilds full shows from their core and the records of an extension. Records are matched to
 * shows by index and identifier; then standby flags and sequence are restored first, because
 * options and text cards are tried one by one in a small show that already has those categories.
 * Text cards are merged in last, by position, and the whole show is checked once more. The set of
 * taken identifiers runs through all shows, so their order matters.
 */
import { isFlag, isText } from '#shared/show/field-rules'
import { type Category, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { normalizeProjectSequence } from '#shared/show/shows'
import { isRecord } from '#shared/values'
import { distinctEntries, type Entry, extensionOf } from '../outside-data'
import { type ProjectCheck, passes, showsOfOneCard, withAccepted } from './card-check'
import {
  AUDIO_OPTION_GROUPS,
  CORE_AUDIO_OPTION_KEYS,
  CORE_CUE_KEYS,
  MEDIA_FIELDS,
  pickFields,
} from './fields'
import { MAX_EXTENSION_TRACKS, PROJECT_CONTENT_EXTENSION } from './split'

interface RestoreOptions {
  /** The strict check of one show. */
  readonly validateProject: ProjectCheck
}

/**
 * The core shows with what the extension has of them. Whatever it has that doesn't fit is left out by itself, and a
 * show that doesn't pass the check in the end stays what its core says.
 */
export function restoreProjectContent(
  projects: readonly Project[],
  extensions: Entry | undefined,
  { validateProject }: RestoreOptions,
): readonly Project[] {
  const records = extensionOf(extensions, PROJECT_CONTENT_EXTENSION)?.projects
  if (!Array.isArray(records) || records.length > projects.length) return projects
  const byIndex = distinctEntries(records, ({ index }) => index)
  // Starts with the core cards of all shows, so a text card of the first show can't take the
  // identifier of a card in the last.
  const taken = new Set(projects.flatMap(({ tracks }) => tracks.map(({ id }) => id)))
  return projects.map((core, index) => {
    const record = byIndex.get(index)
    // A core without an identifier needs a record with null. A missing record or a record without
    // id gives undefined, which matches neither, and the core stays.
    if (record?.id !== (core.id ?? null)) return core
    const project = restoreShow(core, record, { validateProject, taken })
    if (!passes(validateProject, project)) return core
    // Added only after the show has passed: text cards of a refused show leave their identifiers
    // free for later shows.
    for (const { id } of project.tracks) taken.add(id)
    return project
  })
}

/** `taken`: the identifiers of all cards of the package. */
type Surroundings = RestoreOptions & { readonly taken: ReadonlySet<string> }

function restoreShow(core: Project, record: Entry, { validateProject, taken }: Surroundings): Project {
  const project = restoreSequence({ ...core, categories: restoreStandby(core, record.categories) }, record)
  const alone = showsOfOneCard(project)
  const accepts = (card: Track) => passes(validateProject, alone(card))
  const cues = restoreCues(project, record.cues, (card) => !taken.has(card.id) && accepts(card))
  return { ...project, tracks: merge(restoreOptions(project.tracks, record.tracks, accepts), cues) }
}

function restoreStandby({ categories, tracks }: Project, entries: unknown): readonly Category[] {
  if (!Array.isArray(entries) || entries.length > categories.length) return categories
  const flags = distinctEntries(entries, ({ id }) => id)
  // Gathered from the core cards, as their options are restored later. A category in this set can
  // gain the standby flag but not lose it, or a card would jump to a place that is no standby.
  const destinations = new Set(tracks.map(({ standbyCategoryId }) => standbyCategoryId))
  return categories.map((category) => {
    const isStandby = flags.get(category.id)?.isStandby
    // A card goes on in this room.
    if (!isFlag(isStandby) || (!isStandby && destinations.has(category.id))) return category
    return { ...category, isStandby }
  })
}

/**
 * sequentialEnabled stands beside the options in the record and counts only together with a list
 * of sequentialTrackIds.
 */
function restoreSequence(core: Project, { options, sequentialEnabled }: Entry): Project {
  if (!isRecord(options)) return core
  const { sequentialCategoryId: view, sequentialTrackIds, sequentialScopes } = options
  // null is a view of its own and replaces that of the core; an unknown category or a missing
  // value leaves the core's.
  const isView = view === null || core.categories.some(({ id }) => id === view)
  return normalizeProjectSequence({
    ...core,
    ...(isView && { sequentialCategoryId: view }),
    ...(Array.isArray(sequentialTrackIds) && {
      sequentialTrackIds,
      ...(isFlag(sequentialEnabled) && { sequential: sequentialEnabled }),
    }),
    ...(Array.isArray(sequentialScopes) && { sequentialScopes }),
  } as Project)
}

type Accepts = (card: Track) => boolean

function restoreOptions(cards: readonly Track[], entries: unknown, accepts: Accepts): readonly Track[] {
  if (!Array.isArray(entries) || entries.length > cards.length) return cards
  const byCard = distinctEntries(entries, ({ id }) => id)
  return cards.map((card) => {
    const options = byCard.get(card.id)?.options
    // One media field refuses all options of the card, so an extension can't point it at other
    // files.
    if (!isAudioTrack(card) || !isRecord(options) || hasAny(options, MEDIA_FIELDS)) return card
    const known = pickFields(options, CORE_AUDIO_OPTION_KEYS)
    // No extension makes a text card of music.
    if (known.kind !== 'audio') delete known.kind
    const whole = { ...card, ...known }
    // Usually one check is enough. If it fails, the groups are tried in turn: a bad playbackRate
    // is then lost alone, while a good cardColor stays.
    if (accepts(whole)) return whole
    return withAccepted(card, known, AUDIO_OPTION_GROUPS, accepts)
  })
}

const hasAny = (record: object, fields: readonly string[]) =>
  fields.some((field) => Object.hasOwn(record, field))

/** The text cards that fit, by their position among all cards. */
function restoreCues(
  { tracks, categories }: Project,
  entries: unknown,
  accepts: Accepts,
): ReadonlyMap<number, Track> {
  const cues = new Map<number, Track>()
  if (!Array.isArray(entries) || entries.length + tracks.length > MAX_EXTENSION_TRACKS) return cues
  // Positions count in the finished list: with three cards and two entries they run from 0 to 4.
  const length = entries.length + tracks.length
  const places = new Set<unknown>(['', ...categories.map(({ id }) => id)])
  const ids = distinctEntries(entries, ({ track }) => isRecord(track) && track.id)
  for (const [index, entry] of distinctEntries(entries, (entry) => entry.index)) {
    const { track } = entry
    if (!Number.isInteger(index) || (index as number) < 0 || (index as number) >= length) continue
    // The entry must also be the one registered under its card's identifier, since positions and
    // identifiers are made distinct separately.
    if (!isRecord(track) || ids.get(track.id) !== entry || !isText(track.id) || track.id === '') continue
    if (!['note', 'program'].includes(track.kind as string) || !places.has(track.categoryId)) continue
    // Such a card is refused as a whole, although pickFields below would drop these fields anyway.
    if (hasAny(track, [...MEDIA_FIELDS, 'quickPlayKey', 'channelMode'])) continue
    const cue = pickFields(track, CORE_CUE_KEYS) as unknown as Track
    if (accepts(cue)) cues.set(index as number, cue)
  }
  return cues
}

/** Puts the text cards back to their positions. Where one was refused, the cards after it move up. */
function merge(cards: readonly Track[], cues: ReadonlyMap<number, Track>): readonly Track[] {
  const merged: Track[] = []
  let next = 0
  // A Map keeps the order of insertion, so the positions are sorted as numbers first.
  for (const [index, cue] of [...cues].sort(([a], [b]) => a - b)) {
    // Fills up to the position with cards not yet placed. For A, B, C and text cards at 0 and 2,
    // the first takes none and the second takes 0 + 2 - 1 = 1, which is A; B and C follow at the
    // end.
    const before = cards.slice(next, next + index - merged.length)
    next += before.length
    for (const card of before) merged.push(card)
    merged.push(cue)
  }
  return [...merged, ...cards.slice(next)]
}
