import {
  type ChangeEvent,
  type CompositionEvent,
  type FocusEvent,
  type KeyboardEvent,
  useRef,
  useState,
} from 'react'

export interface CardText {
  /** What the card holds, as it was last drawn. */
  value: string
  /** A text as the card may hold it. */
  bounded: (text: string) => string
  /** Called with every text that was typed; the same text again changes nothing. */
  commit: (text: string) => void
  /** Shown when the field is entered before anything was typed; typing goes on from it. */
  suggestion?: string | undefined
}

/**
 * A field whose every keystroke changes the card, while the unfinished syllables of an input method never do.
 * It belongs to one card: give it that card's identifier as its key.
 */
export function useCardText({ value, bounded, commit, suggestion }: CardText) {
  const [draft, setDraft] = useState<string | null>(null)
  const field = useRef({ focused: false, composing: false, edited: false, before: '' })
  /** Some input methods send one more change with the text that they have just finished. */
  const finished = useRef<string | null>(null)

  const show = (text: string) => setDraft(field.current.focused ? bounded(text) : null)
  function take(text: string): void {
    field.current.edited = true
    show(text)
    commit(bounded(text))
  }

  return {
    value: draft ?? value,
    onFocus() {
      field.current.focused = true
      if (field.current.composing) return
      finished.current = null
      setDraft(suggestion && value === '' && !field.current.edited ? bounded(suggestion) : null)
    },
    onBlur(_event: FocusEvent) {
      field.current.focused = false
      if (!field.current.composing) setDraft(null)
    },
    onCompositionStart({ currentTarget }: CompositionEvent<HTMLInputElement>) {
      field.current.composing = true
      field.current.before = currentTarget.value
      finished.current = null
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<HTMLInputElement>) {
      field.current.composing = false
      finished.current = currentTarget.value
      if (currentTarget.value === field.current.before) show(currentTarget.value)
      else take(currentTarget.value)
    },
    /** The text is written already: Enter gives the keys back to the show. */
    onKeyDown({ key, keyCode, currentTarget }: KeyboardEvent<HTMLInputElement>) {
      if (key === 'Enter' && keyCode !== 229 && !field.current.composing) currentTarget.blur()
    },
    onChange({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
      const text = target.value
      if (field.current.composing || (nativeEvent as InputEvent).isComposing) return setDraft(text)
      const repeated = text === finished.current
      finished.current = null
      if (repeated) show(text)
      else take(text)
    },
  }
}
