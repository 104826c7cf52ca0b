import type { ShowSummary } from '#shared/packages/records'
import { isAudioTrack, type Project } from '#shared/show/records'

/** The shows as the page lists them. */
export function showProjectSummary(projects: readonly Project[]): readonly ShowSummary[] {
  return projects.map(({ id, name, tracks }, index) => ({
    index,
    id: String(id ?? ''),
    name,
    trackCount: countMusic(tracks),
  }))
}

export const countMusic = (tracks: Project['tracks']): number => tracks.filter(isAudioTrack).length

export const countAllMusic = (projects: readonly Project[]): number =>
  projects.reduce((sum, { tracks }) => sum + countMusic(tracks), 0)
