import type { Session } from '../browser/connection'

export interface LoadFailure {
  code: number
  description: string
  address: string
  topFrame: boolean
}

/** Why the browser asks before the present document goes, and so what it should hear. */
export type Departure = 'to another document' | 'to a refused address' | 'window closes'

export interface DocumentEvents {
  /** False keeps the top frame where it is. */
  mayLeave(address: string): boolean
  started(): void
  loaded(): void
  painted(): void
  failed(failure: LoadFailure): void
}

/** The browser names its network errors by text; these are the ones met on loopback. */
const CODES: Readonly<Record<string, number>> = {
  ERR_ABORTED: -3,
  ERR_CONNECTION_CLOSED: -100,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_UNSAFE_PORT: -312,
  ERR_EMPTY_RESPONSE: -324,
}
const FAILED = -2
const UNNAMED = ''

interface Frame {
  address: string
  top: boolean
}

/** Follows the documents of one page: which frame is where, and how each load goes. */
export class Documents {
  #session: Session
  #events: DocumentEvents
  #frames = new Map<string, Frame>()
  #frameOfContext = new Map<number, string>()
  #own = new Map<string, { ended: (how: 'loaded' | 'stopped') => void; failed: (error: Error) => void }>()
  #last: { id: string; ended: 'loaded' | 'stopped' | null } = { id: UNNAMED, ended: null }
  /** The newest call of `load`. */
  #wanted: object = {}
  /** A page was asked for; what fills the window until then is nobody's business. */
  #begun = false
  address = 'about:blank'
  /** The top frame is on its way to another document, or to the same one again. */
  #leaving = false
  /** The page has just asked for an address that it may not go to. */
  #refused = false
  /** The address that `load` is fetching. */
  expected: string | null = null

  constructor(session: Session, events: DocumentEvents) {
    this.#session = session
    this.#events = events

    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (!this.isTop(frameId) || disposition !== 'currentTab') return
      this.#leaving = events.mayLeave(url)
      this.#refused = !this.#leaving
    })
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (navigationType === 'sameDocument' || navigationType === 'historySameDocument') return
      if (!this.isTop(frameId)) return
      this.#leaving = true
      this.#refused = false
      if (this.#begun) events.started()
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      const top = frame.parentId === undefined
      this.#frames.set(frame.id, { address: frame.url, top })
      if (top) this.#arrive(frame.loaderId, frame.url)
      const failed = frame.unreachableUrl
      if (failed && !this.#own.has(frame.loaderId)) {
        events.failed({ code: FAILED, description: 'ERR_FAILED', address: failed, topFrame: top })
      }
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      this.#frames.set(frameId, { address: url, top: this.isTop(frameId) })
      if (this.isTop(frameId)) this.address = url
    })
    session.on('Page.frameDetached', ({ frameId }) => this.#frames.delete(frameId))
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (!this.#begun || !this.isTop(frameId) || loaderId !== this.#last.id) return
      if (name === 'firstPaint') events.painted()
      if (name !== 'load') return
      events.loaded()
      this.#end('loaded')
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (this.isTop(frameId) && !this.#last.ended) this.#end('stopped')
    })

    session.on('Runtime.executionContextCreated', ({ context }) => {
      this.#frameOfContext.set(context.id, context.auxData?.frameId)
    })
    session.on('Runtime.executionContextDestroyed', (event) => {
      this.#frameOfContext.delete(event.executionContextId)
    })
    session.on('Runtime.executionContextsCleared', () => this.#frameOfContext.clear())
  }

  /** Where a script runs, as the browser knows it. */
  frameOf(context: number): Frame | null {
    return this.#frames.get(this.#frameOfContext.get(context) ?? '') ?? null
  }

  isTop(frameId: string): boolean {
    return this.#frames.get(frameId)?.top ?? true
  }

  /** The document for which the browser has set out by itself, when it opened the window. */
  async first(): Promise<'loaded' | 'stopped'> {
    this.#begun = true
    const { id, ended } = this.#last
    return ended ?? new Promise((ended, failed) => this.#own.set(id, { ended, failed }))
  }

  /** Escape stops a page that is on its way. While nothing else is wanted, it sets out again. */
  async load(address: string): Promise<void> {
    const wanted = {}
    this.#wanted = wanted
    let how: 'loaded' | 'stopped'
    do how = await this.#navigate(address, () => this.#wanted === wanted)
    while (how === 'stopped')
  }

  async #navigate(address: string, isWanted: () => boolean): Promise<'loaded' | 'stopped'> {
    this.#begun = true
    this.expected = new URL(address).href
    this.#leaving = true
    const { loaderId = '', errorText } = await this.#session
      .call('Page.navigate', { url: address })
      .finally(() => {
        this.expected = null
      })
    if (errorText === 'net::ERR_ABORTED' && isWanted()) return 'stopped'
    if (errorText) {
      const description = errorText.replace('net::', '')
      // The browser's own page about the error still arrives; it is no second failure.
      this.#own.set(loaderId, { ended: () => {}, failed: () => {} })
      this.#events.failed({ code: CODES[description] ?? FAILED, description, address, topFrame: true })
      throw new Error(`${description}: ${address}`)
    }
    if (this.#last.id === loaderId && this.#last.ended) return this.#last.ended
    return new Promise((ended, failed) => this.#own.set(loaderId, { ended, failed }))
  }

  /** Nothing will load any more. */
  end(error: Error): void {
    for (const own of this.#own.values()) own.failed(error)
    this.#own.clear()
  }

  /** The top frame was kept from leaving; the next question before it goes is about closing again. */
  stay(): void {
    this.#leaving = false
  }

  /** Asked once for each question of the browser. */
  departure(): Departure {
    const refused = this.#refused
    this.#refused = false
    if (refused) return 'to a refused address'
    return this.#leaving ? 'to another document' : 'window closes'
  }

  #arrive(loaderId: string, address: string): void {
    this.#leaving = false
    this.address = address
    this.#last = { id: loaderId, ended: null }
    for (const [id, own] of [...this.#own]) {
      if (id === loaderId) continue
      this.#own.delete(id)
      // The first document has no name until it arrives.
      if (id === UNNAMED) {
        this.#own.set(loaderId, own)
        continue
      }
      own.failed(new Error('ERR_ABORTED: another document took its place'))
    }
  }

  #end(how: 'loaded' | 'stopped'): void {
    this.#last.ended = how
    this.#own.get(this.#last.id)?.ended(how)
    this.#own.delete(this.#last.id)
  }
}
