import type { CSSProperties } from 'react'
import { isCardColor, isLightPaper } from '#shared/show/card-fields'
import type { ProgramFields, TextFields, Track } from '#shared/show/records'
import { DEFAULT_NOTE_FONT_SIZE } from '#shared/show/text-content'

type Styled = Pick<Track, 'cardColor'> & TextFields

const MIN_FONT_SIZE = 14
const MAX_FONT_SIZE = 48
const DARK_INK = '#20392F'
const LIGHT_INK = '#F5F7F1'

const FAMILIES = {
  sans: 'inherit',
  serif: '"Songti SC", "SimSun", Georgia, serif',
  mono: '"SFMono-Regular", Consolas, monospace',
}

export function validColor(value: unknown): string | undefined {
  return isCardColor(value) ? value : undefined
}

export function cueFontSize(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, value))
    : DEFAULT_NOTE_FONT_SIZE
}

/** The ink that can be read on a ground. */
export const inkOn = (paper: string): string => (isLightPaper(paper) ? DARK_INK : LIGHT_INK)

/** Paper, ink and letters of a text card, for the style sheets of every view that shows one. */
export function cueCardStyle(card: Styled): CSSProperties {
  const paper = validColor(card.cardColor)
  return {
    '--cue-paper': paper,
    '--cue-ink': validColor(card.noteTextColor) ?? (paper && inkOn(paper)),
    '--cue-font-size': `${cueFontSize(card.noteFontSize)}px`,
    '--cue-text-align': card.noteTextAlign ?? 'left',
    '--cue-font-family': FAMILIES[card.noteFontFamily ?? 'sans'],
    '--cue-font-weight': card.noteFontWeight === 'bold' ? 700 : 400,
    '--cue-font-style': card.noteItalic ? 'italic' : 'normal',
  } as CSSProperties
}

/** The same for a view that shows the card as a document: a programme sheet has a paper of its own. */
export function cueDocumentStyle(card: Styled & ProgramFields & Pick<Track, 'kind'>): CSSProperties {
  return cueCardStyle(card.kind === 'program' ? { ...card, cardColor: card.programBackground } : card)
}
