import type { NoteRun, TextTrack } from '#shared/show/records'
import { cueText, cueTextRuns } from '../runs'

/** What a card's text consists of. */
export interface CueContent {
  readonly text: string
  readonly runs: readonly NoteRun[]
  /** The colour of everything that has none of its own. */
  readonly ink: string | undefined
}

/** A text field counts every line break as one unit, and all positions here are counted in its text. */
export const inField = (text: string) => text.replace(/\r\n?/g, '\n')

/** The card's text as a field holds it; old texts may have other line breaks. */
export function contentOf(card: TextTrack): CueContent {
  const text = cueText(card)
  const runs = cueTextRuns(card)
  const content = { text: inField(text), ink: card.noteTextColor }
  if (content.text === text) return { ...content, runs }
  const mended = runs.map((run, at) => {
    // Two runs can share one line break.
    const shared = run.text.endsWith('\r') && runs[at + 1]?.text.startsWith('\n')
    return { ...run, text: inField(shared ? run.text.slice(0, -1) : run.text) }
  })
  return { ...content, runs: mended.filter((run) => run.text !== '') }
}

export function sameContent(one: CueContent, other: CueContent): boolean {
  if (one.text !== other.text || one.ink !== other.ink) return false
  if (one.runs === other.runs) return true
  return (
    one.runs.length === other.runs.length &&
    one.runs.every(({ text, color }, at) => text === other.runs[at]!.text && color === other.runs[at]!.color)
  )
}
