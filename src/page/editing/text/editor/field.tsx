import { type DragEvent, type MouseEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { MARK, marked } from '../../../marks'
import { t } from '../../../text/i18n'
import { CUE_PHRASE_DRAG_TYPE } from '../../phrases/cue-quick-phrases'
import { MAX_CUE_TEXT } from '../runs'
import { bindField, type FieldParts } from './bind-field'
import type { CueDocument } from './document'
import { cueDropCaret, type DropCaret } from './drop-caret'
import { EditMenu, type EditMenuPlace } from './edit-menu'
import { createMirror } from './mirror'

interface CueFieldProps {
  cue: CueDocument
  program: boolean
  disabled: boolean
  /** A text that is disabled can be scrolled, and nothing else. */
  readOnly: boolean
  /** The phrase that is on its way from this editor's own panel. */
  dragged: RefObject<string | null>
}

/**
 * The text in its colours: a plain text field, whose letters are transparent, under a drawing of the same text. Both
 * have the same box and the same type, so that every letter lies on its own.
 */
export function CueField({ cue, program, disabled, readOnly, dragged }: CueFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const paper = useRef<HTMLDivElement>(null)
  const parts = useRef<FieldParts>(null)
  const [caret, setCaret] = useState<DropCaret | null>(null)
  const [menu, setMenu] = useState<EditMenuPlace | null>(null)

  useLayoutEffect(() => {
    const mirror = createMirror(paper.current!)
    parts.current = { field: field.current!, paper: paper.current!, mirror }
    return bindField(parts.current, cue)
  }, [cue])

  const isPhrase = (event: DragEvent) => event.dataTransfer.types.includes(CUE_PHRASE_DRAG_TYPE)

  /** The place under a phrase of this panel; none where it can't be dropped. */
  function placeUnder(event: DragEvent): DropCaret | null {
    event.preventDefault()
    event.stopPropagation()
    if (dragged.current === null || !cue.accepts()) return null
    return cueDropCaret(parts.current!, event.clientX, event.clientY)
  }

  function dragOver(event: DragEvent) {
    if (!isPhrase(event)) return
    const place = placeUnder(event)
    event.dataTransfer.dropEffect = place ? 'copy' : 'none'
    setCaret(place)
  }

  function drop(event: DragEvent) {
    if (!isPhrase(event)) return
    const place = placeUnder(event)
    const phrase = dragged.current
    dragged.current = null
    setCaret(null)
    if (place && phrase !== null) cue.insertPhrase(phrase, { at: place.offset })
  }

  function openMenu(event: MouseEvent<HTMLTextAreaElement>) {
    event.preventDefault()
    const { selectionStart: start, selectionEnd: end } = event.currentTarget
    cue.select(start, end)
    setMenu({ x: event.clientX, y: event.clientY, start, end })
  }

  return (
    <div className="cue-field">
      <textarea
        ref={field}
        className="slim-bar"
        aria-label={t(program ? '节目单内容' : '提示内容')}
        placeholder={t(
          program ? '在这里编排演出流程，每一行都可以继续书写…' : '记录走场提示、灯光口令或演出备注…',
        )}
        maxLength={MAX_CUE_TEXT}
        spellCheck={false}
        disabled={disabled && !readOnly}
        readOnly={readOnly}
        tabIndex={readOnly ? -1 : undefined}
        onFocus={(event) => readOnly && event.currentTarget.blur()}
        onDragOver={dragOver}
        onDragLeave={() => setCaret(null)}
        onDrop={drop}
        onContextMenu={openMenu}
        {...marked(MARK.noteEditor, MARK.keyExempt)}
      />
      <div ref={paper} className="cue-mirror slim-bar" aria-hidden="true" />
      {caret && (
        <i className="cue-drop-caret" style={{ left: caret.left, top: caret.top, height: caret.height }} />
      )}
      {menu && (
        <EditMenu
          place={menu}
          cue={cue}
          disabled={disabled}
          onClose={() => setMenu(null)}
          onDone={() => field.current?.focus({ preventScroll: true })}
        />
      )}
    </div>
  )
}
