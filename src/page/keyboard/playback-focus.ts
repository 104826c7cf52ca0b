import { Scope, type Stop } from '#shared/scope'
import { byClass, byMark, CLASS, MARK } from '../marks'
import {
  asElement,
  BLOCKING_LAYER,
  focusPlaybackSurface,
  hasBlockingPlaybackDialog,
  isCapturingShortcut,
  isTextEntryTarget,
  nativeSelectState,
} from './playback-surface'

/** Areas whose controls give the keys back after a touch of the mouse. */
const SCOPE = [
  byMark(MARK.playbackSettings),
  ...[
    CLASS.inspector,
    CLASS.sidebar,
    CLASS.header,
    CLASS.masterVolume,
    CLASS.footer,
    CLASS.libraryHead,
    CLASS.libraryTopbar,
    CLASS.stageCommands,
    CLASS.stageClock,
    CLASS.stageLocate,
    CLASS.waveActions,
    CLASS.floatingWindow,
    CLASS.recordingStudio,
    CLASS.fontControl,
    CLASS.operationProgress,
  ].map(byClass),
].join(', ')

const CONTROL =
  'input, select, button, summary, [role="slider"], [role="button"], [role="switch"], [role="checkbox"], [role="radio"]'
const KEEPS_FOCUS = `${BLOCKING_LAYER}, ${byMark(MARK.shortcutCapture)}`
const POPUP = '[aria-haspopup]'
const SLIDER = 'input[type="range"], [role="slider"]'

type KeyResolver = (event: KeyboardEvent) => EventTarget | null

interface PageState {
  pointerInteraction: boolean
  resolveKey?: KeyResolver
}

const pages = new WeakMap<Document, PageState>()
const targets = new WeakMap<Event, EventTarget | null>()
const handedOff = new WeakSet<Event>()

function stateOf(page: Document): PageState {
  const state = pages.get(page) ?? { pointerInteraction: false }
  pages.set(page, state)
  return state
}

/** Whether the last thing the operator touched was the pointer, not a key. */
export function isPointerInteraction(page: Document): boolean {
  return pages.get(page)?.pointerInteraction ?? false
}

/** What a key is really aimed at; worked out once for each event, so that all who ask see the same. */
export function playbackTargetForEvent(event: KeyboardEvent, page: Document): EventTarget | null {
  if (!targets.has(event)) {
    const resolve = pages.get(page)?.resolveKey
    targets.set(event, resolve ? resolve(event) : event.target)
  }
  return targets.get(event) ?? null
}

/** Whether the key was taken from a closed list and belongs to playback, although its default action is prevented. */
export function isPlaybackFocusHandoff(event: KeyboardEvent): boolean {
  return handedOff.has(event)
}

/** The control that a press touches, when it is one that gives the keys back afterwards. */
function settingControl(target: EventTarget | null): HTMLElement | null {
  const element = asElement(target)
  const control = element?.closest<HTMLElement>(CONTROL) ?? element?.closest('label')?.control
  if (!control?.closest(SCOPE) || control.closest(KEEPS_FOCUS) || isTextEntryTarget(control)) return null
  if (control.matches('input[type="color"], input[type="file"], :disabled')) return null
  return control
}

const isSelect = (control: Element | null): control is HTMLSelectElement => control?.tagName === 'SELECT'

/**
 * Hands the keyboard back to playback after controls were used with the pointer: only when their own
 * handling has ended, and never from a control that the operator reached with Tab. Nothing is cancelled.
 */
export function installPlaybackFocusHandoff(page: Document): Stop {
  const view = page.defaultView!
  const state = stateOf(page)
  /** Controls whose click is being handled, and the timers that release them afterwards. */
  const clicks = new Map<HTMLElement, number>()
  let live = true
  /** The press that is under way on a control, and the control whose press has just ended. */
  let pressed: { pointerId: number; control: HTMLElement } | null = null
  let clicked: HTMLElement | null = null
  /** A native list opened by the pointer, and whether the click that opened it is over. */
  let select: HTMLSelectElement | null = null
  let selectClicked = false
  let selectWatch = 0
  /** The button of a drawn menu or popover opened by the pointer; `leftMenu` waits for the click that closes its menu. */
  let menu: HTMLElement | null = null
  let leftMenu: HTMLElement | null = null
  /** Raised by every Tab: a release that was waiting then no longer counts. */
  let visits = 0

  function releaseNow(control: HTMLElement): void {
    if (!live || page.activeElement !== control) return
    if (isTextEntryTarget(control) || hasBlockingPlaybackDialog(page) || isCapturingShortcut(page)) return
    if (control === select) forgetSelect()
    focusPlaybackSurface(control, page)
  }

  function release(control: HTMLElement): void {
    const visit = visits
    queueMicrotask(() => visits === visit && releaseNow(control))
  }

  function releaseAfterClick(control: HTMLElement): void {
    const visit = visits
    view.clearTimeout(clicks.get(control))
    const timer = view.setTimeout(() => {
      clicks.delete(control)
      if (visits === visit) release(control)
    }, 0)
    clicks.set(control, timer)
  }

  /**
   * In a busy window a key can come before the timers: by then the click has been handled all the same.
   * Answers whether the key was on its way to such a control.
   */
  function finishClicks(target: EventTarget | null): boolean {
    for (const [control, timer] of clicks) {
      view.clearTimeout(timer)
      clicks.delete(control)
      releaseNow(control)
      if (control === target) return page.activeElement !== control
    }
    return false
  }

  function releaseClosedSelect(): void {
    const candidate = select
    queueMicrotask(() => {
      if (!candidate || candidate !== select) return
      const open = nativeSelectState(candidate) ?? (pressed !== null || !selectClicked)
      if (!open) release(candidate)
    })
  }

  function forgetSelect(): void {
    select = null
    stopWatch()
  }

  function stopWatch(): void {
    view.cancelAnimationFrame(selectWatch)
  }

  function watch(candidate: HTMLSelectElement, seenOpen = false): void {
    selectWatch = view.requestAnimationFrame(() => {
      if (!live || candidate !== select || page.activeElement !== candidate) return
      const open = nativeSelectState(candidate)
      if (open === undefined) return
      if (!open && (seenOpen || !pressed)) release(candidate)
      else watch(candidate, seenOpen || open)
    })
  }

  function onPointerDown(event: PointerEvent): void {
    state.pointerInteraction = true
    if (menu) releaseAfterClick(menu)
    leftMenu = menu
    menu = null
    clicked = null
    stopWatch()
    pressed = null
    if (event.button !== 0 || !event.isPrimary) return

    const control = settingControl(event.target)
    if (control) pressed = { pointerId: event.pointerId, control }
    if (control?.matches(POPUP)) menu = control
    select = isSelect(control) ? control : null
    selectClicked = false
    if (select) watch(select)
  }

  function onPointerUp(event: PointerEvent): void {
    if (select && event.target === select) releaseClosedSelect()
    if (pressed?.pointerId !== event.pointerId) return
    clicked = pressed.control
    pressed = null
    if (clicked.matches(SLIDER)) release(clicked)
  }

  function onPointerCancel(): void {
    pressed = null
    clicked = null
  }

  function onClick(event: MouseEvent): void {
    // A click made by a key has no count; its control stays with the keyboard.
    if (event.detail === 0) return
    if (leftMenu) releaseAfterClick(leftMenu)
    leftMenu = null
    const control = settingControl(event.target)
    if (!control || ![clicked, pressed?.control, select].includes(control)) return
    clicked = null
    if (control === select) {
      selectClicked = true
      releaseClosedSelect()
    } else if (!isSelect(control)) {
      releaseAfterClick(control)
    }
  }

  function onChange(event: Event): void {
    // Not before the page has handled the choice: a list may hold other options without the focus.
    if (select && event.target === select) releaseAfterClick(select)
  }

  function onKeyUp(event: KeyboardEvent): void {
    if (select && event.target === select && (event.key === 'Enter' || event.key === 'Escape'))
      release(select)
    // Enter may choose in a menu that stays open: it then waits for the key that closes it.
    if (menu && (event.key === 'Enter' || event.key === 'Escape')) release(menu)
    if (event.key === 'Escape') menu = null
  }

  function onKeyDown(event: KeyboardEvent): void {
    state.pointerInteraction = false
    if (event.key !== 'Tab') return
    visits += 1
    forgetSelect()
    menu = null
    leftMenu = null
    clicked = null
  }

  /** A list that was opened with the pointer and closed again without a choice gives the next key to playback. */
  const resolveKey: KeyResolver = (event) => {
    if (event.key !== 'Tab' && finishClicks(event.target)) return page.activeElement
    const closed =
      select !== null &&
      event.target === select &&
      page.activeElement === select &&
      !pressed &&
      selectClicked &&
      event.key !== 'Tab' &&
      !event.isComposing &&
      event.keyCode !== 229 &&
      !hasBlockingPlaybackDialog(page) &&
      !isCapturingShortcut(page) &&
      !nativeSelectState(select)
    if (!closed || !select) return event.target
    const left = select
    forgetSelect()
    focusPlaybackSurface(left, page)
    handedOff.add(event)
    event.preventDefault()
    return page.activeElement
  }

  const listeners = new Scope()
  const on = <K extends keyof DocumentEventMap>(type: K, listen: (event: DocumentEventMap[K]) => void) => {
    page.addEventListener(type, listen, true)
    listeners.add(() => page.removeEventListener(type, listen, true))
  }
  on('pointerdown', onPointerDown)
  on('pointerup', onPointerUp)
  on('pointercancel', onPointerCancel)
  on('click', onClick)
  on('change', onChange)
  on('keyup', onKeyUp)
  on('keydown', onKeyDown)
  state.resolveKey = resolveKey

  return () => {
    live = false
    listeners.dispose()
    for (const timer of clicks.values()) view.clearTimeout(timer)
    stopWatch()
    if (state.resolveKey === resolveKey) state.resolveKey = undefined
  }
}
