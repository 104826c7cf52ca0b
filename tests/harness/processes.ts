import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'

export interface Running {
  readonly child: ChildProcess
  /** Everything it has written so far. */
  readonly output: () => string
  readonly ended: Promise<number | null>
  stop(signal?: NodeJS.Signals): Promise<void>
}

/** Starts a program in a process group of its own, so that nothing of it is left over. */
export function start(program: string, args: readonly string[], options: SpawnOptions = {}): Running {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], ...options, detached: true })
  let text = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (part: string) => {
      text += part
    })
  }
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject)
    child.once('exit', resolve)
  })
  ended.catch(() => {})
  return {
    child,
    output: () => text,
    ended,
    async stop(signal = 'SIGTERM') {
      try {
        process.kill(-child.pid!, signal)
      } catch {
        return
      }
      await ended
    },
  }
}

/** Waits until the condition holds; fails with what was waited for. */
export async function until(what: string, holds: () => unknown, limitMs = 20_000): Promise<void> {
  const deadline = Date.now() + limitMs
  while (!(await holds())) {
    if (Date.now() > deadline) throw new Error(`Waited ${limitMs / 1000} s for ${what}`)
    await sleep(25)
  }
}

export const untilFile = (path: string) => until(`the file ${path}`, () => existsSync(path))
