import type { HostApp } from './host/host'
import type { Log } from './storage/state-storage'
import { t } from './text/localization'

/** Something that the end of the program has to wait for, such as a running recording or a write. */
export interface QuitHold {
  busy(): boolean
  finish(): Promise<unknown>
  failure: string
}

export interface QuitStep {
  run(): unknown
  /** The log's text for a failure; without one it is of no interest. */
  failure?: string
}

/**
 * Lets the program end once nothing holds it, and then releases everything in order, without waiting.
 * Windows may be gone without a word by then: the browser was killed, or the computer shuts down.
 */
export function installQuit(
  app: Pick<HostApp, 'on' | 'quit'>,
  { holds, steps }: { holds: readonly QuitHold[]; steps: readonly QuitStep[] },
  log: Log,
): void {
  const attempt = async ({ run, failure }: QuitStep) => {
    try {
      await run()
    } catch (error) {
      if (failure) log(t(failure), error)
    }
  }
  let released = false
  app.on('willQuit', (quit) => {
    const holding = holds.filter((hold) => hold.busy())
    if (holding.length > 0) {
      quit.prevent()
      const finished = holding.map(({ finish, failure }) => attempt({ run: finish, failure }))
      void Promise.all(finished).then(() => app.quit())
      return
    }
    if (released) return
    released = true
    for (const step of steps) void attempt(step)
  })
}
