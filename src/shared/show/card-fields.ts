import { cutText } from '../text/cut'

/** Colour names of new music cards, in rotation. */
export const colorNames = ['teal', 'orange', 'cyan', 'coral', 'mint', 'amber'] as const
/** Colours of new categories, by index. */
export const categoryPalette = ['#11a99a', '#ef8b48', '#42aebe', '#f26f55', '#7ab8a7', '#d59a46'] as const

/** The fill of a music card that has no colour of its own. */
export const DEFAULT_MUSIC_CARD_FILL = '#196860'

/** Brightness of a paper, of 255, above which it is written on in dark ink. */
const LIGHT_PAPER = 150
const MAX_TAG_LABEL = 40
// Control characters and line separators would break a tag's single line.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const UNPRINTABLE = /[\u0000-\u001f\u007f\u2028\u2029]+/g

export function isCardColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
}

/** Of a card colour: dark letters are read best on it. */
export function isLightPaper(color: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
  return 0.299 * red! + 0.587 * green! + 0.114 * blue! > LIGHT_PAPER
}

export function validTagLabel(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_TAG_LABEL && value.search(UNPRINTABLE) < 0
}

export function normalizeTagLabel(value: unknown): string {
  return typeof value === 'string' ? cutText(value.replace(UNPRINTABLE, ' '), MAX_TAG_LABEL) : ''
}

function validTrackFontScale(value: unknown): value is number {
  return typeof value === 'number' && value >= 0.5 && value <= 1.5
}

/** A scale worth storing: 1 is what a card without one has. */
export function normalizeTrackFontScale(value: unknown): number | undefined {
  return validTrackFontScale(value) && value !== 1 ? value : undefined
}
