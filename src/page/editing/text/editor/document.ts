import type { PhraseKind } from '#shared/editing/quick-phrases'
import { type Observable, observable } from '#shared/observable'
import type { TextTrack } from '#shared/show/records'
import {
  colorCueRange,
  compact,
  type EditHint,
  editCueText,
  MAX_CUE_TEXT,
  safeRange,
  type TextRange,
} from '../runs'
import { type CueContent, contentOf, inField, sameContent } from './content'
import { createHistory, type Moment, typingStretch } from './history'
import { spacedPhrase } from './phrase-place'

export type TextPatch = Partial<Omit<TextTrack, 'id' | 'kind'>>

/** What the editor was given by the view that shows it. */
export interface CueHost {
  readonly track: TextTrack
  readonly disabled: boolean
  readonly onUpdate: (patch: TextPatch) => void
}

export interface DocumentState extends Moment {
  /** What an input method has not finished yet. */
  readonly composing: TextRange | null
  /** Where the program has put the selection: the field takes over each new one, with the focus. */
  readonly placed: TextRange | null
  /** Why something was refused; a source text. */
  readonly message: string
}

const FULL = '提示内容已达到长度上限，请先删减一些文字。'
const TOO_MANY_COLORS = '颜色段落已达到上限，请先统一部分文字的颜色。'

/**
 * The text of one card while it is edited, without any view: the newest text is always here, and leaves as a patch
 * with every change. What an input method has not finished yet is shown and never leaves.
 */
export function createCueDocument(initial: CueHost) {
  const state = observable<DocumentState>({
    ...contentOf(initial.track),
    selection: null,
    composing: null,
    placed: null,
    message: '',
  })
  const history = createHistory()
  let host = initial
  let hint: EditHint | undefined
  /** What stood there before the input method began. */
  let composed: (CueContent & { readonly selection: TextRange }) | null = null

  const set = (patch: Partial<DocumentState>) => state.set({ ...state.get(), ...patch })
  const refuse = (message: string) => set({ message })
  const frozen = () => host.disabled || composed !== null

  function change(next: CueContent, patch: Partial<DocumentState>): void {
    const { ink } = state.get()
    const { text, runs } = next
    hint = undefined
    set({ text, runs, ink: next.ink, ...patch })
    host.onUpdate({
      ...(next.ink !== ink && { noteTextColor: next.ink }),
      noteText: text,
      noteRuns: runs,
      noteContentVersion: 1,
    })
  }

  /** A change that the program makes: the field gets its text and its selection from here. */
  function place(next: CueContent, selection: TextRange): void {
    change(next, { selection, placed: { ...selection }, message: '' })
  }

  /**
   * Puts a text in the place of a range, or refuses when the card would get too long. The field then has the focus
   * all the same: without it the next keys would mean the cards.
   */
  function insert(range: TextRange, inserted: string, inputType: string) {
    const { text, runs, ink, selection } = state.get()
    const next = text.slice(0, range.start) + inserted + text.slice(range.end)
    if (next.length > MAX_CUE_TEXT) return set({ message: FULL, placed: { ...(selection ?? range) } })
    const caret = range.start + inserted.length
    history.remember(state.get())
    place(
      { text: next, runs: editCueText(text, next, runs, { ...range, inputType }), ink },
      { start: caret, end: caret },
    )
  }

  /** Takes over what the card holds now, unless it came from here. */
  function adopt(): void {
    const content = contentOf(host.track)
    const before = state.get()
    if (sameContent(content, before)) return
    history.remember(before)
    const { selection } = before
    set({ ...content, selection: selection && safeRange(content.text, selection.start, selection.end) })
  }

  function step(moment: Moment | undefined): void {
    if (moment) place(moment, moment.selection ?? { start: moment.text.length, end: moment.text.length })
  }

  return {
    state: state as Observable<DocumentState>,
    /** The program can write now: nothing forbids it, and no input method is at work. */
    accepts: () => !frozen(),

    /** What the host gives at each drawing. Changes of the card from elsewhere wait for the end of a composition. */
    follow(next: CueHost): void {
      const { track, disabled } = host
      host = next
      const changed =
        next.disabled !== disabled ||
        next.track.noteText !== track.noteText ||
        next.track.noteRuns !== track.noteRuns ||
        next.track.noteTextColor !== track.noteTextColor
      if (changed && !composed) adopt()
    },

    /** The card is no longer shown: what comes late, as from the clipboard, is written into no card. */
    leave(): void {
      host = { ...host, disabled: true }
    },

    /** The operator has moved the caret or selected something. */
    select(start: number, end: number): void {
      const { selection } = state.get()
      if (selection?.start !== start || selection.end !== end) set({ selection: { start, end } })
    },

    /** The field is about to change. */
    expect(next: EditHint): void {
      hint = { ...next, inputType: next.inputType || hint?.inputType }
    },

    /** The field has changed. */
    write(text: string, selection: TextRange): void {
      if (host.disabled) return
      if (composed) {
        const { start, end } = composed.selection
        const runs = editCueText(composed.text, text, composed.runs, { start, end })
        set({ text, selection, runs, composing: { start, end: end + text.length - composed.text.length } })
        return
      }
      const before = state.get()
      // Some input methods tell the end of their work once more.
      if (text === before.text) return
      history.remember(before, typingStretch(hint, selection.end))
      change(
        { text, runs: editCueText(before.text, text, before.runs, hint), ink: before.ink },
        { selection },
      )
    },

    beginComposition(selection: TextRange): void {
      composed = { ...state.get(), selection }
    },

    endComposition(text: string, selection: TextRange) {
      const before = composed
      composed = null
      set({ composing: null })
      if (!before) return
      if (host.disabled || text === before.text) {
        // Given up, it leaves the card to what was written elsewhere meanwhile.
        set({ text: before.text, runs: before.runs, selection })
        return adopt()
      }
      const range = { ...before.selection, inputType: 'insertCompositionText' }
      history.remember(before, typingStretch(range, selection.end))
      change(
        { text, runs: editCueText(before.text, text, before.runs, range), ink: before.ink },
        { selection },
      )
    },

    /**
     * Colours the selection, or the whole text when there is none. No colour goes back to the default. One that is
     * still being chosen is one step with those before it.
     */
    color(color: string | undefined, choosing = false) {
      if (frozen()) return
      const before = state.get()
      const { text, ink, selection } = before
      const range = selection ?? { start: 0, end: 0 }
      const whole = range.start === range.end
      const runs = whole
        ? compact([{ text }])
        : colorCueRange(text, before.runs, range.start, range.end, color)
      if (!runs) return refuse(TOO_MANY_COLORS)
      const chosen = `color ${range.start} ${range.end}`
      history.remember(before, choosing ? { from: chosen, to: chosen } : undefined)
      place({ text, runs, ink: whole ? color : ink }, range)
    },

    /** A phrase that was clicked has a kind, one that was dropped a place. */
    insertPhrase(phrase: string, { at, kind }: { at?: number; kind?: PhraseKind }): void {
      if (frozen()) return
      const { text, selection } = state.get()
      const range =
        at === undefined ? (selection ?? { start: text.length, end: text.length }) : { start: at, end: at }
      const safe = safeRange(text, range.start, range.end)
      const spaced = spacedPhrase(text, phrase, { ...safe, clicked: kind, byCaret: selection !== null })
      insert(safe, spaced, 'insertText')
    },

    paste(pasted: string, { start, end }: TextRange): void {
      if (!frozen()) insert(safeRange(state.get().text, start, end), inField(pasted), 'insertFromPaste')
    },

    undo(): void {
      if (!frozen()) step(history.undo(state.get()))
    },
    redo(): void {
      if (!frozen()) step(history.redo(state.get()))
    },
    refuse,
  }
}

export type CueDocument = ReturnType<typeof createCueDocument>
