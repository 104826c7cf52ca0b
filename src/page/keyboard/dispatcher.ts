import { isGridNavigationKey } from '#shared/keyboard/play-keys'
import {
  displayShortcut,
  type ShortcutAction,
  type ShortcutChord,
  type ShortcutMap,
  stopWhileTyping,
  waveformVerticalZoomDirection,
  waveformZoomDirection,
} from '#shared/keyboard/shortcuts'
import type { Stop } from '#shared/scope'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import { askEscape } from '../escape'
import { ATTRIBUTE, byClass, byMark, CLASS, MARK } from '../marks'
import { t } from '../text/i18n'
import { COMMAND_FOR_SHORTCUT, type KeyboardCommands } from './commands'
import { EDITABLE, KeyPressFacts } from './key-press'
import { isOwnKey } from './own-keys'
import { isPointerInteraction } from './playback-focus'
import { focusPlaybackSurface, isOpenNativeSelect } from './playback-surface'
import { endsSyllables, endTyping, missesField, watchTyping } from './typing'

/** The window's own events, which the stage waveform hears. The zooms carry 1 (in) or -1 (out). */
export const WAVEFORM_ZOOM = 'ombrix:waveform-zoom'
export const WAVEFORM_AMPLITUDE = 'ombrix:waveform-amplitude'
export const WAVEFORM_MARKER = 'ombrix:waveform-marker'

export interface KeyboardHost {
  readonly page: Document
  readonly commands: KeyboardCommands
  readonly platform: string
  shortcuts(): ShortcutMap
  /** Asked of the Player: the page shows a selection only with its next frame, and the key may come before. */
  selectedIds(): readonly string[]
}

/** What becomes of a key. Undecided, it goes on to the next rule. */
type Decision =
  /** It goes on to the page as if nobody had looked at it. */
  | 'leave'
  | {
      run(): void
      /** Also for each repeat of a key that is held. */
      repeats?: boolean
      /** The page gets the key as well. */
      shared?: boolean
    }
  | undefined

interface Context extends KeyboardHost {
  leaveField(field: Element | null): void
  /** Whether Enter means the selection, though this card has the focus. */
  isPassed(trackId: string): boolean
}

type Rule = (press: KeyPressFacts, context: Context) => Decision

const inside = (selector: string) => (press: KeyPressFacts) => press.inside(selector) !== null
const capturing = inside(byMark(MARK.shortcutCapture))
const roles = (...names: string[]) => names.map((name) => `[role="${name}"]`).join(', ')

/**
 * Who gets a key: the first rule that decides. Their order is the behaviour: what lies on top comes
 * first, then the controls that own keys, then the show.
 */
const RULES: readonly Rule[] = [
  function whatEscapeCloses(press) {
    if (press.key !== 'Escape') return undefined
    const answer = askEscape(press.event, press.page, press.target)
    return typeof answer === 'function' ? { run: answer } : answer
  },

  function modalParts({ blocks }) {
    return blocks.modal ? 'leave' : undefined
  },

  function songPanelAndOpenLists(press) {
    const own = press.inside(byMark(MARK.songTransferPanel)) || isOpenNativeSelect(press.target)
    return own ? 'leave' : undefined
  },

  function recordingStudio(press, { commands }) {
    if (!press.inside(byMark(MARK.recordingStudio))) return undefined
    const { blocks, typing, composing } = press
    const free = !typing && !composing && !blocks.dialog && !blocks.dismissable
    return press.key === 'Escape' && free ? { run: commands.onEscape } : 'leave'
  },

  function programmeSheet(press, { commands }) {
    if (!commands.isProgramOpen()) return undefined
    const { key, typing, event } = press
    if (press.composing || capturing(press)) return 'leave'
    const free = !typing && !press.inside(PROGRAMME_CONTROLS)
    if (free && press.action === 'toggle') return { run: commands.onSpace }
    const plain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey
    return key === 'Enter' && plain && free ? { run: () => commands.onCloseProgram() } : 'leave'
  },

  function controlsWithKeysOfTheirOwn(press) {
    return isOwnKey(press) || press.composing || capturing(press) ? 'leave' : undefined
  },

  function dialogs(press, { commands }) {
    const open = press.blocks.dialog && !press.onSettingsBackground
    if (!open) return undefined
    if (press.isSpace && press.inside(byMark(MARK.packageDialog)) && press.inside(FORM_CONTROLS))
      return 'leave'
    if (press.page.querySelector(byMark(MARK.shortcutCapture))) return 'leave'
    if (!press.typing && press.action === 'toggle') return { run: commands.onSpace }
    return press.key === 'Escape' && !press.event.repeat ? { run: commands.onEscape } : 'leave'
  },

  function functionMenuBackground({ onSettingsBackground, action }) {
    return onSettingsBackground && action && !OVER_SETTINGS.has(action) ? 'leave' : undefined
  },

  function enterOnControls(press, { isPassed }) {
    if (press.key !== 'Enter') return undefined
    if (press.typing || press.inInspector) return 'leave'
    const onSlider = press.slider !== null && !press.inside('input')
    const card = press.inside(CARD)?.getAttribute(ATTRIBUTE.trackId)
    const plays = onSlider || (card != null && isPassed(card))
    return press.inside(CONFIRMING) && !plays ? 'leave' : undefined
  },

  function waveformZoom(press) {
    const vertical = waveformVerticalZoomDirection(press.event)
    const detail = vertical ?? waveformZoomDirection(press.event)
    if (!detail) return undefined
    const { blocks } = press
    if (press.ownedByTarget || press.inside(EDITABLE) || blocks.menu || blocks.dismissable) return 'leave'
    // A divider takes longer steps with Shift.
    if (press.slider?.getAttribute('role') === 'separator') return undefined
    return { repeats: true, run: () => tell(vertical ? WAVEFORM_AMPLITUDE : WAVEFORM_ZOOM, detail) }
  },

  function sliders({ slider, typing, key, blocks }) {
    if (!slider || typing) return undefined
    const divider = slider.getAttribute('role') === 'separator'
    if (ALONG.has(key) || (!divider && ACROSS.has(key))) return 'leave'
    return divider && key === 'Escape' && blocks.panelResize ? 'leave' : undefined
  },

  function steppingInControls(press) {
    const steps = press.action && STEPS.has(press.action)
    return steps && press.inside(`${EDITABLE}, ${roles('slider', 'listbox')}`) ? 'leave' : undefined
  },

  function keysWithoutAction(press, { commands }) {
    if (press.action) return undefined
    if (press.ownedByTarget || press.inInspector || press.inside(EDITABLE)) return 'leave'
    const run = press.chords.map((chord) => meaningOf(chord, press, commands)).find(Boolean)
    return run ? { run } : 'leave'
  },

  function actionsInFields(press, { leaveField }) {
    if (!press.ownedByTarget) return undefined
    const { stop } = press.shortcuts
    const mode = press.typing && press.action === 'stop' ? stopWhileTyping(stop) : 'ignore'
    if (mode === 'stop') return undefined
    return mode === 'ignore' ? 'leave' : { shared: true, run: () => leaveField(press.target) }
  },

  function actions({ action, page, event }, { commands }) {
    const command = action && commands[COMMAND_FOR_SHORTCUT[action]]
    if (!command) return 'leave'
    return {
      repeats: true,
      run() {
        const focused = page.activeElement
        if (focused && focused !== page.body) focusPlaybackSurface(focused, page)
        if (event.repeat && !SCROLLS.has(action)) return
        if (!event.repeat) recordPlaybackDiagnostic('input.action', { source: 'keyboard', reason: action })
        command()
      },
    }
  },
]

/** What a key that steers nothing else does. */
function meaningOf(
  chord: ShortcutChord,
  press: KeyPressFacts,
  commands: KeyboardCommands,
): (() => void) | null {
  if (isGridNavigationKey(chord)) return null
  // Before the cards: those of a show from elsewhere bring their keys along.
  if (chord === commands.duckShortcut()) return commands.onDuck
  if (chord !== commands.waveformMarkerShortcut()) return commands.quickPlayForKey(chord)
  const control = press.inside(PRESSABLE)
  // A card keeps the focus after the click that fired it.
  const marks = (!control || control.matches(CARD)) && !press.blocks.menu && !press.blocks.dismissable
  return marks ? () => tell(WAVEFORM_MARKER) : null
}

const FORM_CONTROLS = `input, select, button, ${roles('checkbox', 'radio')}`
const PRESSABLE = `button, a[href], summary, ${roles('button', 'menuitem')}`
const PROGRAMME_CONTROLS = [
  'input, textarea, select, button, a[href], summary',
  roles('button', 'checkbox', 'radio', 'switch', 'combobox', 'listbox', 'slider', 'spinbutton', 'menuitem'),
].join(', ')
/** What Enter confirms or presses by itself. */
const CONFIRMING = [
  'input, textarea, select, button, a[href], summary, form',
  roles('button', 'checkbox', 'switch', 'combobox', 'listbox', 'textbox'),
].join(', ')
const CARD = [CLASS.card, CLASS.row].map((name) => `${byClass(name)}[${ATTRIBUTE.trackId}]`).join(', ')

const ALONG = new Set(['ArrowLeft', 'ArrowRight', 'Home', 'End'])
const ACROSS = new Set(['ArrowUp', 'ArrowDown'])

const SCROLLS: ReadonlySet<ShortcutAction> = new Set(['scrollUp', 'scrollDown'])
const STEPS: ReadonlySet<ShortcutAction> = new Set([
  'selectPrevious',
  'selectNext',
  'volumeUp',
  'volumeDown',
  ...SCROLLS,
])
/** What plays goes on being steered while the function menu is open. */
const OVER_SETTINGS: ReadonlySet<ShortcutAction> = new Set([
  'play',
  'toggle',
  'stop',
  'previous',
  'next',
  'selectPrevious',
  'selectNext',
  'volumeUp',
  'volumeDown',
])

const tell = (name: string, detail?: number) => window.dispatchEvent(new CustomEvent(name, { detail }))

/** Takes the focus out of a field once that has seen the key, so that it can throw away what was half typed. */
function createFieldExit({ page, commands, platform, shortcuts }: KeyboardHost) {
  let leaving: { field: Element | null; timer: ReturnType<typeof setTimeout> } | null = null

  /** Answers the field that was being left. */
  function finish(): Element | null {
    if (!leaving) return null
    const { field, timer } = leaving
    leaving = null
    clearTimeout(timer)
    if (page.activeElement === field) (field as HTMLElement | null)?.blur()
    commands.onLeftField(displayShortcut(shortcuts().stop, platform, t))
    return field
  }

  return {
    finish,
    leaveField(field: Element | null): void {
      leaving = { field, timer: setTimeout(finish) }
    },
  }
}

/** A clicked card keeps the focus when a sequence or a phone moves the selection on. */
function watchClicked({ page, selectedIds }: KeyboardHost) {
  let before: readonly string[] | null = null
  const remember = () => {
    before = isPointerInteraction(page) ? selectedIds() : null
  }
  page.addEventListener('focusin', remember)
  return {
    isPassed: (id: string) => selectedIds().includes(id) || (before !== null && before !== selectedIds()),
    stopClicked: () => page.removeEventListener('focusin', remember),
  }
}

/** Of the keys that a lost text field has missed, the stop key alone does what it would have done in the field. */
function answerMissed({ action, event, shortcuts: { stop } }: KeyPressFacts, host: KeyboardHost): void {
  const stops = !endsSyllables(event) && action === 'stop' && !event.repeat
  const mode = stops ? stopWhileTyping(stop) : 'ignore'
  if (mode !== 'ignore') endTyping()
  if (mode === 'stop') host.commands.onEscape()
  else if (mode === 'ignore') host.commands.onLostField()
  else host.commands.onLeftField(displayShortcut(stop, host.platform, t))
}

/**
 * Sees every key of the window first, for as long as the page lives: installed anew it would stand behind
 * the listeners of an open popover, find that closed, and stop the music with the same Escape.
 */
export function installKeyboard(host: KeyboardHost): Stop {
  const { finish, leaveField } = createFieldExit(host)
  const { isPassed, stopClicked } = watchClicked(host)
  const context: Context = { ...host, leaveField, isPassed }
  const onKeyDown = (event: KeyboardEvent) => {
    // In a busy window the next key can come before the timer: it no longer belongs to the field.
    const press = new KeyPressFacts(event, host.page, host.shortcuts(), finish())
    if (missesField(event, press.target)) return answerMissed(press, host)
    let decision: Decision
    for (const rule of RULES) {
      decision = rule(press, context)
      if (decision) break
    }
    if (!decision || decision === 'leave') return
    if (!decision.shared) {
      event.preventDefault()
      event.stopPropagation()
    }
    if (event.repeat && !decision.repeats) return
    endTyping()
    decision.run()
  }
  const view = host.page.defaultView!
  const stopWatching = watchTyping(view)
  view.addEventListener('keydown', onKeyDown, true)
  return () => {
    view.removeEventListener('keydown', onKeyDown, true)
    stopClicked()
    stopWatching()
    endTyping()
  }
}
