import type { Stats } from 'node:fs'
import { stat as readStatus } from 'node:fs/promises'
import { isMediaId } from '#shared/identifiers'
import { mediaAddress } from '#shared/media/address'
import type { PersistedState, Track } from '#shared/show/records'
import { identityText, sameFile } from '../file-identity'
import { type MediaFiles, type StoredMedia, VERIFICATION_VERSION } from '../store/records'

const MAX_STEPS = 32
/** Kinds of copy that are the same recording in another container. */
const FOLLOWED_SUFFIXES = ['', ':seekable', ':flac-header']

export interface OriginSources {
  files: MediaFiles
  resolve: (id: string) => StoredMedia | null
  stat?: (path: string) => Promise<Stats>
}

/**
 * Earlier releases left cards that play a copy without naming the operator's own file. They get it
 * back, but only along links of the index between files that nobody has touched; any doubt leaves a
 * card as it is.
 */
export async function recoverCompatibilityOrigins(
  library: PersistedState,
  { files, resolve, stat = readStatus }: OriginSources,
): Promise<PersistedState> {
  const sourcesOf = new Map<string, string[]>()
  for (const [id, { playbackId, playbackFingerprint }] of Object.entries(files)) {
    if (!isMediaId(playbackId) || playbackId === id || typeof playbackFingerprint !== 'string') continue
    sourcesOf.set(playbackId, [...(sourcesOf.get(playbackId) ?? []), id])
  }
  if (sourcesOf.size === 0 || !Array.isArray(library.projects)) return library

  const verified = remembering(async (id: string) => {
    const media = resolve(id)
    if (media?.verification?.version !== VERIFICATION_VERSION) return null
    const status = await stat(media.path).catch(() => null)
    return status?.isFile() && sameFile(media.verification, status) ? { media, status } : null
  })

  const originOf = remembering(async (copy: string) => {
    const seen = new Set<string>()
    let id = copy
    for (let sources = sourcesOf.get(id); sources; sources = sourcesOf.get(id)) {
      const [only, another] = sources
      if (seen.has(id) || seen.size >= MAX_STEPS || !only || another) return null
      seen.add(id)
      const played = await verified(id)
      const source = await verified(only)
      if (!played || !source || played.media.verification?.needsPreparation) return null
      const identity = identityText(source.status)
      const link = source.media.playbackFingerprint
      if (!FOLLOWED_SUFFIXES.some((suffix) => link === identity + suffix)) return null
      id = only
    }
    return id === copy ? null : id
  })

  const repaired = async (card: Track): Promise<Track> => {
    if (card.kind === 'note' || card.kind === 'program') return card
    if (card.originalMediaId || card.originalSrc || card.pitchSemitones) return card
    const origin = isMediaId(card.mediaId) ? await originOf(card.mediaId) : null
    return origin ? { ...card, originalMediaId: origin, originalSrc: mediaAddress(origin) } : card
  }

  let changed = false
  const projects = []
  for (const project of library.projects) {
    if (!Array.isArray(project?.tracks)) {
      projects.push(project)
      continue
    }
    const tracks: Track[] = []
    for (const card of project.tracks) tracks.push(await repaired(card))
    const isSame = tracks.every((card, at) => card === project.tracks[at])
    changed ||= !isSame
    projects.push(isSame ? project : { ...project, tracks })
  }
  return changed ? { ...library, projects } : library
}

/** Asks once for each identifier, however many cards share it. */
function remembering<T>(ask: (id: string) => Promise<T>): (id: string) => Promise<T> {
  const answers = new Map<string, Promise<T>>()
  return (id) => {
    const known = answers.get(id) ?? ask(id)
    answers.set(id, known)
    return known
  }
}
