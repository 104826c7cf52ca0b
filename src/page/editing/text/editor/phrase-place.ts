import type { PhraseKind } from '#shared/editing/quick-phrases'
import type { TextRange } from '../runs'

interface PhrasePlace extends TextRange {
  /** Of a phrase that was clicked; one that was dropped stands exactly where it fell. */
  readonly clicked?: PhraseKind | undefined
  /** The operator has put the caret there. */
  readonly byCaret: boolean
}

const isSpace = (character: string) => /^\s$/.test(character)

/**
 * A phrase with the room that it needs around it: people and equipment begin a line, and what follows never
 * sticks to the phrase.
 */
export function spacedPhrase(
  text: string,
  phrase: string,
  { start, end, clicked, byCaret }: PhrasePlace,
): string {
  const before = text.slice(0, start)
  const line = before.slice(before.lastIndexOf('\n') + 1)
  let lead = ''
  if (clicked === 'resource') lead = line.trim() === '' ? '' : '\n'
  else if (clicked && !byCaret && before !== '' && !isSpace(before.at(-1)!)) lead = ' '
  return lead + phrase + (isSpace(text.slice(end, end + 1)) ? '' : ' ')
}
