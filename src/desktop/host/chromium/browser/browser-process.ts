import { type ChildProcess, spawn } from 'node:child_process'
import { win32 } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { OWN_GROUP } from '../../../system/own-group'
import { systemFolder } from '../../../system/windows-folder'

export interface BrowserProcess {
  /** Missing when it could not be started. */
  readonly id: number | undefined
  readonly input: Readable
  readonly output: Writable
  /** How it ended, with the last lines that it wrote. Never rejects. */
  readonly ended: Promise<{ code: number | null; signal: string | null; words: string }>
  /** Ends it at once, with all of its helpers. */
  kill(): void
}

/** Helpers end with the browser, and write what they still hold. One that hangs must not keep the end a secret. */
const HELPERS_MS = 2_000
const TASKKILL_MS = 1_500

/**
 * Starts the browser with its debugging pipe. It gets a process group of its own, so that Ctrl+C in the
 * terminal reaches the player alone; it ends by itself when the pipe breaks.
 */
export function startBrowserProcess(
  executable: string,
  flags: readonly string[],
  environment: NodeJS.ProcessEnv,
): BrowserProcess {
  const child = spawn(executable, flags, {
    env: { ...process.env, ...textEncoding(process.env), ...environment },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    ...OWN_GROUP,
    // It has windows to show.
    windowsHide: false,
  })
  let words = ''
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    words = (words + text).slice(-2_000)
  })
  let closed = false
  child.once('close', () => {
    closed = true
  })
  child.once('exit', () =>
    setTimeout(() => {
      if (closed) return
      killAll(child)
      for (const stream of child.stdio) stream?.destroy()
    }, HELPERS_MS).unref(),
  )
  return {
    id: child.pid,
    output: child.stdio[3] as Writable,
    input: child.stdio[4] as Readable,
    ended: new Promise((resolve) => {
      child.once('error', (error) => resolve({ code: null, signal: null, words: error.message }))
      child.once('close', (code, signal) => resolve({ code, signal, words: words.trim() }))
    }),
    kill: () => closed || killAll(child),
  }
}

/** Where no language is set, as in many containers, the browser's storage would not survive a folder named 演出. */
function textEncoding({ LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const isUnicode = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')
  return process.platform !== 'linux' || isUnicode ? {} : { LC_ALL: 'C.UTF-8' }
}

/** A process that has ended has left its number to others; its group keeps it until the last helper has gone. */
function killAll(child: ChildProcess): void {
  const { pid, exitCode, signalCode } = child
  if (pid === undefined) return
  if (process.platform !== 'win32') {
    try {
      process.kill(-pid, 'SIGKILL')
    } catch {
      // The last one has just ended.
    }
  } else if (exitCode === null && signalCode === null) {
    const end = () => child.kill()
    const args = ['/pid', String(pid), '/t', '/f']
    const limits = { stdio: 'ignore', windowsHide: true, timeout: TASKKILL_MS } as const
    spawn(win32.join(systemFolder(), 'taskkill.exe'), args, limits).on('error', end).on('exit', end)
  }
}
