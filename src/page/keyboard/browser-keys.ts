import { type KeyPress, type ShortcutChord, shortcutFromEvent } from '#shared/keyboard/shortcuts'
import { Scope, type Stop } from '#shared/scope'
import { isTextEntryTarget } from './playback-surface'

/** What the browser would do with keys of its own, none of which edits text. */
const EVERYWHERE: readonly ShortcutChord[] = [
  ...['F3', 'Shift+F3', 'Mod+KeyF', 'Mod+KeyG', 'Mod+Shift+KeyG'], // search
  ...['Mod+KeyP', 'Mod+Shift+KeyP', 'Mod+KeyS', 'Mod+KeyO', 'Mod+KeyU'], // print, save, open, show the source
  ...['Mod+KeyN', 'Mod+Shift+KeyN', 'Mod+KeyT', 'Mod+Shift+KeyT'], // windows and tabs
  ...['Mod+KeyH', 'Mod+KeyJ', 'Mod+KeyD', 'Mod+Shift+KeyO', 'Mod+Shift+Delete', 'Mod+Shift+Backspace'], // history
  ...['Mod+Equal', 'Mod+Shift+Equal', 'Mod+Minus', 'Mod+Digit0'], // zoom
  ...['Mod+NumpadAdd', 'Mod+NumpadSubtract', 'Mod+Numpad0'],
  ...['F1', 'F6', 'F7', 'Shift+Escape'], // help, address, caret browsing, task manager
  ...['BrowserBack', 'BrowserForward', 'BrowserHome', 'BrowserSearch', 'BrowserFavorites'],
]
const ON_MACOS = ['Mod+BracketLeft', 'Mod+BracketRight', 'Mod+Alt+KeyF']
const ELSEWHERE = ['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+Home', 'Alt+KeyF', 'Alt+KeyE']
/** Reloading and the developer tools, which a development run keeps. */
const FOR_DEVELOPERS = [
  ...['F5', 'Shift+F5', 'Mod+F5', 'Mod+KeyR', 'Mod+Shift+KeyR', 'BrowserRefresh'],
  ...['F12', 'Mod+Shift+KeyI', 'Mod+Shift+KeyJ', 'Mod+Shift+KeyC', 'Mod+Alt+KeyI', 'Mod+Alt+KeyJ'],
]

/** Outside a text these would bring back what was last typed somewhere else. */
const UNDO: readonly ShortcutChord[] = ['Mod+KeyZ', 'Mod+Shift+KeyZ', 'Mod+KeyY']

/** Whether the browser would do something of its own with this key, in a text or outside of one. */
export function isBrowserKey(
  press: KeyPress,
  platform: string,
  { development = false, inText = false } = {},
): boolean {
  const chord = shortcutFromEvent(press)
  // On macOS the browser's keys have Command, and Control moves the caret; elsewhere it is Control.
  const foreign = platform === 'darwin' ? press.ctrlKey : press.metaKey
  if (!chord || foreign) return false
  if (!development && FOR_DEVELOPERS.includes(chord)) return true
  if (!inText && UNDO.includes(chord)) return true
  return EVERYWHERE.includes(chord) || (platform === 'darwin' ? ON_MACOS : ELSEWHERE).includes(chord)
}

const BACK_BUTTON = 3
const MIDDLE_BUTTON = 1

/**
 * Takes away what would reload, leave, resize, print or search the page in the middle of a show. The
 * events themselves go on: any of these keys may be a card's play key.
 */
export function refuseBrowserHabits(view: Window, platform: string, development = false): Stop {
  const scope = new Scope()
  const refuse = <Name extends keyof WindowEventMap>(
    name: Name,
    when: (event: WindowEventMap[Name]) => boolean,
  ) => {
    const listener = (event: WindowEventMap[Name]) => when(event) && event.preventDefault()
    view.addEventListener(name, listener, { capture: true, passive: false })
    scope.add(() => view.removeEventListener(name, listener, true))
  }
  refuse('keydown', (event) =>
    isBrowserKey(event, platform, { development, inText: isTextEntryTarget(event.target) }),
  )
  refuse('wheel', (event) => event.ctrlKey)
  refuse('contextmenu', (event) => !isTextEntryTarget(event.target))
  refuse('mousedown', (event) => event.button === MIDDLE_BUTTON && !isTextEntryTarget(event.target))
  refuse('mouseup', (event) => event.button >= BACK_BUTTON)

  // What was typed on other evenings is nobody's business in this one.
  const quiet = ({ target }: FocusEvent) => {
    if (target instanceof HTMLInputElement) target.autocomplete ||= 'off'
  }
  view.addEventListener('focusin', quiet)
  scope.add(() => view.removeEventListener('focusin', quiet))
  return () => scope.dispose()
}
