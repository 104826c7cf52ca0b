import { Scope, type Stop } from '#shared/scope'
import type { CueDocument } from './document'
import type { Mirror } from './mirror'

export interface FieldParts {
  readonly field: HTMLTextAreaElement
  /** The box of the coloured text under the field. */
  readonly paper: HTMLElement
  readonly mirror: Mirror
}

const HISTORY: Readonly<Record<string, 'undo' | 'redo'>> = { historyUndo: 'undo', historyRedo: 'redo' }

function historyKey(event: KeyboardEvent): 'undo' | 'redo' | undefined {
  const key = event.key.toLowerCase()
  if ((!event.ctrlKey && !event.metaKey) || event.altKey) return undefined
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo'
  return key === 'y' && event.ctrlKey && !event.shiftKey ? 'redo' : undefined
}

/**
 * Joins the field to the text that it edits. The field keeps all that the platform gives it; only undo is the
 * document's, since the field forgets its own with each text that a program sets.
 */
export function bindField({ field, paper, mirror }: FieldParts, cue: CueDocument): Stop {
  const page = field.ownerDocument
  const scope = new Scope()
  const selection = () => ({ start: field.selectionStart, end: field.selectionEnd })
  let placed = cue.state.get().placed

  const follow = () => {
    paper.scrollTop = field.scrollTop
  }

  /** What the program has written elsewhere in the text is brought into view, as typing does. */
  const reveal = (offset: number) => {
    const caret = mirror.caret(offset)
    const box = field.getBoundingClientRect()
    if (caret.top < box.top) field.scrollTop -= box.top - caret.top + caret.height
    else if (caret.bottom > box.bottom) field.scrollTop += caret.bottom - box.bottom + caret.height
    follow()
  }

  const show = () => {
    const state = cue.state.get()
    mirror.draw(state.runs)
    mirror.underline(state.composing)
    const rewritten = field.value !== state.text
    if (rewritten) {
      const { scrollTop } = field
      field.value = state.text
      if (state.selection) field.setSelectionRange(state.selection.start, state.selection.end)
      field.scrollTop = scrollTop
      follow()
    }
    if (state.placed === placed) return
    placed = state.placed
    if (!placed) return
    field.focus({ preventScroll: true })
    field.setSelectionRange(placed.start, placed.end)
    if (rewritten) reveal(placed.end)
  }

  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    listener: (event: HTMLElementEventMap[Name]) => void,
  ) => {
    field.addEventListener(name, listener)
    scope.add(() => field.removeEventListener(name, listener))
  }
  const select = () => {
    if (page.activeElement === field) cue.select(field.selectionStart, field.selectionEnd)
  }

  on('beforeinput', (event) => {
    // The event that tells of a moved caret may still be on its way.
    select()
    const step = HISTORY[event.inputType]
    if (!step) return cue.expect({ ...selection(), inputType: event.inputType })
    event.preventDefault()
    cue[step]()
  })
  on('input', () => cue.write(field.value, selection()))
  on('compositionstart', () => cue.beginComposition(selection()))
  on('compositionend', () => cue.endComposition(field.value, selection()))
  on('keydown', (event) => {
    const step = historyKey(event)
    if (!step || event.isComposing) return
    event.preventDefault()
    select()
    cue[step]()
  })
  on('scroll', follow)
  on('focus', select)
  page.addEventListener('selectionchange', select)
  scope.add(() => page.removeEventListener('selectionchange', select))
  scope.add(cue.state.subscribe(show))
  show()
  return () => scope.dispose()
}
