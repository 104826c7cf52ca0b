import { spawn } from 'node:child_process'
import { win32 } from 'node:path'
import type { FirewallState } from '#shared/lan/bridge'
import { type Ask, runPowerShell } from '../../system/system-programs'
import { powerShellPath, systemFolder } from '../../system/windows-folder'
import { CHECK_SCRIPT } from './check-script'

const CHECK_LIMITS = { limitMs: 12_000, largestOutput: 32_768 }
/** A panel that lives this long has taken the request; it may stay open for as long as it likes. */
const PANEL_STANDS_MS = 1500

const ANSWERS: readonly string[] = ['allow-rule', 'block-rule', 'no-rule', 'firewall-off']

export interface FirewallOptions {
  /** The program that the rules name. */
  executable: string
  /** Of the operating system. */
  release: string
  environment: NodeJS.ProcessEnv
  ask: Ask
  launch?: typeof spawn
}

interface Flight {
  readonly addresses: string
  readonly end: AbortController
  readonly answer: Promise<FirewallState>
}

/** The firewall of Windows, as far as it concerns this program. */
export class LanFirewall {
  readonly #options: FirewallOptions
  readonly #system: string
  #flight: Flight | null = null
  #opening: Promise<boolean> | null = null

  constructor(options: FirewallOptions) {
    this.#options = options
    this.#system = systemFolder(options.environment)
  }

  /** One question at a time: another one takes its place, which then stays unanswered. */
  check(local = '', peer = ''): Promise<FirewallState> {
    const addresses = `${local} ${peer}`
    if (this.#flight?.addresses === addresses) return this.#flight.answer
    this.cancel()
    if (Number.parseInt(this.#options.release, 10) < 10) return Promise.resolve('unknown')
    const end = new AbortController()
    const flight: Flight = { addresses, end, answer: this.#run(local, peer, end) }
    this.#flight = flight
    return flight.answer
  }

  cancel(): void {
    this.#flight?.end.abort()
    this.#flight = null
  }

  async #run(local: string, peer: string, end: AbortController): Promise<FirewallState> {
    const { ask, environment, executable } = this.#options
    const program = powerShellPath(this.#system)
    const said = await ask(program, runPowerShell(CHECK_SCRIPT), {
      ...CHECK_LIMITS,
      signal: end.signal,
      folder: win32.dirname(program),
      environment: {
        ...environment,
        OMBRIX_LAN_PROGRAM: executable,
        OMBRIX_LAN_LOCAL: local,
        OMBRIX_LAN_PEER: peer,
      },
    }).catch(() => '')
    if (this.#flight?.end !== end) return 'unknown'
    this.#flight = null
    return ANSWERS.includes(said) ? (said as FirewallState) : 'unknown'
  }

  /** Opens the list of programs that may be reached. */
  openSettings(): Promise<boolean> {
    this.#opening ??= this.#launchPanel().finally(() => {
      this.#opening = null
    })
    return this.#opening
  }

  #launchPanel(): Promise<boolean> {
    const { launch = spawn } = this.#options
    const args = ['/name', 'Microsoft.WindowsFirewall', '/page', 'pageConfigureApps']
    return new Promise((resolve) => {
      const panel = launch(win32.join(this.#system, 'control.exe'), args, {
        cwd: this.#system,
        stdio: 'ignore',
      })
      const timer = setTimeout(() => settle(true), PANEL_STANDS_MS)
      const settle = (opened: boolean) => {
        clearTimeout(timer)
        panel.unref()
        resolve(opened)
      }
      panel.once('error', () => settle(false))
      panel.once('exit', (code) => settle(code === 0))
    })
  }
}
