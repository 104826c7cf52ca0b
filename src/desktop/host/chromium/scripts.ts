import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WindowLook } from '../host'

type WatcherOptions = Pick<WindowLook, 'escapeLeavesFullScreen' | 'developerTools'>

/** The scripts that run in or beside the pages, as the build leaves them. */
export class Scripts {
  /** Names that no script of a page can guess or have taken. */
  readonly linkBinding = `host_${randomUUID().replaceAll('-', '')}`
  readonly watcherBinding = 'watcher'
  readonly carrierPath = `/host-carrier-${randomUUID()}.js`
  #folder: string

  constructor(buildFolder: string) {
    this.#folder = join(buildFolder, 'bridge')
  }

  /** The program's own bridge script, with the link that only it can reach. */
  bridge(script: string, start: { platform: string; arch: string; arguments: readonly string[] }): string {
    const linkStart = { ...start, binding: this.linkBinding, carrier: this.carrierPath }
    return `if (window === top) { let hostLink
      { const linkStart = ${JSON.stringify(linkStart)}, takeLink = (link) => { hostLink = link }
        ${this.#read('link.js')} }
      { ${script} }
    } else delete globalThis[${JSON.stringify(this.linkBinding)}]`
  }

  watcher({ escapeLeavesFullScreen = false, developerTools = false }: WatcherOptions): string {
    const start = { binding: this.watcherBinding, escapeLeavesFullScreen, developerTools }
    return `if (window === top) { const watcherStart = ${JSON.stringify(start)}; ${this.#read('watcher.js')} }`
  }

  /** Runs in a worker of its own, and hands on what the page gives it. */
  carrier(): string {
    const name = JSON.stringify(this.linkBinding)
    return `const call = self[${name}]; delete self[${name}]; onmessage = (event) => call(event.data)`
  }

  /** Serves the buttons of a dialog whose document runs no script itself. */
  dialog(buttons: readonly string[]): string {
    const start = { binding: this.watcherBinding, buttons }
    return `{ const dialogStart = ${JSON.stringify(start)}; ${this.#read('dialog.js')} }`
  }

  #read(name: string): string {
    return readFileSync(join(this.#folder, name), 'utf8')
  }
}
