import { parseLrc } from '#shared/lyrics/lrc'
import type { OnlineLyricsQuery } from '#shared/lyrics/online'
import type { LyricsDocument } from '#shared/lyrics/records'
import { clamp, isRecord } from '#shared/values'
import { normalized, recordingVersion } from './names'
import { metadataFor, type QueryPair } from './queries'

const MAX_CANDIDATES = 5
const MAX_RAW = 128_000
/** Without an artist, only the length tells two songs of one name apart. */
const SURE_SECONDS = 2.5
/** Words that come so long after the end belong to another recording. */
const AFTER_END_SECONDS = 4

/** How far two recordings of a song may differ in length. */
const durationTolerance = (duration: number) => clamp(0.025 * duration, 2.5, 7)

/** What of a candidate could be read; the service checks nothing for us. */
interface Candidate {
  readonly artist: string
  readonly raw: unknown
  /** How far its length is from the wanted one, in seconds; infinite where one of them isn't known. */
  readonly difference: number
}

/** The first candidates that are this very recording, by title and length. */
function candidatesFor({ title, duration }: OnlineLyricsQuery, given: unknown): Candidate[] {
  if (!Array.isArray(given)) return []
  return given.slice(0, MAX_CANDIDATES).flatMap((one: unknown): Candidate[] => {
    if (!isRecord(one) || typeof one.title !== 'string' || typeof one.artist !== 'string') return []
    const isSong =
      normalized(one.title) === normalized(title) && recordingVersion(one.title) === recordingVersion(title)
    if (!isSong || !one.hasTimestamps) return []
    const length = typeof one.duration === 'number' && one.duration > 0 ? one.duration : Number.NaN
    const difference = Math.abs(length - (duration ?? Number.NaN))
    const isKnown = Number.isFinite(difference)
    if (isKnown && difference > durationTolerance(duration!)) return []
    return [{ artist: one.artist, raw: one.raw, difference: isKnown ? difference : Number.POSITIVE_INFINITY }]
  })
}

/** Where the name tells no artist but all fitting candidates have the same one, a search that names it. */
export function alternateOnlineLyricsQuery(
  { search, match }: QueryPair,
  candidates: unknown,
): QueryPair | undefined {
  const { title, duration } = match
  if (search.artist || match.artist || duration === undefined) return undefined
  const artists = new Map<string, string>()
  for (const { artist, difference } of candidatesFor(match, candidates)) {
    if (Number.isFinite(difference) && normalized(artist)) artists.set(normalized(artist), artist)
  }
  const [artist, other] = artists.values()
  const named = artist !== undefined && other === undefined && metadataFor(title, artist, duration)
  return named ? { search: named, match } : undefined
}

function isSure({ artist, difference }: Candidate, want: OnlineLyricsQuery): boolean {
  if (want.artist === '') return normalized(artist) !== '' && difference <= SURE_SECONDS
  if (normalized(artist) !== normalized(want.artist)) return false
  return Number.isFinite(difference) || recordingVersion(want.title) === ''
}

function readCandidate({ raw }: Candidate, { title, artist, duration }: OnlineLyricsQuery) {
  if (typeof raw !== 'string' || raw.length > MAX_RAW) return undefined
  try {
    const document = parseLrc(raw, `${artist ? `${artist} - ${title}` : title}.lrc`)
    const sung = document.lines.filter(({ text }) => text.trim() !== '')
    const isLate = duration !== undefined && document.lines.at(-1)!.time > duration + AFTER_END_SECONDS
    return sung.length < 2 || isLate ? undefined : document
  } catch {
    return undefined
  }
}

/** The lyrics among the service's candidates that are surely those of the wanted song. */
export function matchedOnlineLyric(want: OnlineLyricsQuery, candidates: unknown): LyricsDocument | undefined {
  const valid = candidatesFor(want, candidates)
    .filter((one) => typeof one.raw === 'string' && one.raw.length <= MAX_RAW && isSure(one, want))
    .sort((a, b) => (a.difference === b.difference ? 0 : a.difference - b.difference))
  const [first] = valid
  const isOneArtist = valid.every(({ artist }) => normalized(artist) === normalized(first!.artist))
  if (!first || (want.artist === '' && !isOneArtist)) return undefined
  for (const candidate of valid) {
    const document = readCandidate(candidate, want)
    if (document) return { ...document, title: want.title, artist: candidate.artist, match: 'auto' }
  }
  return undefined
}
