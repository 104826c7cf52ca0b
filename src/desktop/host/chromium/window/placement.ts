import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { Emitter } from '../../events'
import type { WindowEvents, WindowLook } from '../../host'
import type { Session } from '../browser/connection'

export type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>

type Change =
  { event: 'minimise' | 'restore' | 'maximise' | 'unmaximise' } | { event: 'fullScreen'; on: boolean }

/** What a window tells when its state has changed, in the order in which it happened. */
function stateChanges(before: WindowState, after: WindowState): Change[] {
  if (before === after) return []
  const changes: Change[] = []
  if (before === 'minimized') changes.push({ event: 'restore' })
  if (before === 'fullscreen') changes.push({ event: 'fullScreen', on: false })
  if (before === 'maximized' && after !== 'minimized') changes.push({ event: 'unmaximise' })
  if (after === 'minimized') changes.push({ event: 'minimise' })
  if (after === 'fullscreen') changes.push({ event: 'fullScreen', on: true })
  if (after === 'maximized' && before !== 'minimized') changes.push({ event: 'maximise' })
  return changes
}

/** The size of a page as it sees it itself, and the room on its screen beside bars of the system. */
export interface PageSize {
  innerWidth: number
  innerHeight: number
  availWidth: number
  availHeight: number
}

export type Bounds = Pick<Protocol.Browser.Bounds, 'left' | 'top' | 'width' | 'height'>

/** Where a page wants its new window, as its request says it ("width=800"); never smaller than allowed. */
export function requestedBounds(features: readonly string[], look: WindowLook): Bounds {
  const asked = new Map(
    features.map((feature): [string, number] => {
      const [name = '', value = ''] = feature.split('=')
      return [name.trim().toLowerCase(), Number.parseInt(value, 10)]
    }),
  )
  const number = (name: string) => (Number.isFinite(asked.get(name)) ? asked.get(name) : undefined)
  return {
    width: Math.max(look.minWidth, number('width') ?? look.width),
    height: Math.max(look.minHeight, number('height') ?? look.height),
    left: number('left'),
    top: number('top'),
  }
}

type Size = Pick<WindowLook, 'width' | 'height' | 'minWidth' | 'minHeight'>

/** The operator has let go of the window's edge. */
const SETTLED_MS = 300

/** How long a system may take to bring a window back, and how often it is asked. */
const RESTORED_MS = 2000
const ASK_MS = 20

/** A zoomed page does not notice that its window changes, so the window is measured this often. */
const MEASURE_MS = 250

/** Size, state and zoom of one window. */
export class Placement {
  state: WindowState = 'normal'
  size: { width: number; height: number }
  #events: Emitter<WindowEvents>
  #session: Session | null = null
  #windowId = 0
  #zoom = 1
  /** What the window has around its page. */
  #rim = { width: 0, height: 0 }
  #timer: NodeJS.Timeout | undefined
  #least: { width: number; height: number }
  #settling: NodeJS.Timeout | undefined
  #room = { width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY }
  /** Its size was asked for without a look at the screen. */
  #unseen: boolean

  constructor(look: Size, events: Emitter<WindowEvents>, isPopup: boolean) {
    this.#unseen = !isPopup
    this.size = { width: look.width, height: look.height }
    this.#least = { width: look.minWidth, height: look.minHeight }
    this.#events = events
  }

  attach(session: Session, windowId: number): void {
    this.#session = session
    this.#windowId = windowId
    if (this.#zoom !== 1) void this.zoom(this.#zoom).catch(() => {})
  }

  detach(): void {
    clearInterval(this.#timer)
    clearTimeout(this.#settling)
    this.#session = null
  }

  async place(bounds: Bounds): Promise<void> {
    await this.#session?.call('Browser.setWindowBounds', { windowId: this.#windowId, bounds })
  }

  async set(state: WindowState): Promise<void> {
    // The browser changes between the special states only by way of the normal one.
    if (state !== 'normal') {
      await this.#setBounds('normal')
      await this.#becomesNormal()
    }
    await this.#setBounds(state)
    await this.measure()
  }

  /** The system takes its time to bring back a minimised window, and the browser refuses everything else until then. */
  async #becomesNormal(): Promise<void> {
    for (let waited = 0; waited < RESTORED_MS; waited += ASK_MS) {
      const bounds = await this.#bounds()
      if (!bounds || bounds.windowState === 'normal') return
      await sleep(ASK_MS)
    }
  }

  async measure(): Promise<void> {
    const bounds = await this.#bounds()
    if (!bounds) return
    const before = this.state
    this.state = bounds.windowState ?? 'normal'
    for (const change of stateChanges(before, this.state)) {
      if (change.event === 'fullScreen') this.#events.emit('fullScreen', change.on)
      else this.#events.emit(change.event)
    }
    if (this.#zoom !== 1 && this.state !== 'minimized') {
      const { width = 0, height = 0 } = bounds
      await this.#resize(width - this.#rim.width, height - this.#rim.height)
    }
  }

  /** The page tells its size whenever it changes, and when its window appears or vanishes. */
  async pageChanged(page: PageSize): Promise<void> {
    this.#room = { width: page.availWidth, height: page.availHeight }
    if (this.#unseen) {
      this.#unseen = false
      const { width, height } = this.size
      if (width > this.#room.width || height > this.#room.height) {
        // What the operator gets back by the window's button must fit as well.
        await this.place(this.#room)
        await this.set('maximized')
      }
    }
    if (this.#zoom === 1) {
      await this.#resize(page.innerWidth, page.innerHeight)
    }
    await this.measure()
  }

  async zoom(factor: number): Promise<void> {
    if (this.#zoom === 1 && factor !== 1) await this.#measureRim()
    this.#zoom = factor
    clearInterval(this.#timer)
    if (factor !== 1) this.#timer = setInterval(() => void this.measure().catch(() => {}), MEASURE_MS).unref()
    await this.applyZoom()
  }

  /** The browser has no command for its own zoom: the page gets a smaller screen, drawn larger. */
  async applyZoom(): Promise<void> {
    if (this.#zoom === 1) {
      await this.#session?.call('Emulation.clearDeviceMetricsOverride')
      return
    }
    await this.#session?.call('Emulation.setDeviceMetricsOverride', {
      width: Math.round(this.size.width / this.#zoom),
      height: Math.round(this.size.height / this.#zoom),
      scale: this.#zoom,
      deviceScaleFactor: 0,
      mobile: false,
      dontSetVisibleSize: true,
    })
  }

  async #resize(width: number, height: number): Promise<void> {
    if (width === this.size.width && height === this.size.height) return
    this.size = { width, height }
    if (this.#zoom !== 1) await this.applyZoom()
    this.#events.emit('resize')
    clearTimeout(this.#settling)
    this.#settling = setTimeout(() => void this.#grow().catch(() => {}), SETTLED_MS).unref()
  }

  /** The browser knows no smallest size: a window that was made too small grows again, as far as the screen goes. */
  async #grow(): Promise<void> {
    const { width, height } = this.size
    const missing = { width: this.#least.width - width, height: this.#least.height - height }
    const bounds = await this.#bounds()
    if (bounds?.windowState !== 'normal') return
    const before = { width: bounds.width ?? width, height: bounds.height ?? height }
    const grown = (side: 'width' | 'height') =>
      Math.max(before[side], Math.min(before[side] + missing[side], this.#room[side]))
    const after = { width: grown('width'), height: grown('height') }
    if (after.width !== before.width || after.height !== before.height) await this.place(after)
  }

  /** While the page still sees its true size. */
  async #measureRim(): Promise<void> {
    const bounds = await this.#bounds()
    this.#rim = {
      width: Math.max(0, (bounds?.width ?? 0) - this.size.width),
      height: Math.max(0, (bounds?.height ?? 0) - this.size.height),
    }
  }

  async #setBounds(windowState: WindowState): Promise<void> {
    const current = await this.#bounds()
    if (!current || current.windowState === windowState) return
    await this.#session?.call('Browser.setWindowBounds', {
      windowId: this.#windowId,
      bounds: { windowState },
    })
  }

  async #bounds(): Promise<Protocol.Browser.Bounds | undefined> {
    const answer = await this.#session?.call('Browser.getWindowBounds', { windowId: this.#windowId })
    return answer?.bounds
  }
}
