import { inspect } from 'node:util'
import type { RotatingLog } from '../storage/rotating-log'
import type { Log } from '../storage/state-storage'

/** Of what a tool wrote about a damaged file, which can be one line for each broken block. */
const LONGEST_TEXT = 400

/** Name, message and stack, and with them the system's code and whatever caused the failure. */
const formatError = (error: unknown) =>
  error instanceof Error ? inspect(error, { maxStringLength: LONGEST_TEXT }) : String(error)

/** Writes to the terminal and to the log file; neither can disturb who calls it. */
export function createLog(file: Pick<RotatingLog, 'append'>): Log {
  return (message, error) => {
    const entry = `[${new Date().toISOString()}] ${message}${error === undefined ? '' : `\n${formatError(error)}`}\n`
    process.stderr.write(entry, () => {})
    file.append(entry)
  }
}

/** What nobody caught is written down; ending the program over it would end the show. */
export function logUncaught(log: Log): void {
  process.on('uncaughtException', (error) => log('uncaught exception', error))
  process.on('unhandledRejection', (reason) => log('unhandled rejection', reason))
  // A terminal that was closed must not end the music either.
  process.stdout.on('error', () => {})
  process.stderr.on('error', () => {})
}
