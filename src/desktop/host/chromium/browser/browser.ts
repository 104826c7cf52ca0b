import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { settledWithin } from '../../../jobs/settled-within'
import { t } from '../../../text/localization'
import { Emitter } from '../../events'
import { browserFlags } from './browser-flags'
import { type BrowserProcess, startBrowserProcess } from './browser-process'
import { ClosedError, Connection, type Session } from './connection'
import { emptyWindowTheme } from './empty-window'
import { isSnap, profileReleased } from './profile'

/** One page of the browser, in a window of its own. */
export interface PageTarget {
  readonly id: string
  readonly session: Session
  /** It stands still until `Runtime.runIfWaitingForDebugger`. */
  readonly waiting: boolean
  /** The session of a worker of this page. */
  worker(sessionId: string): Session
}

export interface BrowserEvents {
  /** A page opened another one by itself. */
  popup: { page: PageTarget; opener: string }
  pageEnded: string
  pageCrashed: { id: string; status: string; code: number }
  /** The browser ended while it had pages. */
  gone: { code: number | null; words: string }
}

export interface FirstLook {
  width: number
  height: number
  /** Seen until the page has drawn, where the system lets us choose it. */
  background: string
}

export interface BrowserSettings {
  executable: () => string
  profile: () => string
  asRoot: boolean
  testPort: boolean
  scheme: () => 'light' | 'dark'
  /** Tells the operator that there is no window yet; the answer takes that away again. */
  tellLate: () => () => void
  report: (message: string, error?: unknown) => void
}

interface Running {
  process: BrowserProcess
  connection: Connection
  pages: Set<string>
}

/** How long a start of the browser may take to bring its page. */
const PATIENCE_MS = {
  /**
   * Now and then a browser waits for ever, for the screen or for another program. A healthy one needs 0.2 s, on a busy
   * computer 1 s, and 7 s from a slow disk that hasn't read it since the computer was started.
   */
  first: 5_000,
  /** Such a browser is unpacked at its first start. */
  firstOfSnap: 15_000,
  /** A slow computer is given its time: most of the browser has been read by now. */
  again: 30_000,
  /** Long before the end of that, the operator hears why nothing happens. */
  untilTold: 7_000,
  /** A start that hands its window to the running browser kills that one after 20 s without an answer, music and all. */
  beside: 15_000,
}
const KILLED_MS = 2_000

/** The browser runs as long as it has windows, and starts again with the next one. */
export class Browser {
  readonly #events: Emitter<BrowserEvents>
  readonly on: Emitter<BrowserEvents>['on']
  #settings: BrowserSettings
  #running: Running | null = null
  #opening: Promise<unknown> = Promise.resolve()
  #expected: { address: string; take: (page: PageTarget) => void } | null = null
  /** Where the player's own pages come from. */
  readonly #origins = new Set<string>()
  /** Pages that were told to close and may still be there. */
  readonly #leaving = new Set<string>()
  readonly #patienceMs: typeof PATIENCE_MS
  #isStuck = false
  /** The program ends: no browser starts any more. */
  #closed = false

  constructor(settings: BrowserSettings, patienceMs = PATIENCE_MS) {
    this.#settings = settings
    this.#patienceMs = patienceMs
    this.#events = new Emitter(settings.report)
    this.on = this.#events.on
  }

  /** Opens one window after the other. */
  open(address: string, look: FirstLook): Promise<PageTarget> {
    const page = this.#opening.then(() => this.#open(address, look))
    const note = (isStuck: boolean) => () => {
      this.#isStuck = isStuck
    }
    this.#opening = page.then(note(false), note(true))
    return page
  }

  /** It has just brought no window: whoever has to tell that needs another way. */
  get isStuck(): boolean {
    return this.#isStuck
  }

  closePage(id: string): void {
    this.#leaving.add(id)
    this.#running?.connection.browser.call('Target.closeTarget', { targetId: id }).catch(() => {})
  }

  /** Closes a page that nobody wants. The one that has opened it stands still until it goes on. */
  refusePage({ id, session }: PageTarget): void {
    this.closePage(id)
    session.call('Runtime.runIfWaitingForDebugger').catch(() => {})
  }

  call: Session['call'] = (method, ...parameters) => {
    const browser = this.#running?.connection.browser
    return browser ? browser.call(method, ...parameters) : Promise.reject(new Error('No browser is running'))
  }

  /** Resolves once no process of the browser is left, also of one that is just starting. */
  async close(): Promise<void> {
    this.#closed = true
    await this.#end()
    await this.#opening
  }

  kill(): void {
    this.#running?.process.kill()
  }

  /** Of the process that starts all helpers. */
  get processId(): number | undefined {
    return this.#running?.process.id
  }

  async #end(): Promise<void> {
    const running = this.#running
    if (!running) return
    running.pages.clear()
    running.connection.browser.call('Browser.close').catch(() => {})
    const late = setTimeout(() => running.process.kill(), 3_000)
    await running.process.ended
    clearTimeout(late)
  }

  async #open(address: string, look: FirstLook): Promise<PageTarget> {
    // With its last window the browser ends, and would take a new one along.
    if (this.#running && [...this.#running.pages].every((id) => this.#leaving.has(id))) await this.#end()
    const { href, origin } = new URL(address)
    this.#origins.add(origin)
    const executable = this.#settings.executable()
    const { first, firstOfSnap, beside } = this.#patienceMs
    if (this.#running) return this.#start(executable, href, look, beside)
    try {
      return await this.#start(executable, href, look, isSnap(executable) ? firstOfSnap : first)
    } catch (error) {
      if (this.#closed) throw error
      this.#settings.report('The browser is started once more', error)
      return this.#startAgain(executable, href, look)
    }
  }

  async #startAgain(executable: string, address: string, look: FirstLook): Promise<PageTarget> {
    const { again, untilTold } = this.#patienceMs
    let takeAway = () => {}
    const late = setTimeout(() => {
      takeAway = this.#settings.tellLate()
    }, untilTold)
    try {
      return await this.#start(executable, address, look, again)
    } finally {
      clearTimeout(late)
      takeAway()
    }
  }

  /** Starts the browser, or hands the window to the one that runs. A start that brings no page leaves nothing behind. */
  async #start(
    executable: string,
    address: string,
    { width, height, background }: FirstLook,
    patienceMs: number,
  ): Promise<PageTarget> {
    const { asRoot, testPort } = this.#settings
    const scheme = this.#settings.scheme()
    const profile = this.#settings.profile()
    if (!this.#running) await profileReleased(profile)
    if (this.#closed) throw new ClosedError('The program ends')
    const opened = new Promise<PageTarget>((take) => {
      this.#expected = { address, take }
    })
    const themeFolder = isSnap(executable) ? null : join(profile, 'toolkit')
    const process = startBrowserProcess(
      executable,
      browserFlags({ profile, address, width, height, asRoot, testPort, scheme }),
      // Only the browser that stays paints windows.
      this.#running ? {} : emptyWindowTheme(themeFolder, { scheme, background }),
    )
    const running = this.#running ?? this.#adopt(process)
    const late = sleep(patienceMs, null, { ref: false })
    const outcome = await Promise.race([opened, running.process.ended, late])
    this.#expected = null
    if (outcome && 'session' in outcome) return outcome
    if (running.process === process) this.#disown(running)
    process.kill()
    await settledWithin(process.ended, KILLED_MS)
    throw new Error(`${t('浏览器没有打开窗口：{0}', [executable])}\n${outcome?.words ?? ''}`.trim())
  }

  /**
   * macOS hands a link from mail to any browser of the kind that the operator uses, the player's too. Started without
   * our profile, the same program shows it among the operator's own pages.
   */
  #turnAway(page: PageTarget, address: string): void {
    this.refusePage(page)
    const { protocol, origin } = new URL(address)
    if (!['http:', 'https:'].includes(protocol) || this.#origins.has(origin)) return
    const { executable, report } = this.#settings
    spawn(executable(), [address], { detached: true, stdio: 'ignore' })
      .once('error', (error) => report('A link could not be handed on', error))
      .unref()
  }

  /** Whatever a browser still sends, and its end, count for nothing from now on. */
  #disown({ connection }: Running): void {
    connection.close()
    this.#running = null
  }

  #adopt(process: BrowserProcess): Running {
    const connection = new Connection(process.input, process.output, this.#settings.report)
    const running: Running = { process, connection, pages: new Set() }
    this.#running = running
    const { browser } = connection
    /** On macOS a page can come before its address. */
    const nameless = new Map<string, PageTarget>()
    const sort = (page: PageTarget, address: string) => {
      if (address === '') return void nameless.set(page.id, page)
      nameless.delete(page.id)
      if (this.#expected?.address !== address) return this.#turnAway(page, address)
      running.pages.add(page.id)
      this.#expected.take(page)
      this.#expected = null
    }

    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
      const id = targetInfo.targetId
      const page = {
        id,
        session: connection.session(sessionId),
        waiting: waitingForDebugger,
        worker: (worker: string) => connection.session(worker),
      }
      const opener = targetInfo.openerId
      if (!opener) return sort(page, targetInfo.url)
      running.pages.add(id)
      this.#events.emit('popup', { page, opener })
    })
    browser.on('Target.targetInfoChanged', ({ targetInfo }) => {
      const page = nameless.get(targetInfo.targetId)
      if (page) sort(page, targetInfo.url)
    })
    browser.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
      this.#leaving.delete(targetId)
      nameless.delete(targetId)
      connection.forget(connection.session(sessionId))
      if (running.pages.delete(targetId)) this.#events.emit('pageEnded', targetId)
    })
    browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) =>
      this.#events.emit('pageCrashed', { id: targetId, status, code: errorCode }),
    )
    void process.ended.then(({ code, words }) => {
      if (this.#running !== running) return
      this.#disown(running)
      if (running.pages.size > 0) this.#events.emit('gone', { code, words })
    })

    const filter = [{ type: 'page' }]
    browser.call('Target.setDiscoverTargets', { discover: true, filter }).catch(() => {})
    browser
      .call('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter })
      .catch(() => {})
    return running
  }
}
