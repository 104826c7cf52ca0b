import { type ChildProcess, fork } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { settledWithin } from '../jobs/settled-within'
import type { Log } from '../storage/state-storage'
import { OWN_GROUP } from '../system/own-group'
import { t } from '../text/localization'
import type { JobReport, JobRequest } from './messages'

interface Listening {
  onProgress: ((done: number) => void) | undefined
  log: Log
}

/** A process that was killed while its folder hangs may stay for a while, but writes nothing any more. */
const KILLED_MS = 500

/** One process that works with foreign files, and its present job. */
export class ForeignProcess {
  ended = false
  readonly #child: ChildProcess
  readonly #gone: Promise<void>
  #hear: (report: JobReport) => void = () => {}
  #timer: NodeJS.Timeout | undefined

  constructor(worker: string) {
    const child = fork(worker, [], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      execArgv: [],
      ...OWN_GROUP,
    })
    this.#child = child
    // It ends with the player, and keeps it from nothing.
    child.unref()
    child.channel?.unref()
    child.once('spawn', () => {
      try {
        setPriority(child.pid!, constants.priority.PRIORITY_BELOW_NORMAL)
      } catch {
        // It is only a little less polite then.
      }
    })
    child.on('message', (report: JobReport) => this.#hear(report))
    this.#gone = new Promise((resolve) => {
      const end = () => {
        this.ended = true
        this.#hear({ type: 'failed', message: t('读取文件的进程意外退出，请重试') })
        resolve()
      }
      child.once('error', end)
      child.once('exit', end)
    })
  }

  run(request: JobRequest, { onProgress, log }: Listening): Promise<unknown> {
    clearTimeout(this.#timer)
    return new Promise((resolve, reject) => {
      this.#hear = (report) => {
        if (report.type === 'progress') onProgress?.(report.done)
        else if (report.type === 'log') log(report.message, report.error)
        else if (report.type === 'done') resolve(report.value)
        else {
          const { message, code, stack } = report
          reject(Object.assign(new Error(message), code && { code }, stack && { stack }))
        }
      }
      // When it can't be reached, its end tells.
      this.#child.send(request, () => {})
    })
  }

  /** Ends it unless there is another job before. */
  endAfter(ms: number, ending: () => void): void {
    this.#timer = setTimeout(() => {
      ending()
      this.#child.disconnect()
    }, ms).unref()
  }

  async kill(): Promise<void> {
    this.ended = true
    this.#child.kill('SIGKILL')
    await settledWithin(this.#gone, KILLED_MS)
  }
}
