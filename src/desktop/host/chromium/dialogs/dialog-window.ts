import { settledWithin } from '../../../jobs/settled-within'
import type { DocumentDialog, HostWindow } from '../../host'
import type { Browser, PageTarget } from '../browser/browser'
import type { Session } from '../browser/connection'
import { blankAddress, documentAddress } from '../browser/own-documents'
import type { Scripts } from '../scripts'
import { type DocumentEvents, Documents } from '../window/documents'

export type DialogOptions = Omit<DocumentDialog, 'parent'> & {
  parent?: HostWindow
  /** Grow or shrink to the height of the document. */
  fitHeight?: boolean
  /** Like any menu it closes, unanswered, when something else is asked. */
  isMenu?: boolean
  /** Takes the window away, unanswered. */
  signal?: AbortSignal
  /** The document stands, and can be changed. */
  onShown?(session: Session): void
}

export interface ModalParent extends HostWindow {
  session(): Promise<Session>
  /**
   * A press of the mouse does nothing there. The keys go on: a system may leave them with the window, or give them back
   * to it, and then they have to stop the music.
   */
  holdPointer(on: boolean): Promise<void>
}

const WORLD = 'dialog'
/** A page that hangs never answers, and most of all then the operator has to be asked and told. */
const PAGE_MS = 500

/** Nobody else follows the document of a dialog. */
const UNHEARD: DocumentEvents = {
  mayLeave: () => true,
  started() {},
  loaded() {},
  painted() {},
  failed() {},
}

/** The one kind of small window: for message boxes, confirmations and short menus. One is open at a time. */
export class DialogWindows {
  #browser: Browser
  #scripts: Scripts
  #last: Promise<unknown> = Promise.resolve()
  #answers = new Map<string, (answer: string | null) => void>()
  #dismissMenu = () => {}

  constructor(browser: Browser, scripts: Scripts) {
    this.#browser = browser
    this.#scripts = scripts
    browser.on('pageEnded', (id) => this.#answers.get(id)?.(null))
    browser.on('gone', () => {
      for (const answer of this.#answers.values()) answer(null)
    })
  }

  get areStuck(): boolean {
    return this.#browser.isStuck
  }

  /** The `id` of the pressed button, or null when the window or its parent was closed. */
  show(options: DialogOptions): Promise<string | null> {
    this.#dismissMenu()
    const dismissed = new Promise<null>((resolve) => {
      if (options.isMenu) this.#dismissMenu = () => resolve(null)
      if (options.signal?.aborted) resolve(null)
      options.signal?.addEventListener('abort', () => resolve(null), { once: true })
    })
    const answer = this.#last.then(() => this.#show(options, dismissed))
    this.#last = answer.catch(() => {})
    return answer
  }

  async #show(options: DialogOptions, dismissed: Promise<null>): Promise<string | null> {
    const parent = options.parent as ModalParent | undefined
    if (parent?.destroyed || options.signal?.aborted) return null
    const parentSession = await parent?.session()
    const holdPointer = async (on: boolean) => parent && settledWithin(parent.holdPointer(on), PAGE_MS)
    await holdPointer(true)
    let dialog: PageTarget | undefined
    const stops = [
      parent?.on('focus', () => {
        if (options.isMenu && dialog) this.#dismissMenu()
        else dialog?.session.call('Page.bringToFront').catch(() => {})
      }),
      parent?.on('closed', () => this.#answers.get(dialog?.id ?? '')?.(null)),
    ]
    try {
      dialog = await this.#browser.open(blankAddress(options), options)
      return await Promise.race([dismissed, this.#ask(dialog, options, parentSession)])
    } finally {
      for (const stop of stops) stop?.()
      // First of all: whoever sees the dialog go may click at once.
      await holdPointer(false)
      if (dialog) {
        this.#answers.delete(dialog.id)
        this.#browser.closePage(dialog.id)
      }
    }
  }

  #ask(dialog: PageTarget, options: DialogOptions, parent: Session | undefined): Promise<string | null> {
    const { session, id } = dialog
    const answered = new Promise<string | null>((resolve) => this.#answers.set(id, resolve))
    session.on('Runtime.bindingCalled', ({ payload }) => this.#answers.get(id)?.(JSON.parse(payload)))
    // It may be closed before it stands.
    return Promise.race([answered, this.#fill(dialog, options, parent).then(() => answered)])
  }

  async #fill(
    { session, waiting }: PageTarget,
    options: DialogOptions,
    parent: Session | undefined,
  ): Promise<void> {
    const around = (await parent?.call('Browser.getWindowForTarget', {}).catch(() => null))?.bounds
    // Until now it is as large as the browser's first window.
    await place(session, options, around)
    const documents = new Documents(session, UNHEARD)
    await Promise.all([
      session.call('Page.enable'),
      session.call('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.call('Runtime.enable'),
      session.call('Runtime.addBinding', { name: this.#scripts.watcherBinding, executionContextName: WORLD }),
      session.call('Page.addScriptToEvaluateOnNewDocument', {
        worldName: WORLD,
        source: this.#scripts.dialog(options.buttons),
      }),
      ...(waiting ? [session.call('Runtime.runIfWaitingForDebugger')] : []),
    ])
    await documents.load(documentAddress(options.html))
    const { size, screen } = await measure(session, options)
    await place(session, size, around ?? screen)
    await session.call('Page.bringToFront')
    options.onShown?.(session)
  }
}

interface Size {
  width: number
  height: number
}

/** As high as its document when it asks for that. */
async function measure(
  session: Session,
  { width, height, fitHeight }: DialogOptions,
): Promise<{ size: Size; screen: Size }> {
  const { bounds } = await session.call('Browser.getWindowForTarget', {})
  // The window may still have another width, at which the text would break into other lines.
  const { result } = await session.call('Runtime.evaluate', {
    expression: `{
      const { style } = document.body
      style.width = '${width}px'
      const seen = { document: document.body.offsetHeight, page: innerHeight, width: screen.availWidth, height: screen.availHeight }
      style.width = ''
      seen
    }`,
    returnByValue: true,
  })
  const seen: Size & { document: number; page: number } = result.value
  const rim = (bounds.height ?? seen.page) - seen.page
  return { size: { width, height: (fitHeight ? seen.document : height) + rim }, screen: seen }
}

/** In the middle of its parent or of the screen. */
async function place(
  session: Session,
  { width, height }: Size,
  around: Partial<Size & { left: number; top: number }> = {},
): Promise<void> {
  const { windowId } = await session.call('Browser.getWindowForTarget', {})
  const middle = (start = 0, room = 0, size = 0) => Math.max(0, Math.round(start + (room - size) / 2))
  const left = middle(around.left, around.width, width)
  const top = middle(around.top, around.height, height)
  await session.call('Browser.setWindowBounds', { windowId, bounds: { width, height, left, top } })
}
