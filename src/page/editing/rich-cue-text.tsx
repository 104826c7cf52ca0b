import type { NoteRun, TextFields } from '#shared/show/records'
import { normalizeNoteRuns } from '#shared/show/text-content'
import { cutText } from '#shared/text/cut'

interface RichCueTextProps {
  card: Pick<TextFields, 'noteText' | 'noteRuns'>
  className?: string
  /** Draws no more than the beginning; a character is never cut in two. */
  maxCharacters?: number
}

/** A text card's text in its colours. */
export function RichCueText({ card, className, maxCharacters = Number.POSITIVE_INFINITY }: RichCueTextProps) {
  const text = card.noteText ?? ''
  const runs = firstRuns(normalizeNoteRuns(text, card.noteRuns), maxCharacters)
  return (
    <span className={['rich-cue-text', className].filter(Boolean).join(' ')}>
      {runs.map(({ from, text, color }) => (
        <span key={from} style={color ? { color } : undefined}>
          {text}
        </span>
      ))}
    </span>
  )
}

function firstRuns(runs: readonly NoteRun[], length: number): (NoteRun & { from: number })[] {
  const shown: (NoteRun & { from: number })[] = []
  let from = 0
  for (const run of runs) {
    if (from >= length) break
    const text = cutText(run.text, length - from)
    shown.push({ ...run, text, from })
    from += run.text.length
  }
  return shown
}
