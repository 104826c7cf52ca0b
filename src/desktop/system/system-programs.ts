import { type ChildProcess, execFile, spawn } from 'node:child_process'
import { OWN_GROUP } from './own-group'

interface Asking {
  /** 0 waits for as long as it takes. */
  limitMs?: number
  signal?: AbortSignal
  /** What the program reads. */
  input?: string
  environment?: NodeJS.ProcessEnv
  /** In bytes; a program that says more has failed. */
  largestOutput?: number
  /** Where it works. */
  folder?: string
}

/** Passed on, so that a test can answer with what another system's program said. */
export type Ask = typeof ask

/** The answer of a short system program, without white space at its ends; rejects when it fails. */
export function ask(
  program: string,
  args: readonly string[],
  { limitMs = 10_000, signal, input, environment, largestOutput = 1024 * 1024, folder }: Asking = {},
): Promise<string> {
  return new Promise((resolve, reject) => {
    const limits = { timeout: limitMs, maxBuffer: largestOutput, signal, env: environment, cwd: folder }
    const child = execFile(program, args, { ...limits, windowsHide: true }, (error, output) =>
      error ? reject(error) : resolve(output.trim()),
    )
    // A program that ends before it has read everything breaks the pipe; its answer tells enough.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  })
}

/** A system program that works as long as its input stays open, so that it never outlives the player. */
export function keepRunning(program: string, args: readonly string[]): ChildProcess {
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], ...OWN_GROUP })
  child.on('error', () => {})
  child.stdin?.on('error', () => {})
  child.unref()
  return child
}

/** To PowerShell, typographic quotation marks end a text as well. */
const QUOTES = /['\u2018-\u201b]/g

/** A text as it stands in a script. */
export const powerShellText = (value: string) => `'${value.replace(QUOTES, '$&$&')}'`

/** In plain text: virus scanners take an encoded script for a Trojan. */
export const runPowerShell = (script: string) => ['-NoProfile', '-NonInteractive', '-Command', script]
