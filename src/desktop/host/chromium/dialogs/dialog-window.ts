import type { DocumentDialog, HostWindow } from '../../host'
import type { Browser, PageTarget } from '../browser/browser'
import type { Session } from '../browser/connection'
import type { Scripts } from '../scripts'

export type DialogOptions = Omit<DocumentDialog, 'parent'> & {
  parent?: HostWindow
  /** Grow or shrink to the height of the document. */
  fitHeight?: boolean
}

/** A window whose page can be made deaf while its timers and its sound go on. */
export interface ModalParent extends HostWindow {
  session(): Promise<Session>
}

const WORLD = 'dialog'

/** The one kind of small window: for message boxes, confirmations and short menus. One is open at a time. */
export class DialogWindows {
  #browser: Browser
  #scripts: Scripts
  #last: Promise<unknown> = Promise.resolve()
  #answers = new Map<string, (answer: string | null) => void>()

  constructor(browser: Browser, scripts: Scripts) {
    this.#browser = browser
    this.#scripts = scripts
    browser.on('pageEnded', (id) => this.#answers.get(id)?.(null))
    browser.on('gone', () => {
      for (const answer of this.#answers.values()) answer(null)
    })
  }

  /** The `id` of the pressed button, or null when the window or its parent was closed. */
  show(options: DialogOptions): Promise<string | null> {
    const answer = this.#last.then(() => this.#show(options))
    this.#last = answer.catch(() => {})
    return answer
  }

  async #show(options: DialogOptions): Promise<string | null> {
    const parent = options.parent as ModalParent | undefined
    if (parent?.destroyed) return null
    const parentSession = await parent?.session()
    const setDeaf = async (ignore: boolean) => parentSession?.call('Input.setIgnoreInputEvents', { ignore })
    await setDeaf(true)
    let dialog: PageTarget | undefined
    const stops = [
      parent?.on('focus', () => void dialog?.session.call('Page.bringToFront').catch(() => {})),
      parent?.on('closed', () => this.#answers.get(dialog?.id ?? '')?.(null)),
    ]
    try {
      const address = `data:text/html;charset=utf-8,${encodeURIComponent(options.html)}`
      dialog = await this.#browser.open(address, options)
      return await this.#ask(dialog, options, parentSession)
    } finally {
      for (const stop of stops) stop?.()
      // First of all: whoever sees the dialog go may click at once.
      await setDeaf(false).catch(() => {})
      if (dialog) {
        this.#answers.delete(dialog.id)
        this.#browser.closePage(dialog.id)
      }
    }
  }

  async #ask(
    dialog: PageTarget,
    options: DialogOptions,
    parent: Session | undefined,
  ): Promise<string | null> {
    const { session, id } = dialog
    const answered = new Promise<string | null>((resolve) => this.#answers.set(id, resolve))
    session.on('Runtime.bindingCalled', ({ payload }) => this.#answers.get(id)?.(JSON.parse(payload)))
    await Promise.all([
      session.call('Page.enable'),
      session.call('Runtime.enable'),
      session.call('Runtime.addBinding', { name: this.#scripts.watcherBinding, executionContextName: WORLD }),
      ...(dialog.waiting ? [session.call('Runtime.runIfWaitingForDebugger')] : []),
    ])
    await documentReady(session)
    const { executionContextId } = await session.call('Page.createIsolatedWorld', {
      frameId: id,
      worldName: WORLD,
    })
    const { exceptionDetails } = await session.call('Runtime.evaluate', {
      expression: this.#scripts.dialog(options.buttons),
      contextId: executionContextId,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    await place(session, options, parent)
    return answered
  }
}

async function documentReady(session: Session): Promise<void> {
  const expression = `new Promise((ready) => document.readyState === 'complete' ? ready() : addEventListener('load', ready))`
  await session.call('Runtime.evaluate', { expression, awaitPromise: true })
}

/** In the middle of its parent or of the screen, and as high as its document when it asks for that. */
async function place(session: Session, options: DialogOptions, parent: Session | undefined): Promise<void> {
  const { windowId, bounds } = await session.call('Browser.getWindowForTarget', {})
  // The window may still have another width, at which the text would break into other lines.
  const { result } = await session.call('Runtime.evaluate', {
    expression: `{
      const { style } = document.body
      style.width = '${options.width}px'
      const seen = { document: document.body.offsetHeight, page: innerHeight, width: screen.availWidth, height: screen.availHeight }
      style.width = ''
      seen
    }`,
    returnByValue: true,
  })
  const seen: { document: number; page: number; width: number; height: number } = result.value
  const rim = (bounds.height ?? seen.page) - seen.page
  const width = options.width
  const height = (options.fitHeight ? seen.document : options.height) + rim
  const around = (await parent?.call('Browser.getWindowForTarget', {}).catch(() => null))?.bounds ?? seen
  const middle = (start = 0, room = 0, size = 0) => Math.max(0, Math.round(start + (room - size) / 2))
  const { left, top } = { left: 0, top: 0, ...around }
  await session.call('Browser.setWindowBounds', {
    windowId,
    bounds: {
      width,
      height,
      left: middle(left, around.width, width),
      top: middle(top, around.height, height),
    },
  })
  await session.call('Page.bringToFront')
}
