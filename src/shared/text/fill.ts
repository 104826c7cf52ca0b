/** What may fill a placeholder; a missing or null value writes nothing. */
export type TextValue = string | number | null | undefined

/** English has another word for one of these. */
const COUNTED = 'cards|files|items|lines|requests|schedules|seconds|semitones|shows|tracks'
const OF_ONE: Readonly<Record<string, string>> = { ' were': ' was', ' have': ' has' }
/** Up to two words may stand before what is counted, as in "{0} newly added tracks were …". */
const PLACEHOLDER = new RegExp(
  `\\{(\\d+)\\}(?:((?: [\\w-]+){0,2}?) (${COUNTED})\\b(${Object.keys(OF_ONE).join('|')})?)?`,
  'g',
)

/** Replaces every "{n}" by value n in a single pass, so that a show named "{1}" or "$&" stays as it is. */
export function fill(text: string, values: readonly TextValue[]): string {
  return text.replace(PLACEHOLDER, (_, slot, between = '', counted = '', verb = '') => {
    const value = String(values[Number(slot)] ?? '')
    if (!counted) return value
    return value === '1'
      ? `1${between} ${counted.slice(0, -1)}${OF_ONE[verb] ?? ''}`
      : `${value}${between} ${counted}${verb}`
  })
}
