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
  quitting: () => { holds: readonly QuitHold[]; steps: readonly QuitStep[] },
  log: Log,
): void {
  const attempt = async ({ run, failure }: QuitStep) => {
    try {
      await run()
    } catch (error) {
      if (failure) log(t(failure), error)
    }
  }
  /** What could not finish would hold the end for ever, and with it the place of the next start. */
  const failed = new Set<QuitHold>()
  const finish = async (hold: QuitHold) => {
    try {
      await hold.finish()
    } catch (error) {
      failed.add(hold)
      throw error
    }
  }
  let released = false
  app.on('willQuit', (quit) => {
    const { holds, steps } = quitting()
    const holding = holds.filter((hold) => !failed.has(hold) && hold.busy())
    if (holding.length > 0) {
      quit.prevent()
      const finished = holding.map((hold) => attempt({ run: () => finish(hold), failure: hold.failure }))
      void Promise.all(finished).then(() => app.quit())
      return
    }
    if (released) return
    released = true
    for (const step of steps) void attempt(step)
  })
}
