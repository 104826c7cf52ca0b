import { type ChildProcess, spawn } from 'node:child_process'
import { OWN_GROUP } from '../../../system/own-group'
import { keepRunning, runPowerShell } from '../../../system/system-programs'
import { powerShellPath } from '../../../system/windows-folder'
import { Emitter } from '../../events'
import type { HostPower, PowerBlocker } from '../../host'
import type { ScreenWake } from './screen-wake'

type Kind = Parameters<HostPower['block']>[0]

/** Each ends when its input is closed, and with it the block. */
function blockerCommand(platform: string, kind: Kind): [program: string, args: string[]] {
  if (platform === 'darwin') return ['caffeinate', [kind === 'display' ? '-di' : '-i', 'cat']]
  if (platform === 'win32') {
    // ES_CONTINUOUS with ES_SYSTEM_REQUIRED, and ES_DISPLAY_REQUIRED for the screen.
    const flags = kind === 'display' ? '2147483651' : '2147483649'
    const state = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
    return [
      powerShellPath(),
      runPowerShell(
        `(Add-Type -Name Power -Namespace Host -PassThru -MemberDefinition '${state}')::SetThreadExecutionState([uint32]${flags}); [Console]::In.ReadToEnd()`,
      ),
    ]
  }
  const what = kind === 'display' ? 'idle:sleep' : 'sleep'
  return ['systemd-inhibit', [`--what=${what}`, '--who=Ombrixlive', '--why=A show is running', 'cat']]
}

/** A timer this late was held up by a computer that slept. */
const SLEPT_MS = 30_000
const TICK_MS = 5_000
/** The first moments of a start belong to the browser. */
const WATCH_AFTER_MS = 2_000

export class Power implements HostPower {
  readonly on: HostPower['on']
  #events: Emitter<{ suspend: undefined; resume: undefined }>
  #watcher: ChildProcess | null = null
  #timer: NodeJS.Timeout | undefined
  #blockers = new Set<PowerBlocker>()
  #screen: ScreenWake

  constructor(screen: ScreenWake, report: (message: string, error?: unknown) => void) {
    this.#screen = screen
    this.#events = new Emitter(report)
    this.on = this.#events.on
  }

  block(kind: Kind): PowerBlocker {
    const [program, args] = blockerCommand(process.platform, kind)
    const child = keepRunning(program, args)
    const letScreenSleep = kind === 'display' ? this.#screen.hold() : () => {}
    const blocker: PowerBlocker = {
      get active() {
        return (
          child.pid !== undefined && child.exitCode === null && child.signalCode === null && !child.killed
        )
      },
      release: () => {
        this.#blockers.delete(blocker)
        letScreenSleep()
        child.stdin?.end()
        child.kill()
      },
    }
    this.#blockers.add(blocker)
    return blocker
  }

  watch(): void {
    if (process.platform === 'linux') {
      this.#timer = setTimeout(() => this.#watchLogin(), WATCH_AFTER_MS).unref()
    } else this.#watchClock()
  }

  end(): void {
    clearInterval(this.#timer)
    this.#watcher?.stdin?.end()
    for (const blocker of [...this.#blockers]) blocker.release()
  }

  /** Linux announces both moments. The shell ends the monitor with the player, also with one that was killed. */
  #watchLogin(): void {
    const source = '--dest org.freedesktop.login1 --object-path /org/freedesktop/login1'
    const watcher = spawn('sh', ['-c', `gdbus monitor --system ${source} & read -r _; kill $!`], {
      stdio: ['pipe', 'pipe', 'ignore'],
      ...OWN_GROUP,
    })
    watcher.on('error', () => {})
    watcher.stdin.on('error', () => {})
    watcher.stdout.setEncoding('utf8').on('data', (text: string) => {
      for (const [, sleeping] of text.matchAll(/PrepareForSleep \((true|false)/g)) {
        this.#events.emit(sleeping === 'true' ? 'suspend' : 'resume')
      }
    })
    watcher.unref()
    ;(watcher.stdout as unknown as { unref(): void }).unref()
    this.#watcher = watcher
  }

  /**
   * Elsewhere both are noticed afterwards, by the gap that sleeping leaves between two ticks. The clock that nobody sets
   * goes on there while the computer sleeps.
   */
  #watchClock(): void {
    let last = performance.now()
    this.#timer = setInterval(() => {
      const now = performance.now()
      const gap = now - last - TICK_MS
      last = now
      if (gap < SLEPT_MS) return
      this.#events.emit('suspend')
      this.#events.emit('resume')
    }, TICK_MS).unref()
  }
}
