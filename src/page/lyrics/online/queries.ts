import { fileNameOf } from '#shared/lyrics/clean'
import { type OnlineLyricsQuery, queryDuration, type SongTags } from '#shared/lyrics/online'
import type { AudioTrack } from '#shared/show/records'
import { meaningfulTitle, metadataKey, normalized, recordingVersion } from './names'

/** What the service is asked, and what its candidates must fit: a search may leave the artist out. */
export interface QueryPair {
  readonly search: OnlineLyricsQuery
  readonly match: OnlineLyricsQuery
}

const MAX_CHARACTERS = 120

const cleanSearchTerm = (text: string) =>
  text
    .normalize('NFKC')
    .trim()
    .replace(/(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu, '')

export function metadataFor(title: string, artist: string, duration: number): OnlineLyricsQuery | undefined {
  const query = { title: cleanSearchTerm(title), artist: cleanSearchTerm(artist), ...queryDuration(duration) }
  const text = `${query.title} ${query.artist}`.trim()
  const isUsable = query.title !== '' && [...text].length <= MAX_CHARACTERS && !/\p{Cc}/u.test(text)
  return isUsable ? query : undefined
}

const AUDIO_EXTENSION = /\.(?:flac|mp3|wav|aiff?|aifc|m4[ab]|ogg|opus|aac|wma|alac|caf|mp4)$/i
const NUMBERED_PREFIX = /^\s*\d{1,6}[.、]\s*(?=[^\d.])/u
const SPACED_DASH = /^(.+?)\s+[-–—]\s+(.+)$/
const SINGLE_DASH = /^([^-–—]+)[-–—]([^-–—]+)$/

/** Title and artist as the card's file is called. */
export function fileLyrics({ fileName, title, duration }: AudioTrack): OnlineLyricsQuery | undefined {
  const name = fileNameOf(fileName || title)
    .replace(AUDIO_EXTENSION, '')
    .normalize('NFKC')
    .replace(NUMBERED_PREFIX, '')
    .trim()
  // Latin names have dashes of their own; only in Chinese ones does a lone dash part artist and title.
  const parts = SPACED_DASH.exec(name) ?? (/\p{Script=Han}/u.test(name) ? SINGLE_DASH.exec(name) : null)
  return parts ? metadataFor(parts[2]!, parts[1]!, duration) : metadataFor(name, '', duration)
}

const tagLyrics = ({ duration }: AudioTrack, { title = '', artist = '' }: SongTags) =>
  metadataFor(title, artist, duration)

/** Whether the name says too little by itself. */
export function shouldReadOnlineLyricsTags(card: AudioTrack): boolean {
  const name = fileLyrics(card)
  return !name?.artist || !meaningfulTitle(name.title)
}

/** Two copies of one file are no two songs. */
const fileOf = ({ originalMediaId, mediaId, originalSrc, src }: AudioTrack, title: string) =>
  originalMediaId ?? mediaId ?? originalSrc ?? src ?? normalized(title)

/** Tags that several different songs carry, such as those of an album or a program: nobody can trust them. */
export function repeatedOnlineLyricsTags(
  entries: Iterable<{ readonly track: AudioTrack; readonly tags: SongTags }>,
): ReadonlySet<string> {
  const groups = new Map<string, { titles: Set<string>; files: Set<string> }>()
  for (const { track, tags } of entries) {
    const name = fileLyrics(track)
    const tag = tagLyrics(track, tags)
    if (!name || !tag || !meaningfulTitle(name.title)) continue
    const title = normalized(name.title)
    if (title === normalized(tag.title)) continue
    const key = metadataKey(tag.title, tag.artist)
    const group = groups.get(key) ?? { titles: new Set(), files: new Set() }
    group.titles.add(title)
    group.files.add(fileOf(track, name.title))
    groups.set(key, group)
  }
  return new Set(
    [...groups].filter(([, { titles, files }]) => titles.size > 1 && files.size > 1).map(([key]) => key),
  )
}

/** What a song is: the name of its file first, its tags where the name says too little. */
function wantedSong(
  card: AudioTrack,
  tags: SongTags,
  untrusted: ReadonlySet<string>,
): OnlineLyricsQuery | undefined {
  const name = fileLyrics(card)
  const tag = tagLyrics(card, tags)
  if (!tag || untrusted.has(metadataKey(tag.title, tag.artist))) return name
  if (!name || !meaningfulTitle(name.title)) {
    const version = name ? recordingVersion(name.title) : ''
    return version === '' || version === recordingVersion(tag.title) ? tag : name
  }
  const namesArtist = name.artist === '' && normalized(name.title) === normalized(tag.title)
  return namesArtist ? metadataFor(name.title, tag.artist, card.duration) : name
}

/** None for a song that nobody could find. */
export function onlineLyricsQueries(
  card: AudioTrack,
  tags: SongTags,
  untrusted: ReadonlySet<string>,
): readonly QueryPair[] {
  const match = wantedSong(card, tags, untrusted)
  if (!match || !meaningfulTitle(match.title)) return []
  const first = { search: match, match }
  return match.artist === '' ? [first] : [first, { search: { ...match, artist: '' }, match }]
}
