import './pro-window.css'
import { isUiTheme, normalizeUiTheme, type UiTheme } from '#shared/preferences/ui-theme'
import { Scope } from '#shared/scope'
import type { ProWindowState } from '#shared/windows/bridge'
import { TITLE_BAR_HEIGHT, WINDOW_KINDS, type WindowKindName, windowName } from '#shared/windows/kinds'
import { installIcons } from '../controls/icon'
import { endTyping, missesField, watchTyping } from '../keyboard/typing'
import { ATTRIBUTE } from '../marks'
import { COPIED_ATTRIBUTES, copyStyles } from './copied-look'
import { keysFollowHand } from './keys-follow-hand'
import { leaveFullScreen } from './leave-full-screen'
import { localTitle } from './pro-window-title'

/** A further window, held by whoever opened it. */
export interface ProWindowView {
  readonly id: string
  readonly window: Window
  /** What the page draws into: a portal of React's, for example. */
  readonly root: HTMLElement
  /** Closes the window; its opener isn't told. */
  dispose(): void
  /** A UI theme for this window alone; any other word makes it follow the main window. */
  setTheme(mode: string): void
  setTitle(title: string): void
}

/**
 * Opens a blank window for the page to draw into. It follows the theme, the language and the styles of the main
 * window, and runs no script of its own. Null when the platform refuses; `onClose` hears when the window goes by itself.
 */
export async function openProWindow(
  kind: WindowKindName,
  title: string,
  width: number,
  height: number,
  onClose: () => void,
  position?: { x: number; y: number },
): Promise<ProWindowView | null> {
  await leaveFullScreen()
  const id = windowName(kind, crypto.randomUUID())
  const place = position ? `,left=${Math.round(position.x)},top=${Math.round(position.y)}` : ''
  const child = window.open('about:blank', id, `width=${width},height=${height}${place}`)
  if (!child) return null

  const { themed, fixedScale } = WINDOW_KINDS[kind]
  const bridge = window.ombrixProWindows
  const main = document.documentElement
  const page = child.document
  const look = page.documentElement
  const scope = new Scope()
  const bar = themed && bridge && main.dataset.caption !== 'system' ? addTitleBar(page) : null
  const colourTitleBar = themed && bridge ? titleBarColours((theme) => bridge.setTheme(id, theme)) : () => {}
  let ownTheme: UiTheme | null = null

  function copyLook() {
    if (child!.closed) return
    for (const name of COPIED_ATTRIBUTES) {
      const value = (name === 'data-theme' && ownTheme) || main.getAttribute(name)
      if (value === null) look.removeAttribute(name)
      else look.setAttribute(name, value)
    }
    if (fixedScale) look.style.setProperty('--scale', '1')
    page.title = localTitle(title)
    if (bar) bar.textContent = page.title
    colourTitleBar(look.dataset.theme)
  }

  function showState({ visible, fullscreen }: Omit<ProWindowState, 'id'>) {
    look.setAttribute(ATTRIBUTE.proWindowVisible, String(visible))
    look.dataset.proWindowFullscreen = String(fullscreen)
  }

  function hearState(state: ProWindowState | null) {
    if (scope.ended || child!.closed || state?.id !== id) return
    showState(state)
    colourTitleBar(look.dataset.theme)
  }

  function dispose() {
    scope.dispose()
    if (!child!.closed) child!.close()
  }

  function watch(target: Node, options: MutationObserverInit, changed: () => void) {
    const observer = new MutationObserver(changed)
    observer.observe(target, options)
    scope.add(() => observer.disconnect())
  }

  function onPageHide(target: Window, hidden: () => void) {
    target.addEventListener('pagehide', hidden)
    scope.add(() => target.removeEventListener('pagehide', hidden))
  }

  // Otherwise relative addresses of style sheets, typefaces and pictures would lead nowhere.
  const base = page.createElement('base')
  base.href = `${location.origin}/`
  page.head.append(base)
  copyStyles(document, page)
  copyLook()

  const root = page.createElement('div')
  root.className = 'pro-aux-root'
  page.body.className = 'pro-aux-body'
  page.body.replaceChildren(...(bar ? [bar, root] : [root]))
  installIcons(page)

  watch(document.head, { childList: true, characterData: true, subtree: true }, () =>
    copyStyles(document, page),
  )
  watch(main, { attributeFilter: [...COPIED_ATTRIBUTES] }, copyLook)

  showState({ visible: true, fullscreen: false })
  if (bridge) {
    scope.add(bridge.onState(hearState))
    // When this fails, the window's next report tells.
    bridge.getState(id).then(hearState, () => {})
  }
  onPageHide(window, dispose)
  child.addEventListener('keydown', (event) => void missesField(event), true)
  scope.add(watchTyping(child))
  scope.add(keysFollowHand(child))
  onPageHide(child, () => {
    scope.dispose()
    // The operator has closed it.
    endTyping()
    onClose()
  })
  child.focus()

  return {
    id,
    window: child,
    root,
    dispose,
    setTheme(mode) {
      ownTheme = isUiTheme(mode) ? mode : null
      copyLook()
    },
    setTitle(next) {
      title = next
      copyLook()
    },
  }
}

/** Puts the window into full screen, or out of it. */
export async function fullscreenProWindow({ id, window: child }: ProWindowView): Promise<boolean> {
  const bridge = window.ombrixProWindows
  if (bridge) return bridge.command(id, 'fullscreen')
  const page = child.document
  await (page.fullscreenElement ? page.exitFullscreen() : page.documentElement.requestFullscreen())
  return true
}

/** Stands in for the title bar where the system draws the window's buttons alone. */
function addTitleBar(page: Document): HTMLElement {
  page.documentElement.dataset.proNativeMonitor = 'true'
  page.documentElement.dataset.proPlatform =
    window.ombrixDesktop?.platform ?? (navigator.platform.includes('Mac') ? 'darwin' : 'win32')
  const bar = page.createElement('div')
  bar.className = 'monitor-window-titlebar'
  bar.style.cssText = `height: ${TITLE_BAR_HEIGHT}px; line-height: ${TITLE_BAR_HEIGHT}px`
  bar.setAttribute('aria-hidden', 'true')
  return bar
}

/** Tells the system each theme once; what it didn't take is told again with the next occasion. */
function titleBarColours(send: (theme: UiTheme) => Promise<boolean>) {
  let sent: UiTheme | null = null
  return (shown: string | undefined) => {
    const theme = normalizeUiTheme(shown)
    if (theme === sent) return
    sent = theme
    const forget = () => {
      if (sent === theme) sent = null
    }
    send(theme).then((taken) => taken || forget(), forget)
  }
}
