/** What may fill a placeholder; a missing or null value writes nothing. */
export type TextValue = string | number | null | undefined

/** English has another word for one of these. */
const COUNTED = 'cards|lines|requests|schedules|seconds|semitones|shows|tracks'
const PLACEHOLDER = new RegExp(`\\{(\\d+)\\}(?: (${COUNTED})\\b)?`, 'g')

/** Replaces every "{n}" by value n in a single pass, so that a show named "{1}" or "$&" stays as it is. */
export function fill(text: string, values: readonly TextValue[]): string {
  return text.replace(PLACEHOLDER, (_, slot, counted?: string) => {
    const value = String(values[Number(slot)] ?? '')
    if (!counted) return value
    return `${value} ${value === '1' ? counted.slice(0, -1) : counted}`
  })
}
