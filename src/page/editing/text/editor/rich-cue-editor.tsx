/*
 * Puts the editor of one text card together around a single cue document that lives as long as the
 * mounted component. The track, the disabled flag and the update callback go into that document
 * when it is created and again after each render. The toolbar, the phrase buttons and the field
 * act on the same document, while the message and help lines read its observable state. A phrase
 * that is being dragged reaches the field through a shared ref.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import type { TextTrack } from '#shared/show/records'
import { MARK, marked } from '../../../marks'
import { useUiPreferences } from '../../../preferences/store'
import { t } from '../../../text/i18n'
import { useObservable } from '../../../use-observable'
import { CueQuickPhrases } from '../../phrases/cue-quick-phrases'
import { cueCardStyle, cueDocumentStyle } from '../cue-style'
import './rich-cue-editor.css'
import { type CueDocument, createCueDocument, type TextPatch } from './document'
import { CueField } from './field'
import { CueTools } from './tools'

interface RichCueEditorProps {
  track: TextTrack
  disabled?: boolean
  onUpdate: (patch: TextPatch) => void
  /** Without it there is no choice of a paper. */
  onBackground?: ((color: string | undefined) => void) | undefined
  /** As a programme sheet: a document on its own paper, with more tools. */
  expanded?: boolean
  /** The text alone; disabled, it can still be scrolled. */
  bodyOnly?: boolean
  hideFormatting?: boolean
  toolbarId?: string | undefined
  quickPhrases?: boolean
}

/** Writes the text of a card. Another card gets another editor, so that nothing of the one before is left in it. */
export function RichCueEditor(props: RichCueEditorProps) {
  return <CueEditor key={props.track.id} {...props} />
}

function CueEditor({
  track,
  disabled = false,
  onUpdate,
  onBackground,
  expanded = false,
  bodyOnly = false,
  hideFormatting = false,
  toolbarId,
  quickPhrases = false,
}: RichCueEditorProps) {
  useUiPreferences()
  const host = { track, disabled, onUpdate }
  // The initializer runs on mount only, so the document outlasts later renders; newer props reach
  // it through follow below.
  const [cue] = useState(() => createCueDocument(host))
  // Set when a phrase drag begins and cleared when it finishes; as a ref it changes without a
  // render.
  const dragged = useRef<string | null>(null)
  const tools = !bodyOnly && !hideFormatting
  useLayoutEffect(() => cue.follow(host))
  // Here leave is returned, not called: React runs it as the cleanup. With cue as the dependency
  // that happens when the editor goes, such as when another track id changes the key, and not
  // after each render.
  useLayoutEffect(() => cue.leave, [cue])
  return (
    <div
      className={bodyOnly ? 'cue-editor body-only' : 'cue-editor'}
      style={expanded ? cueDocumentStyle(track) : cueCardStyle(track)}
      {...marked(MARK.keyExempt)}
    >
      {tools && (
        <CueTools {...host} cue={cue} expanded={expanded} onBackground={onBackground} id={toolbarId} />
      )}
      {tools && quickPhrases && track.kind === 'note' && (
        <CueQuickPhrases
          disabled={disabled}
          onInsert={(text, kind) => cue.insertPhrase(text, { kind })}
          onDragBegin={(text) => {
            dragged.current = text
          }}
          onDragFinish={() => {
            dragged.current = null
          }}
        />
      )}
      <CueField
        cue={cue}
        program={track.kind === 'program'}
        disabled={disabled}
        readOnly={disabled && bodyOnly}
        dragged={dragged}
      />
      <Message cue={cue} />
      {tools && <Help cue={cue} />}
    </div>
  )
}

function Message({ cue }: { cue: CueDocument }) {
  const message = useObservable(cue.state, (state) => state.message)
  return message === '' ? null : (
    <p role="status" className="cue-message">
      {t(message)}
    </p>
  )
}

function Help({ cue }: { cue: CueDocument }) {
  // A bare caret, where start equals end, counts as nothing selected, just like null.
  const selected = useObservable(
    cue.state,
    ({ selection }) => selection !== null && selection.start < selection.end,
  )
  // Counts UTF-16 units, the measure of MAX_CUE_TEXT, so "a😀" counts as 3.
  const length = useObservable(cue.state, ({ text }) => text.length)
  const { locale } = useUiPreferences()
  return (
    <p className="cue-help">
      <span>{t(selected ? '字体颜色仅应用于选中文字' : '未选中文字时，字体颜色应用于全文')}</span>
      <span className="figure">
        <span className="cue-count">{`${length.toLocaleString(locale)} / 20,000`}</span>
      </span>
    </p>
  )
}
