import * as promises from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

/** The file operations that storage uses, handed in so that a test can stop it after any one of them. */
export type Files = Pick<
  typeof promises,
  'appendFile' | 'copyFile' | 'link' | 'mkdir' | 'open' | 'readFile' | 'readdir' | 'rename' | 'rm' | 'stat'
>

export const nodeFiles: Files = promises

export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null)?.code
  return typeof code === 'string' ? code : undefined
}

export const isMissing = (error: unknown): boolean => errorCode(error) === 'ENOENT'

const heldByScanner = new Set(['EACCES', 'EBUSY', 'EPERM'])
const pauses = [10, 30, 60, 100, 200, 300, 300]

/** Runs an operation on a file that something else may hold open for a moment. */
export type Patiently = <T>(operation: () => Promise<T>) => Promise<T>

/** On Windows a virus scanner opens fresh files; what it blocks is tried again for about a second. */
export function patientlyOn(platform: string, wait: (ms: number) => Promise<unknown> = delay): Patiently {
  if (platform !== 'win32') return (operation) => operation()
  return async (operation) => {
    for (const pause of pauses) {
      try {
        return await operation()
      } catch (error) {
        if (!heldByScanner.has(errorCode(error) ?? '')) throw error
        await wait(pause)
      }
    }
    return operation()
  }
}

/** Gives a file or folder that was just written its name. */
export const renameFresh = (from: string, to: string): Promise<void> =>
  patientlyOn(process.platform)(() => promises.rename(from, to))
