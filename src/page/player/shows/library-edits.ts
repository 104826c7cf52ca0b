import { normalizeNoteTrack } from '#shared/show/cards'
import { normalizeProjectMarkerLinks } from '#shared/show/markers/marker-links'
import { isNoteTrack, type Project, type Track } from '#shared/show/records'
import { normalizeCueProject } from '#shared/show/shows'
import { unlessSame, patched as withFields } from '#shared/values'
import type { PlayerCore } from '../core/core'
import { tracksById } from '../core/library-index'
import type { LibraryOps, TrackPatch } from '../core/ops'

/** The card with the patch, or the same record when nothing in it is new. */
export function patched(track: Track, patch: TrackPatch): Track {
  const merged = withFields<Track>(track, patch as Partial<Track>)
  return merged !== track && isNoteTrack(merged) ? normalizeNoteTrack(merged) : merged
}

const touchesMarkers = (patch: TrackPatch) => 'waveformMarkers' in patch || 'waveformMarkerLinks' in patch

/** Applies a patch to each card that `patchFor` answers one for; shows without a change stay the same record. */
function patchProjects(
  projects: readonly Project[],
  ids: Iterable<string>,
  patchFor: (track: Track, project: Project) => TrackPatch | null,
): readonly Project[] {
  const wanted = new Set(ids)
  const next = projects.map((project) => {
    const here = tracksById(project.tracks)
    if (![...wanted].some((id) => here.has(id))) return project
    let markers = false
    const tracks = project.tracks.map((track) => {
      const patch = wanted.has(track.id) ? patchFor(track, project) : null
      const after = patch ? patched(track, patch) : track
      if (patch && after !== track && touchesMarkers(patch)) markers = true
      return after
    })
    if (unlessSame(project.tracks, tracks) === project.tracks) return project
    return markers ? normalizeProjectMarkerLinks({ ...project, tracks }) : { ...project, tracks }
  })
  return unlessSame(projects, next)
}

export function createLibraryEdits({ store, library, moments, ops }: PlayerCore): LibraryOps {
  moments.on('sounding', ({ id }) => ops.patchTrack(id, { hasPlayed: true }))
  return {
    patchTrack: (id, patch) => ops.patchTracks([id], () => patch),
    patchTracks(ids, patchFor) {
      store.set({ projects: patchProjects(store.get().projects, ids, patchFor) })
    },
    replaceProject(project, next) {
      if (next === project) return
      store.set({ projects: store.get().projects.map((other) => (other === project ? next : other)) })
    },
    updateActiveProject(update) {
      const project = library.activeProject()
      if (project) ops.replaceProject(project, update(project))
    },
    setTracks(update) {
      ops.updateActiveProject((project) => {
        const tracks = unlessSame(project.tracks, update(project.tracks))
        return tracks === project.tracks ? project : { ...project, tracks }
      })
    },
    setCategories(update) {
      ops.updateActiveProject((project) => {
        const sound = normalizeCueProject(project)
        return normalizeCueProject({ ...sound, categories: update(sound.categories) })
      })
    },
    resetPlayedTracks() {
      ops.updateActiveProject((project) => {
        if (!project.tracks.some((track) => track.hasPlayed)) return project
        const tracks = project.tracks.map((track) => {
          if (!track.hasPlayed) return track
          const { hasPlayed: _, ...rest } = track
          return rest
        })
        return { ...project, tracks }
      })
    },
  }
}
