import { byMark, MARK } from '../marks'

/** Questions about who owns a key: the thing that has the focus, something open above it, or the show. */

/** Inputs that take no text: their keys only move or press them. */
const WORDLESS = new Set([
  'range',
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'image',
  'file',
  'hidden',
  'color',
])

const SETTINGS = byMark(MARK.playbackSettings)
const CAPTURE = byMark(MARK.shortcutCapture)

/** Confirmations and open menus own the keys; the function menu leaves them to playback. */
export const BLOCKING_LAYER = `[role="dialog"]:not(${SETTINGS}), [role="menu"], [role="listbox"]`

const OWNS_KEYS = [
  'input, textarea, select, button, a[href], summary',
  ...[
    'button',
    'tab',
    'slider',
    'separator',
    'switch',
    'checkbox',
    'radio',
    'combobox',
    'listbox',
    'textbox',
  ].map((role) => `[role="${role}"]`),
].join(', ')

export function asElement(target: EventTarget | null | undefined): Element | null {
  return target && 'closest' in target ? (target as Element) : null
}

/** Whether keys edit text there: time and number fields count, and so does an input method at work. */
export function isTextEntryTarget(target: EventTarget | null): boolean {
  const element = asElement(target)
  if (!element) return false
  if (element.closest('textarea, [role="textbox"]')) return true
  const input = element.closest('input')
  if (input) return !WORDLESS.has((input.getAttribute('type') ?? 'text').toLowerCase())
  const editable = element.closest('[contenteditable]')
  return editable !== null && editable.getAttribute('contenteditable')?.toLowerCase() !== 'false'
}

/** Whether something above the window owns the keys, apart from what is just closing. */
export function hasBlockingPlaybackDialog(page: Document, closing?: Element): boolean {
  return Array.from(page.querySelectorAll(BLOCKING_LAYER)).some((layer) => !closing?.contains(layer))
}

export function isCapturingShortcut(page: Document): boolean {
  return page.querySelector(CAPTURE) !== null
}

/** Whether playback keys work for this target although the function menu is open. */
export function isPlaybackSettingsBackground(target: EventTarget | null, page: Document): boolean {
  return (
    // What the target tells is known at once; the rest looks through the whole page.
    !asElement(target)?.closest(OWNS_KEYS) &&
    !isTextEntryTarget(target) &&
    page.querySelector(SETTINGS) !== null &&
    !hasBlockingPlaybackDialog(page) &&
    !isCapturingShortcut(page)
  )
}

/** Whether a native list is open; undefined where the browser can't tell. */
export function nativeSelectState(select: Element): boolean | undefined {
  try {
    return select.matches(':open')
  } catch {
    return undefined
  }
}

export function isOpenNativeSelect(target: EventTarget | null): boolean {
  const select = asElement(target)?.closest('select')
  return select ? nativeSelectState(select) === true : false
}

/**
 * Takes the focus from a control so that the next key plays. Inside the function menu it goes to the
 * dialog itself, from where Tab and Escape keep their ways.
 */
export function focusPlaybackSurface(element: Element, page: Document): void {
  if (page.activeElement !== element) return
  const settings = element.closest<HTMLElement>(SETTINGS)
  if (settings && !hasBlockingPlaybackDialog(page)) settings.focus({ preventScroll: true })
  else (element as HTMLElement).blur()
}
