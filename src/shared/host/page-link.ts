import type { Stop } from '../scope'

/**
 * What the bridge script of a window gets from the window host, as the free variable `hostLink`.
 * The host runs that script before any script of the page, and page scripts can't reach the link.
 */
export interface PageLink {
  /** The system and processor of the desktop half, as Node names them. */
  readonly platform: string
  readonly arch: string
  /** The start arguments given with the window, in their order. */
  readonly arguments: readonly string[]
  /** Asks the desktop half; rejects with its message behind `refusalPrefix(channel)`. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  /** Sends without waiting for an answer, and never fails. */
  message(channel: string, ...args: unknown[]): void
  /** Events of the desktop half; a handler that fails disturbs no other. */
  on(channel: string, handler: (...args: unknown[]) => void): Stop
  /** The absolute paths of dropped or chosen files, in their order; '' for one that has none. */
  pathsOf(files: readonly object[]): Promise<string[]>
}

/** Stands before the message of each refused request; the page's translation takes it off again. */
export function refusalPrefix(channel: string): string {
  return `Error invoking remote method '${channel}': Error: `
}
