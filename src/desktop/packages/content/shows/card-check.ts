import type { AudioTrack, Project, Track } from '#shared/show/records'
import { pickFields } from './fields'

/** Throws, in words, when a show can't be what it is offered as. */
export type ProjectCheck = (project: Project) => void

export function passes<T>(check: (value: T) => void, value: T): boolean {
  try {
    check(value)
    return true
  } catch {
    return false
  }
}

/** The show with one card and only the categories that it names: this is checked for card after card. */
export function showsOfOneCard({ id, name, categories }: Project): (card: Track) => Project {
  const known = new Map(categories.map((category) => [category.id, category]))
  return (card) => {
    const named = new Set([card.categoryId, card.standbyCategoryId])
    return { id, name, categories: [...named].flatMap((one) => known.get(one ?? '') ?? []), tracks: [card] }
  }
}

/** The card with those groups of options that are accepted, each on top of the ones before. */
export function withAccepted(
  card: AudioTrack,
  options: object,
  groups: readonly (readonly string[])[],
  accepts: (card: AudioTrack) => boolean,
): AudioTrack {
  let accepted = card
  for (const group of groups) {
    const more = { ...accepted, ...pickFields(options, group) }
    if (accepts(more)) accepted = more
  }
  return accepted
}
