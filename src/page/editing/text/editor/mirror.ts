import type { NoteRun } from '#shared/show/records'
import type { TextRange } from '../runs'

type Line = readonly NoteRun[]

/** The highlight's name in the styles. */
const COMPOSING = 'cue-composing'

export interface Mirror {
  draw(runs: readonly NoteRun[]): void
  /** Underlines what an input method has not finished yet: the field's own line is as transparent as its letters. */
  underline(range: TextRange | null): void
  /** Where a caret at this place of the text stands. */
  caret(offset: number): DOMRect
}

/** The runs of each line, without its line break. */
function linesOf(runs: readonly NoteRun[]): Line[] {
  const lines: NoteRun[][] = [[]]
  for (const { text, color } of runs) {
    const [rest = '', ...further] = text.split('\n')
    if (rest !== '') lines.at(-1)!.push({ text: rest, color })
    for (const piece of further) lines.push(piece === '' ? [] : [{ text: piece, color }])
  }
  return lines
}

const sameLine = (one: Line, other: Line) =>
  one.length === other.length &&
  one.every(({ text, color }, at) => text === other[at]!.text && color === other[at]!.color)

/**
 * Draws the coloured text that lies under the field. It draws line by line and leaves the others alone: laid out as a
 * whole, a long text would make every keystroke slow.
 */
export function createMirror(element: HTMLElement): Mirror {
  const page = element.ownerDocument
  let drawn: Line[] = []
  let shown: readonly NoteRun[] | null = null

  /** The letter at a place of the text; at its end, the line break that is drawn behind it. */
  const locate = (offset: number): [Text, number] => {
    const pieces = page.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    let left = offset
    let node = pieces.nextNode() as Text
    while (left >= node.length) {
      left -= node.length
      node = pieces.nextNode() as Text
    }
    return [node, left]
  }

  const drawLine = (line: Line): Node => {
    const box = page.createElement('div')
    for (const { text, color } of line) {
      if (!color) {
        box.append(text)
        continue
      }
      const piece = page.createElement('span')
      piece.style.color = color
      piece.textContent = text
      box.append(piece)
    }
    // Also behind the last line, which would have no height when it is empty.
    box.append('\n')
    return box
  }

  return {
    draw(runs) {
      if (runs === shown) return
      shown = runs
      const lines = linesOf(runs)
      const most = Math.min(lines.length, drawn.length)
      let head = 0
      while (head < most && sameLine(lines[head]!, drawn[head]!)) head += 1
      let tail = 0
      while (tail < most - head && sameLine(lines.at(-1 - tail)!, drawn.at(-1 - tail)!)) tail += 1
      for (let left = drawn.length - head - tail; left > 0; left -= 1) element.children[head]!.remove()
      const fresh = lines.slice(head, lines.length - tail).map(drawLine)
      if (fresh.length > 0) {
        const next = element.children[head]
        if (next) next.before(...fresh)
        else element.append(...fresh)
      }
      drawn = lines
    },

    underline(range) {
      const view = page.defaultView
      const highlights = view?.CSS?.highlights
      if (!highlights || !range) {
        highlights?.delete(COMPOSING)
        return
      }
      const letters = page.createRange()
      letters.setStart(...locate(range.start))
      letters.setEnd(...locate(range.end))
      highlights.set(COMPOSING, new view.Highlight(letters))
    },

    caret(offset) {
      const letter = page.createRange()
      const [node, at] = locate(offset)
      letter.setStart(node, at)
      letter.setEnd(node, Math.min(at + 1, node.length))
      const { left, top, height } = letter.getClientRects()[0] ?? element.getBoundingClientRect()
      return new DOMRect(left, top, 0, height)
    },
  }
}
