import { isRecord } from '../../values'
import { isText } from '../field-rules'
import type { PersistedState, PersistedStateDocument } from '../records'
import { CARD_RULES, CATEGORY_RULES, PROJECT_RULES } from './card-rules'

/** Takes an identifier into the set; false for an unusable one or one that is taken. */
function claim(ids: Set<string>, id: unknown): boolean {
  if (!isText(id) || id === '' || ids.has(id)) return false
  ids.add(id)
  return true
}

function isSavedProject(value: unknown, projectIds: Set<string>, trackIds: Set<string>): boolean {
  if (!isRecord(value) || !claim(projectIds, value.id) || !PROJECT_RULES.accept(value)) return false
  const { categories, tracks, sequentialCategoryId: primary } = value
  if (!Array.isArray(categories) || !Array.isArray(tracks)) return false
  const categoryIds = new Set<string>()
  for (const category of categories) {
    if (!isRecord(category) || !claim(categoryIds, category.id)) return false
    if (!CATEGORY_RULES.accept(category)) return false
  }
  if (primary !== undefined && primary !== null && !(isText(primary) && categoryIds.has(primary)))
    return false
  for (const track of tracks) {
    if (!isRecord(track) || !claim(trackIds, track.id) || !CARD_RULES.accept(track)) return false
  }
  return true
}

const isTextOrAbsent = (value: unknown) => value === undefined || isText(value)

/**
 * Judges a saved library as a whole and mends nothing: one wrong value refuses it, so that a damaged file
 * is never taken for a good one while a good backup exists.
 */
export function isPersistedState(value: unknown): value is PersistedState {
  if (!isRecord(value) || value.version !== 1 || !Array.isArray(value.projects)) return false
  const projectIds = new Set<string>()
  const trackIds = new Set<string>()
  for (const project of value.projects) {
    if (!isSavedProject(project, projectIds, trackIds)) return false
  }
  return (
    isTextOrAbsent(value.activeProjectId) &&
    isTextOrAbsent(value.outputDeviceId) &&
    isTextOrAbsent(value.activeCategoryId ?? undefined) &&
    isTextOrAbsent(value.selectedId ?? undefined)
  )
}

/** A saved library with at least one show. */
export function isLoadablePersistedState(value: unknown): value is PersistedState {
  return isPersistedState(value) && value.projects.length > 0
}

/** The content of a library file. */
export function isPersistedStateDocument(value: unknown): value is PersistedStateDocument {
  return isRecord(value) && value.version === 1 && isLoadablePersistedState(value.data)
}
