import { clamp } from '#shared/values'
import { safeRange } from '../runs'
import type { Mirror } from './mirror'

export interface DropCaret {
  readonly offset: number
  /** Its box, from the corner of the field. */
  readonly left: number
  readonly top: number
  readonly height: number
}

/** The place in the text under a point of the window; none outside the field. */
export function cueDropCaret(
  { field, mirror }: { field: HTMLTextAreaElement; mirror: Mirror },
  x: number,
  y: number,
): DropCaret | null {
  const box = field.getBoundingClientRect()
  if (x < box.left || x > box.right || y < box.top || y > box.bottom) return null
  const found = field.ownerDocument.caretPositionFromPoint(x, y)
  if (found?.offsetNode !== field) return null
  const offset = safeRange(field.value, found.offset, found.offset).start
  const caret = mirror.caret(offset)
  return {
    offset,
    left: clamp(caret.left - box.left, 2, field.clientWidth - 3),
    top: clamp(caret.top - box.top, 0, Math.max(0, field.clientHeight - caret.height)),
    height: caret.height,
  }
}
