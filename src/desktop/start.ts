import type { Log } from './storage/state-storage'
import { t } from './text/localization'

export interface StartStep {
  run(): unknown
  /** The log's text for a failure with which the program can live; without one the failure ends the start. */
  failure?: string
}

/** Runs the steps one after the other. */
export async function runStart(steps: readonly StartStep[], log: Log): Promise<void> {
  for (const { run, failure } of steps) {
    try {
      await run()
    } catch (error) {
      if (failure === undefined) throw error
      log(t(failure), error)
    }
  }
}
