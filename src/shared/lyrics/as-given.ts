/** Counted without a list of them: this is asked for every line of every document. */
function fieldCount(record: object): number {
  let count = 0
  for (const _ in record) count += 1
  return count
}

/** The record as it was given, where the clean one says just the same. */
export function asGiven<T extends object>(given: object, clean: T): T {
  for (const field in clean) if ((given as T)[field] !== clean[field]) return clean
  return fieldCount(given) === fieldCount(clean) ? (given as T) : clean
}

/** The list as it was given, where it holds the same records. */
export function listAsGiven<T>(given: readonly unknown[], clean: readonly T[]): readonly T[] {
  const isSame = given.length === clean.length && clean.every((record, at) => record === given[at])
  return isSame ? (given as readonly T[]) : clean
}
