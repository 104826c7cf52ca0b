import { isRecord } from '#shared/values'

/**
 * The value without members that are unknown. What is known is told by an example: a record has its members, each
 * entry of a list those of its first one, and anything else may hold any value.
 */
export function projectKnown(value: unknown, example: unknown): unknown {
  if (Array.isArray(value) && Array.isArray(example)) {
    return value.map((entry) => projectKnown(entry, example[0]))
  }
  if (!isRecord(value) || !isRecord(example)) return value
  const known = Object.keys(example).filter((name) => Object.hasOwn(value, name))
  return Object.fromEntries(known.map((name) => [name, projectKnown(value[name], example[name])]))
}

/** Whether normalising has left everything as it was given; it may have added what was missing. */
export function providedValuesMatch(provided: unknown, canonical: unknown): boolean {
  if (Array.isArray(provided)) {
    return (
      Array.isArray(canonical) &&
      provided.length === canonical.length &&
      provided.every((entry, at) => providedValuesMatch(entry, canonical[at]))
    )
  }
  if (!isRecord(provided)) return Object.is(provided, canonical)
  return (
    isRecord(canonical) &&
    Object.entries(provided).every(
      ([name, value]) => Object.hasOwn(canonical, name) && providedValuesMatch(value, canonical[name]),
    )
  )
}
