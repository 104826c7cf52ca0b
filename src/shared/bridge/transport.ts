/**
 * What the window host gives the page's end of the bridge. It exists before the first script of the
 * page runs, and no script of the page can reach it.
 */
export interface PageTransport {
  /** The arguments that the window was opened with. */
  readonly startArguments: readonly string[]
  readonly platform: string
  readonly arch: string
  /** Rejects with the message of the desktop half. */
  request(channel: string, args: readonly unknown[]): Promise<unknown>
  send(channel: string, args: readonly unknown[]): void
  listen(channel: string, handler: (value: unknown) => void): () => void
  /** The native path of each dropped file, in their order; empty where there is none. */
  filePaths(files: readonly unknown[]): Promise<readonly string[]>
}
