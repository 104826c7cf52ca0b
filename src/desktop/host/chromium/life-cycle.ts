import { spawn } from 'node:child_process'
import { Emitter, preventable } from '../events'
import type { AppEvents, HostApp } from '../host'

interface Surroundings {
  /** Closes each window as its close control would; false when one of them stays. */
  closeWindows(): boolean
  /** Called once, when nothing prevents the end any more. */
  release(): Promise<void>
  report: (message: string, error?: unknown) => void
}

/** What still runs this long after the last step is not waited for. */
const END_LIMIT_MS = 30_000

/** Quitting: first whoever may object, then the windows, then the program's own endings. */
export class LifeCycle {
  readonly events: Emitter<AppEvents>
  #surroundings: Surroundings
  #ended = false
  #relaunch = false

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings
    // Whoever takes in the problems can't be told of its own.
    this.events = new Emitter((message, error) => console.error(message, error))
  }

  readonly relaunchAfterQuit: HostApp['relaunchAfterQuit'] = () => {
    this.#relaunch = true
  }

  readonly quit: HostApp['quit'] = () => {
    if (this.#ended || this.#prevented('beforeQuit')) return
    if (!this.#surroundings.closeWindows()) return
    if (this.#prevented('willQuit')) return
    this.#ended = true
    void this.#end()
  }

  #prevented(name: 'beforeQuit' | 'willQuit'): boolean {
    const event = preventable()
    this.events.emit(name, event)
    return event.prevented
  }

  /** The process ends by itself once its last work is done, so that no write is cut off. */
  async #end(): Promise<void> {
    setTimeout(() => process.exit(), END_LIMIT_MS).unref()
    await this.#surroundings
      .release()
      .catch((error) => this.#surroundings.report('The browser did not end', error))
    if (!this.#relaunch) return
    const [program, ...args] = process.argv as [string, ...string[]]
    process.once('exit', () => spawn(program, args, { detached: true, stdio: 'ignore' }).unref())
  }
}
