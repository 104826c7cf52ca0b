import { type ChildProcess, execFile, spawn } from 'node:child_process'

/** The answer of a short system program, without white space at its ends; rejects when it fails. */
export function ask(
  program: string,
  args: readonly string[],
  limitMs = 10_000,
  signal?: AbortSignal,
): Promise<string> {
  return new Promise((resolve, reject) => {
    execFile(program, args, { timeout: limitMs, maxBuffer: 1024 * 1024, signal }, (error, output) =>
      error ? reject(error) : resolve(output.trim()),
    )
  })
}

/** A system program that works as long as its input stays open, so that it never outlives the player. */
export function keepRunning(program: string, args: readonly string[]): ChildProcess {
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] })
  child.on('error', () => {})
  child.stdin?.on('error', () => {})
  child.unref()
  return child
}

export const runPowerShell = (script: string) => [
  '-NoProfile',
  '-NonInteractive',
  '-EncodedCommand',
  Buffer.from(script, 'utf16le').toString('base64'),
]
