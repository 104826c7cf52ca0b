/** What may fill a placeholder; a missing or null value writes nothing. */
export type TextValue = string | number | null | undefined

/** Replaces every "{n}" by value n in a single pass, so that a show named "{1}" or "$&" stays as it is. */
export function fill(text: string, values: readonly TextValue[]): string {
  return text.replace(/\{(\d+)\}/g, (_, slot) => String(values[Number(slot)] ?? ''))
}
