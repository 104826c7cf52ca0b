import { unpack } from '#shared/host/messages'
import { Emitter, preventable } from '../../events'
import type {
  HostWindow,
  OpenRequest,
  PageId,
  TitleBarColours,
  WindowEvents,
  WindowLook,
  WindowOptions,
} from '../../host'
import type { PageTarget } from '../browser/browser'
import { ClosedError, type Session } from '../browser/connection'
import { blankAddress } from '../browser/own-documents'
import { type ChromiumPlatform, grantPermissions } from '../platform'
import { watchHeartbeat } from './heartbeat'
import { type LivePage, preparePage } from './page'
import { type Bounds, type PageSize, Placement, requestedBounds } from './placement'

const KEYS = {
  Enter: { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
  Space: { key: ' ', code: 'Space', windowsVirtualKeyCode: 32, text: ' ' },
  Escape: { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27 },
} as const

/**
 * One window of the browser. What it is told before its page stands is done as soon as it does; when the browser
 * has died, the next `load` brings the page back in a new one.
 */
export class ChromiumWindow implements HostWindow {
  readonly page: PageId
  readonly on: Emitter<WindowEvents>['on']
  destroyed = false
  visible = false
  /** The browser's name for the page, once it has one. */
  pageTarget: string | undefined
  #platform: ChromiumPlatform
  #events: Emitter<WindowEvents>
  #options: WindowLook & Partial<WindowOptions>
  #background: string
  #placement: Placement
  #first: WindowOptions['first'] | null
  #popup: boolean
  #endHeartbeat = () => {}
  #opened: Promise<LivePage>
  #live: LivePage | null = null
  #shown = false
  /** Where the watcher beside the page runs. */
  #watcher: number | undefined
  #pointerHeld = false
  #openRule: (request: OpenRequest) => WindowLook | null = () => null
  /** Windows that the rule has allowed and the browser has not brought yet. */
  #allowed: { look: WindowLook; frameName: string; bounds: Bounds }[] = []
  #children = new Set<HostWindow>()

  constructor(
    platform: ChromiumPlatform,
    id: number,
    options: WindowLook | WindowOptions,
    popup?: PageTarget,
  ) {
    this.id = id
    this.page = id
    this.#platform = platform
    this.#options = options
    this.#background = options.background
    this.#events = new Emitter(platform.report)
    this.on = this.#events.on
    this.#placement = new Placement(options, this.#events, popup !== undefined)
    this.#popup = popup !== undefined
    this.#first = 'first' in options ? options.first : null
    this.#opened = this.#prepare(popup ? Promise.resolve(popup) : this.#open())
  }

  readonly id: number

  get minimised(): boolean {
    return this.#placement.state === 'minimized'
  }
  get maximised(): boolean {
    return this.#placement.state === 'maximized'
  }
  get fullScreen(): boolean {
    return this.#placement.state === 'fullscreen'
  }
  get contentSize(): { width: number; height: number } {
    return this.#placement.size
  }
  get address(): string {
    return this.#live?.documents.address ?? 'about:blank'
  }

  show(): void {
    if (this.visible) return
    this.visible = true
    this.#events.emit('show')
    if (this.minimised) this.restore()
  }
  hide(): void {
    if (!this.visible) return
    this.visible = false
    this.#events.emit('hide')
    this.minimise()
  }
  focus(): void {
    if (this.minimised) this.restore()
    this.#do(({ session }) => session.call('Page.bringToFront'))
  }
  restore(): void {
    this.#do(() => this.#placement.set('normal'))
  }
  minimise(): void {
    this.#do(() => this.#placement.set('minimized'))
  }
  maximise(): void {
    this.#do(() => this.#placement.set('maximized'))
  }
  unmaximise(): void {
    this.restore()
  }
  setFullScreen(on: boolean): void {
    if (on && this.#options.canEnterFullScreen === false) return
    this.#do(() => this.#placement.set(on ? 'fullscreen' : 'normal'))
  }

  place(bounds: Bounds): void {
    this.#do(() => this.#placement.place(bounds))
  }

  close(): void {
    if (this.destroyed) return
    const event = preventable()
    this.#events.emit('close', event)
    if (!event.prevented) this.destroy()
  }

  destroy(): void {
    if (this.destroyed) return
    const closing = this.#opened.then(({ id }) => this.#platform.browser.closePage(id))
    closing.catch(() => {})
    this.ended()
  }

  /** Its page is gone for good. */
  ended(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.visible = false
    this.#leavePage('The window has closed')
    for (const child of [...this.#children]) child.destroy()
    this.#events.emit('closed')
    this.#platform.windowClosed(this)
  }

  setBackground(colour: string): void {
    this.#background = colour
    this.#do(({ session }) => showBackground(session, colour))
  }

  /** The system draws the title bars. */
  setTitleBarColours(_colours: TitleBarColours): void {}

  setZoom(factor: number): void {
    this.#do(() => this.#placement.zoom(factor))
  }

  async load(address: string): Promise<void> {
    if (this.destroyed) throw new ClosedError('The window has closed')
    const opened = await this.#opened.catch((error) => {
      if (this.destroyed) return null
      // A window that can't be opened will never show why.
      this.ended()
      throw error
    })
    if (!opened) return
    const { documents } = opened
    try {
      const first = this.#first
      this.#first = null
      // The browser hears of the permissions before it gets the page, and nobody waits for its word.
      const granted = grantPermissions(this.#platform, this.page, address)
      first?.release()
      const [arrived] = await Promise.all([first && documents.first(), granted])
      if (this.destroyed) return
      if (first && arrived === 'loaded' && (await isPage(opened, first.address))) return
      await documents.load(address)
    } catch (error) {
      if (!this.destroyed) throw error
    }
  }

  send(channel: string, ...args: unknown[]): void {
    this.#live?.bridge?.send(channel, args)
  }

  pressKey(name: keyof typeof KEYS): void {
    this.#do(async ({ session }) => {
      await session.call('Input.dispatchKeyEvent', { type: 'keyDown', ...KEYS[name] })
      await session.call('Input.dispatchKeyEvent', { type: 'keyUp', ...KEYS[name] })
    })
  }

  setOpenRule(rule: (request: OpenRequest) => WindowLook | null): void {
    this.#openRule = rule
  }

  /** The page's session, for what the host does in it; rejects when there is no page. */
  async session(): Promise<Session> {
    return (await this.#opened).session
  }

  async holdPointer(on: boolean): Promise<void> {
    this.#pointerHeld = on
    if (this.#live) await this.#tellPointer(this.#live.session)
  }

  async #tellPointer(session: Session): Promise<void> {
    if (this.#watcher === undefined) return
    const expression = `holdPointer(${this.#pointerHeld})`
    await session.call('Runtime.evaluate', { expression, contextId: this.#watcher })
  }

  /** The browser brings a window that this page has opened. */
  adopt(popup: PageTarget): void {
    const allowed = this.#allowed.shift()
    if (!allowed || this.destroyed) {
      this.#platform.browser.refusePage(popup)
      return
    }
    const window = this.#platform.addPopup(allowed.look, popup, allowed.bounds)
    this.#children.add(window)
    window.on('closed', () => this.#children.delete(window))
    this.#events.emit('opened', { window, frameName: allowed.frameName })
    window.show()
  }

  pageCrashed(reason: string, exitCode: number): void {
    // What the main page has drawn there is gone with it; the browser would show a message of its own.
    if (this.#popup) {
      this.destroy()
      return
    }
    this.#live?.documents.end(new ClosedError('The page has crashed'))
    this.#events.emit('pageGone', { reason, exitCode })
  }

  /** The browser died with its pages. */
  browserGone(exitCode: number): void {
    if (this.destroyed) return
    // What the page has drawn there is gone with it.
    if (this.#popup) {
      this.ended()
      return
    }
    this.#leavePage('The browser has gone')
    this.#live = null
    this.#first = null
    this.#opened = this.#prepare(this.#open())
    this.#events.emit('pageGone', { reason: 'browser-gone', exitCode })
  }

  #leavePage(reason: string): void {
    this.#endHeartbeat()
    this.#placement.detach()
    if (!this.#live) return
    this.#live.documents.end(new ClosedError(reason))
    this.#platform.screen.pageEnded(this.#live.session)
  }

  #do(action: (page: LivePage) => Promise<unknown>): void {
    const done = this.#opened.then((page) => (this.destroyed ? undefined : action(page)))
    done.catch((error) => {
      if (!(error instanceof ClosedError) && !this.destroyed) {
        this.#platform.report('The window did not follow', error)
      }
    })
  }

  #open(): Promise<PageTarget> {
    const look = { ...this.#options, background: this.#background }
    return this.#platform.browser.open(this.#first?.address ?? blankAddress(look), look)
  }

  #prepare(opening: Promise<PageTarget>): Promise<LivePage> {
    const { scripts, channels, rules, screen, report } = this.#platform
    const mayNavigate = (address: string, topFrame: boolean) => {
      const event = preventable({ address, topFrame })
      this.#events.emit('navigate', event)
      return !event.prevented
    }
    const opened = opening.then(async (target) => {
      const { session } = target
      this.pageTarget = target.id
      // Before the first page has drawn, the browser would put a ground of its own over that of the window.
      showBackground(session, this.#first ? null : this.#background).catch(() => {})
      this.#listen(session)
      const live = await preparePage(target, {
        page: this.page,
        options: this.#options,
        scripts,
        channels,
        report,
        headers: (request) => rules.headers(request),
        mayNavigate,
        watched: (text, context) => {
          if (text.startsWith('started')) {
            this.#watcher = context
            screen.watcherStands(session, context)
            if (this.#pointerHeld) this.#tellPointer(session).catch(() => {})
          } else this.#watched(text)
        },
        documents: {
          mayLeave: (address) => mayNavigate(address, true),
          started: () => this.#events.emit('documentStart'),
          loaded: () => this.#loaded(session),
          painted: () => {
            this.setBackground(this.#background)
            this.#readyToShow()
          },
          failed: (failure) => this.#events.emit('loadFailed', failure),
        },
      })
      this.#platform.dress(session)
      this.#live = live
      this.#placement.attach(session, live.windowId)
      this.#endHeartbeat = watchHeartbeat(session, () => this.#events.emit('unresponsive'))
      return live
    })
    // Whoever loads a page hears of the failure.
    opened.catch(() => {})
    return opened
  }

  #listen(session: Session): void {
    session.on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      const look = this.#openRule({ address: url, frameName: windowName })
      if (!look) return
      this.#allowed.push({ look, frameName: windowName, bounds: requestedBounds(windowFeatures, look) })
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const departure =
        type === 'beforeunload' ? (this.#live?.documents.departure() ?? 'window closes') : null
      // Until the question is answered the page stands still, so it stays first and is closed afterwards.
      const accept = departure === 'to another document'
      session.call('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (departure === 'window closes') this.close()
    })
  }

  #loaded(session: Session): void {
    // The browser asks before it closes a window only where the page was used.
    session.call('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    this.#events.emit('loaded')
    this.#readyToShow()
  }

  #readyToShow(): void {
    if (this.#shown) return
    this.#shown = true
    this.#events.emit('readyToShow')
  }

  #watched(text: string): void {
    const { words, value } = unpack(text)
    if (words[0] === 'state') this.#do(() => this.#placement.pageChanged(value as PageSize))
    if (words[0] === 'escape') this.setFullScreen(false)
    if (words[0] === 'quit') this.#platform.quit()
    if (words[0] === 'focus') {
      this.#events.emit('focus')
      this.#platform.windowFocused(this)
    }
  }
}

/**
 * The browser may have shown a page of its own instead, about what went wrong, and the server refuses an address
 * that somebody else on this computer has used first.
 */
async function isPage({ documents, session }: LivePage, address: string): Promise<boolean> {
  if (documents.address !== address) return false
  const { result } = await session.call('Runtime.evaluate', {
    expression: 'performance.getEntriesByType("navigation")[0]?.responseStatus ?? 200',
    returnByValue: true,
  })
  return result.value === 200
}

/** What lies under the page; with null, the window itself shows through. */
async function showBackground(session: Session, colour: string | null): Promise<void> {
  const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(colour ?? '#000000')
  if (!digits) return
  const [r, g, b] = digits.slice(1).map((part) => Number.parseInt(part, 16)) as [number, number, number]
  await session.call('Emulation.setDefaultBackgroundColorOverride', {
    color: { r, g, b, a: colour === null ? 0 : 1 },
  })
}
