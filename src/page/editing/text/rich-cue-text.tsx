import type { TextFields } from '#shared/show/records'
import { cueText, cueTextRuns, safeRange, sliceRuns } from './runs'

interface RichCueTextProps {
  card: Pick<TextFields, 'noteText' | 'noteRuns'>
  className?: string
  /** Draws no more than the beginning; a character is never cut in two. */
  maxCharacters?: number
}

/** A text card's text in its colours. */
export function RichCueText({ card, className, maxCharacters = Number.POSITIVE_INFINITY }: RichCueTextProps) {
  const runs = sliceRuns(cueTextRuns(card), 0, safeRange(cueText(card), 0, maxCharacters).end)
  let from = 0
  return (
    <span className={['rich-cue-text', className].filter(Boolean).join(' ')}>
      {runs.map(({ text, color }) => {
        const key = from
        from += text.length
        return (
          <span key={key} style={color ? { color } : undefined}>
            {text}
          </span>
        )
      })}
    </span>
  )
}
