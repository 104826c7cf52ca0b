import type { CSSProperties } from 'react'
import { DEFAULT_MUSIC_CARD_FILL, isCardColor } from '#shared/show/card-fields'

const PLAYED_FILL = '#9b120d'
/** Among cards that wear their own colours, a selected one turns to this. */
const PALE_PAPER = '#eef2e7'

const WHITE = '#FFFFFF'
const BLACK = '#000000'
const DARK_INK = '#211D1A'
/** Contrast at which a waveform and large letters can be made out, and at which small letters can be read. */
const VISIBLE = 3
const READABLE = 4.5

/** "idle" and "played" fill the card; "selection" is worn only while the card is selected. */
export type CardSurface = 'idle' | 'played' | 'selection' | 'playing'

export interface Paper {
  readonly fill: string
  readonly ink: string
  readonly wave: string
  /** Ground of the badges. */
  readonly badge: string
}

const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))

/** Relative luminance, from 0 to 1. */
export function luminance(color: string): number {
  const [red, green, blue] = channels(color).map((byte) => {
    const value = byte / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

/** Of two luminances. */
export function contrast(a: number, b: number): number {
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
}

export function blend(fill: string, tint: string, amount: number): string {
  const towards = channels(tint)
  const mixed = channels(fill).map((byte, at) => Math.round(byte * (1 - amount) + towards[at]! * amount))
  return `#${mixed.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

const contrastOf = (a: string, b: string) => contrast(luminance(a), luminance(b))

/** A light waveform for a dark ground, no paler than it has to be. */
function lightWaveOn(fill: string, background: number): string {
  const shades = [0.8, 0.9, 0.97].map((amount) => blend(fill, WHITE, amount))
  return shades.find((shade) => contrast(luminance(shade), background) >= VISIBLE) ?? WHITE
}

export function customPaper(fill: string): Paper {
  const background = luminance(fill)
  if (contrast(background, 1) >= VISIBLE) {
    const badge = blend(fill, BLACK, 0.14)
    return {
      fill,
      ink: WHITE,
      wave: lightWaveOn(fill, background),
      badge: contrastOf(badge, WHITE) >= READABLE ? badge : blend(fill, BLACK, 0.24),
    }
  }
  const soft = blend(fill, DARK_INK, 0.76)
  return {
    fill,
    ink: DARK_INK,
    wave: contrastOf(soft, fill) >= VISIBLE ? soft : DARK_INK,
    badge: blend(fill, WHITE, 0.14),
  }
}

const idlePaper = customPaper(DEFAULT_MUSIC_CARD_FILL)
const playedPaper = customPaper(PLAYED_FILL)

const BLACK_EDGE = '#000000a6'
const WHITE_EDGE = '#ffffffbf'

/** A thin edge that keeps small letters apart from what lies behind them. */
export function musicTextEdge(ink: unknown): string | undefined {
  if (!isCardColor(ink)) return undefined
  const light = luminance(ink)
  return contrast(light, 0) >= contrast(light, 1) ? BLACK_EDGE : WHITE_EDGE
}

function paperOf(surface: CardSurface, cardColor: unknown, playedColor: unknown): Paper {
  if (surface === 'played') return isCardColor(playedColor) ? customPaper(playedColor) : playedPaper
  return isCardColor(cardColor) ? customPaper(cardColor) : idlePaper
}

/** The colours of one music card, as the custom properties that its styles read. */
export function musicCardPalette(
  surface: CardSurface,
  cardColor: unknown,
  tagColor: unknown,
  playedColor: unknown,
): CSSProperties {
  const tag = isCardColor(tagColor) ? tagColor : undefined
  if (surface === 'playing') return { '--music-paper-tag': tag } as CSSProperties
  const { fill, ink, wave, badge } = paperOf(surface, cardColor, playedColor)
  /** Left out where it can't be made out: the tag is written in the paper's ink then. */
  const tagOn = (ground: string) => (tag && contrastOf(tag, ground) >= VISIBLE ? tag : undefined)
  const isPlain = surface === 'selection'
  const paper = {
    '--music-paper-fill': fill,
    '--music-paper-ink': ink,
    '--music-paper-wave': wave,
    '--music-paper-badge': badge,
    '--music-paper-text-edge': musicTextEdge(ink),
    '--music-paper-selected': PALE_PAPER,
    '--music-paper-tag': isPlain ? tag : tagOn(fill),
    '--music-paper-tag-selected': tagOn(isPlain ? fill : PALE_PAPER),
  }
  return paper as CSSProperties
}
