import { Scope, type Stop } from '#shared/scope'
import { asElement, isTextEntryTarget } from './playback-surface'

/** So long without a key, and the operator has seen that his text field is gone. */
const SEEN_AFTER_MS = 2000

/** The text field that the operator is in, in whichever window, until he leaves it by himself. */
let field: Element | null = null
/** When a key was last meant for it, or it lost the focus. */
let lastUse = 0
/** An input method holds syllables in it: a field that goes away never tells their end. */
let syllables = false

/** What can only be read is no place to type in. */
function textFieldAt(target: EventTarget | null): Element | null {
  const element = isTextEntryTarget(target) ? asElement(target) : null
  return (element as HTMLInputElement | null)?.readOnly ? null : element
}

/** He has turned to something else. */
export function endTyping(): void {
  field = null
}

/** Whether a key that a lost field has missed was to finish or drop its syllables, not to leave the field. */
export function endsSyllables({ key }: KeyboardEvent): boolean {
  const ends = syllables && (key === 'Escape' || key === 'Enter')
  if (ends) syllables = false
  return ends
}

/**
 * A text field can go away under the operator's hands, as when a phone selects another card, and what he types on would
 * steer the show. Takes away the key that was meant for such a field, and answers whether it was one. To be asked first
 * and once for each key.
 */
export function missesField(event: KeyboardEvent, target: EventTarget | null = event.target): boolean {
  const now = performance.now()
  const gets = textFieldAt(target)
  const isLost = !gets && field !== null && wasTaken(field) && now - lastUse < SEEN_AFTER_MS
  const meant = isLost ? field : gets
  field = meant && endsTyping(event, meant) ? null : meant
  lastUse = now
  if (isLost) {
    event.preventDefault()
    event.stopPropagation()
  }
  return isLost
}

/** It is gone or can't be used any more, or a dialog that opened by itself has the keys. */
function wasTaken(element: Element): boolean {
  const { defaultView, activeElement, body } = element.ownerDocument
  if (!defaultView || !element.isConnected || !activeElement || activeElement === body) return true
  const dialog = activeElement.closest('[role="dialog"]')
  return dialog !== null && !dialog.contains(element)
}

/** Whoever presses such a key expects to leave the field, or to close what it stands in. */
function endsTyping({ key, isComposing, keyCode }: KeyboardEvent, meant: Element): boolean {
  if (isComposing || keyCode === 229 || syllables) return false
  return key === 'Escape' || key === 'Tab' || (key === 'Enter' && !meant.matches('textarea'))
}

/** Each window of the player has a document of its own, whose text fields go with it. */
export function watchTyping(view: Window): Stop {
  const scope = new Scope()
  const on = <Name extends keyof WindowEventMap>(name: Name, hear: (event: WindowEventMap[Name]) => void) => {
    view.addEventListener(name, hear, true)
    scope.add(() => view.removeEventListener(name, hear, true))
  }
  const use = () => {
    lastUse = performance.now()
  }
  on('focusin', ({ target }) => {
    const entered = textFieldAt(target)
    if (!entered) return
    field = entered
    syllables = false
    use()
  })
  on('focusout', ({ target }) => {
    if (target === field) use()
  })
  on('compositionstart', () => {
    syllables = true
  })
  on('compositionend', () => {
    syllables = false
  })
  on('pointerdown', ({ target }) => {
    if (!field?.contains(asElement(target))) endTyping()
  })
  const { document: page } = view
  scope.add(() => {
    if (field?.ownerDocument === page) use()
  })
  return () => scope.dispose()
}
