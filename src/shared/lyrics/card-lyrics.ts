import { isAudioTrack, type Project, type Track } from '../show/records'
import { patched } from '../values'
import { normalizeLyrics } from './document'

/** Cleans the lyrics of a show's cards; unreadable ones are dropped, they never stop a show from opening. */
export function normalizeProjectLyrics(project: Project): Project {
  const tracks = project.tracks.map((card) => {
    if (card.lyrics === undefined) return card
    return patched<Track>(card, { lyrics: isAudioTrack(card) ? normalizeLyrics(card.lyrics) : undefined })
  })
  return tracks.some((card, index) => card !== project.tracks[index]) ? { ...project, tracks } : project
}
