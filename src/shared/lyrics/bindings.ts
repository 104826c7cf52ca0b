import { isAudioTrack, type Project, type Track } from '../show/records'
import { patched } from '../values'
import type { LyricsDocument } from './records'

/** One card gets lyrics or loses them. */
export interface LyricBindingChange {
  /** Without it, the card is looked for in every show. */
  readonly projectId?: string | undefined
  readonly trackId: string
  /** The card for which the lyrics were found: if it is another one by now, or has lyrics, it stays as it is. */
  readonly source?: Track | undefined
  /** Without them the card loses what it has. */
  readonly lyrics?: LyricsDocument | undefined
}

/** The file that the card was imported with: a check or another key changes what it plays, and no word of the song. */
const songOf = ({ originalMediaId, mediaId, originalSrc, src }: Track) =>
  originalMediaId ?? mediaId ?? originalSrc ?? src

const isStill = (card: Track, source: Track) =>
  card.lyrics === undefined &&
  songOf(card) === songOf(source) &&
  (['fileName', 'title', 'duration'] as const).every((field) => card[field] === source[field])

/** The shows with these changes; shows and cards that keep theirs stay the same records, and so does the list. */
export function applyLyricBindings(
  projects: readonly Project[],
  changes: readonly LyricBindingChange[],
): readonly Project[] {
  const groups = new Map<string | undefined, Map<string, LyricBindingChange>>()
  for (const change of changes) {
    const group = groups.get(change.projectId) ?? new Map<string, LyricBindingChange>()
    groups.set(change.projectId, group.set(change.trackId, change))
  }
  const anywhere = groups.get(undefined)

  const next = projects.map((project) => {
    const own = groups.get(project.id)
    if (!own && !anywhere) return project
    const tracks = project.tracks.map((card) => {
      const change = own?.get(card.id) ?? anywhere?.get(card.id)
      if (!change || !isAudioTrack(card) || (change.source && !isStill(card, change.source))) return card
      return patched<Track>(card, { lyrics: change.lyrics })
    })
    return tracks.some((card, at) => card !== project.tracks[at]) ? { ...project, tracks } : project
  })
  return next.some((project, at) => project !== projects[at]) ? next : projects
}
