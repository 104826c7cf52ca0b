import type { DesktopHost } from '../../host'
import type { Session } from '../browser/connection'

/** The browser's clipboard, used in a page that for this moment counts as focused. */
export class Clipboard {
  #page: () => Promise<Session>
  #last: Promise<unknown> = Promise.resolve()

  constructor(page: () => Promise<Session>) {
    this.#page = page
  }

  readonly readText: DesktopHost['clipboard']['readText'] = async () =>
    String((await this.#run('navigator.clipboard.readText()')) ?? '')

  readonly writeText: DesktopHost['clipboard']['writeText'] = async (text) => {
    await this.#run(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
  }

  #run(expression: string): Promise<unknown> {
    const done = this.#last.then(() => this.#use(expression))
    this.#last = done.catch(() => {})
    return done
  }

  async #use(expression: string): Promise<unknown> {
    const session = await this.#page()
    await this.#permit(session, 'granted')
    await session.call('Emulation.setFocusEmulationEnabled', { enabled: true })
    try {
      const { result, exceptionDetails } = await session.call('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    } finally {
      await session.call('Emulation.setFocusEmulationEnabled', { enabled: false })
      await this.#permit(session, 'denied')
    }
  }

  /** The page itself never reads the clipboard on its own. */
  async #permit(session: Session, setting: 'granted' | 'denied'): Promise<void> {
    const { result } = await session.call('Runtime.evaluate', { expression: 'origin', returnByValue: true })
    for (const name of ['clipboard-read', 'clipboard-write']) {
      await session.call('Browser.setPermission', { permission: { name }, setting, origin: result.value })
    }
  }
}
