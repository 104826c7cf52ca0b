import { uniqueName } from '../../text/unique-name'
import { patched } from '../../values'
import { makeId, normalizeNoteTrack, normalizeStandbyTarget } from '../cards'
import { normalizeMarkerLinks, normalizeProjectMarkerLinks, remapMarkerLinks } from '../markers/marker-links'
import { type AudioTrack, type Category, isAudioTrack, type Project, type Track } from '../records'
import { normalizeCueProject } from '../shows'

export interface CopiedTracks {
  readonly kind: 'tracks'
  /** Absent when no show owns the cards. */
  readonly sourceProjectId?: string | undefined
  readonly category?: never
  readonly tracks: readonly Track[]
}

export interface CopiedCategory {
  readonly kind: 'category'
  readonly sourceProjectId: string
  readonly category: Category
  readonly tracks: readonly Track[]
}

export type CueClipboard = CopiedTracks | CopiedCategory

/** Copies of cards, as their show would repair them, that share no list with the live ones. */
export function snapshotTracks(tracks: readonly Track[], source?: Project): Track[] {
  const repaired = source ? normalizeCueProject({ ...source, tracks }).tracks : tracks.map(normalizeNoteTrack)
  return repaired.map((card) => {
    if (!isAudioTrack(card)) return { ...card, noteRuns: card.noteRuns && [...card.noteRuns] }
    const links = normalizeMarkerLinks(card)
    return patched<AudioTrack>(card, {
      waveform: card.waveform && [...card.waveform],
      waveformMarkers: card.waveformMarkers && [...card.waveformMarkers],
      waveformMarkerLinks: links.length > 0 ? links : undefined,
    })
  })
}

/**
 * Gives a copy a standby room that is valid where it goes: the copied room, or the same one within its show.
 * In another show it stops jumping, since an identifier names a category only in its own show.
 */
export function remapStandbyTarget(
  track: Track,
  sourceProjectId: string | null | undefined,
  destination: Pick<Project, 'id' | 'categories'>,
  categoryIds?: ReadonlyMap<string, string>,
): Track {
  const card = normalizeNoteTrack(track)
  if (!isAudioTrack(card)) return card
  const copiedRoom = card.standbyCategoryId && categoryIds?.get(card.standbyCategoryId)
  if (copiedRoom) {
    return normalizeStandbyTarget({ ...card, standbyCategoryId: copiedRoom }, destination.categories)
  }
  if (sourceProjectId === destination.id) return normalizeStandbyTarget(card, destination.categories)
  if (!card.jumpToStandby && card.standbyCategoryId === undefined) return card
  return patched<AudioTrack>(card, { jumpToStandby: false, standbyCategoryId: undefined })
}

/** Adds a copied category with copies of its cards, laid out as they were. */
export function pasteCategory(
  project: Project,
  clipboard: CopiedCategory,
  newId: (prefix: string) => string = makeId,
  now = Date.now(),
): Project {
  const show = normalizeCueProject(project)
  const category: Category = {
    ...clipboard.category,
    id: newId('category'),
    name: uniqueName(
      clipboard.category.name,
      show.categories.map(({ name }) => name),
    ),
  }
  const destination = { id: show.id, categories: [...show.categories, category] }
  const categoryIds = new Map([[clipboard.category.id, category.id]])
  const trackIds = new Map(clipboard.tracks.map(({ id }) => [id, newId('track')]))
  const copies = snapshotTracks(clipboard.tracks).map((snapshot, position) => {
    const card = remapStandbyTarget(snapshot, clipboard.sourceProjectId, destination, categoryIds)
    return patched<Track>(card, {
      id: trackIds.get(snapshot.id)!,
      categoryId: category.id,
      allSlot: undefined,
      importedAt: now + position,
      hasPlayed: undefined,
      quickPlayKey: undefined,
    })
  })
  const linked = remapMarkerLinks(copies, trackIds, {
    retainUnmappedTargets: clipboard.sourceProjectId === show.id,
  })
  return normalizeProjectMarkerLinks({
    ...show,
    categories: destination.categories,
    tracks: [...show.tracks, ...linked],
  })
}
