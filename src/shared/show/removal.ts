import { normalizeProjectMarkerLinks } from './markers/marker-links'
import { removeCategoryKeepingMusic } from './order/sequences'
import type { Project } from './records'
import { normalizeProjectSequence } from './shows'

/** The show without these cards, and without the category if one is named; nothing in it speaks of them any more. */
export function withoutCards(project: Project, ids: ReadonlySet<string>, categoryId?: string): Project {
  const left: Project = { ...project, tracks: project.tracks.filter((card) => !ids.has(card.id)) }
  const kept = categoryId === undefined ? left : removeCategoryKeepingMusic(left, categoryId)
  return normalizeProjectMarkerLinks(normalizeProjectSequence(kept))
}
