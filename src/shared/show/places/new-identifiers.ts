/*
 * Gives a show and its cards and categories fresh identifiers. Two maps from old to new
 * identifiers are built first, and the cards, marker links and sequential views are then rewritten
 * through them. The maps must be complete before that, because a link or sequence can name a card
 * stored further on.
 */
import { patched } from '../../values'
import { remapMarkerLinks } from '../markers/marker-links'
import type { Project, ShowView, Track } from '../records'

type Ids = ReadonlyMap<string, string>

/** The show as another one of the same library: with new identifiers, in everything that names a card or category. */
export function withNewIdentifiers(project: Project, newId: (prefix: string) => string): Project {
  const newIds = (records: readonly { readonly id: string }[], prefix: string): Ids =>
    new Map(records.map(({ id }) => [id, newId(prefix)]))
  const cardIds = newIds(project.tracks, 'track')
  const categoryIds = newIds(project.categories, 'category')
  // A category that the show doesn't have leaves the card in none, and such a standby room is
  // dropped rather than kept as an old identifier.
  const tracks = project.tracks.map((card) =>
    patched<Track>(card, {
      id: cardIds.get(card.id)!,
      categoryId: categoryIds.get(card.categoryId) ?? '',
      standbyCategoryId: categoryIds.get(card.standbyCategoryId ?? ''),
    }),
  )
  return {
    ...project,
    ...sequencesOf(project, cardIds, categoryIds),
    id: newId('project'),
    categories: project.categories.map((category) => ({ ...category, id: categoryIds.get(category.id)! })),
    tracks: remapMarkerLinks(tracks, cardIds),
  }
}

/**
 * Identifiers without a counterpart are dropped from the card lists. Fields absent from the show
 * stay absent here, so spreading the result adds no empty ones.
 */
function sequencesOf(project: Project, cardIds: Ids, categoryIds: Ids): Partial<Project> {
  const { sequentialCategoryId: primary, sequentialTrackIds, sequentialScopes } = project
  const cards = (ids: readonly string[]) => ids.flatMap((id) => cardIds.get(id) ?? [])
  // Null is a real view, all cards, and passes through; undefined means the category is unknown.
  // The primary view then falls back to null, while a further scope is left out.
  const view = (id: ShowView) => (id === null ? null : categoryIds.get(id))
  return {
    ...(primary !== undefined && { sequentialCategoryId: view(primary) ?? null }),
    ...(sequentialTrackIds && { sequentialTrackIds: cards(sequentialTrackIds) }),
    ...(sequentialScopes && {
      sequentialScopes: sequentialScopes.flatMap(({ categoryId, trackIds }) => {
        const scope = view(categoryId)
        return scope === undefined
          ? []
          : [{ categoryId: scope, ...(trackIds && { trackIds: cards(trackIds) }) }]
      }),
    }),
  }
}
