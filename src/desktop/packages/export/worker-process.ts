import type { ChildProcess } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import type { PackageSummary } from '#shared/packages/records'
import { isRecord } from '#shared/values'
import { deferred } from '../../jobs/deferred'
import { errorCode } from '../../storage/files'
import { t } from '../../text/localization'
import type { ReportStep } from '../format/step-progress'
import type { ExportTask, FromWorker, ToWorker } from './messages'

/** Sent at once, a large text would stop this process, and with it the music, for more than a second. */
const PIECE_LENGTH = 512 * 1024

export interface WorkerLimits {
  /** From the launch until the worker is ready. */
  readonly startupTimeoutMs: number
  /** The whole task. */
  readonly taskTimeoutMs: number
  /** From the request to end until the end is forced. */
  readonly exitTimeoutMs: number
}

export interface WorkerOptions extends WorkerLimits {
  readonly launch: () => ChildProcess
  readonly signal: AbortSignal
  readonly onProgress: ReportStep
}

/** Lets a worker do one task. Settles only when its process has ended, so that nothing has a file open any more. */
export class WorkerRun {
  readonly #options: WorkerOptions
  readonly #child: ChildProcess
  readonly #ended = deferred<PackageSummary>()
  #timer: NodeJS.Timeout | undefined
  #state: 'starting' | 'working' | 'closing' | 'stopping' | 'over' = 'starting'
  #failure: Error | undefined
  #result: PackageSummary | undefined
  /** Forgotten as soon as it has been sent. */
  #json: string

  static run(json: string, task: ExportTask, options: WorkerOptions): Promise<PackageSummary> {
    return new WorkerRun(json, task, options).#ended.promise
  }

  private constructor(json: string, task: ExportTask, options: WorkerOptions) {
    this.#options = options
    this.#json = json
    const child = options.launch()
    this.#child = child
    child.once('spawn', () => {
      try {
        setPriority(child.pid!, constants.priority.PRIORITY_BELOW_NORMAL)
      } catch {
        // It is only a little less polite then.
      }
    })
    child.on('error', () => {
      this.#stop('演出包处理进程发生错误，请重试')
      // One that never started has nothing to exit.
      if (child.pid === undefined) this.#finish(1)
    })
    child.once('exit', (code) => this.#finish(code))
    child.on('message', (message) => {
      if (!isRecord(message)) return
      if (message.type === 'ready' && this.#state === 'starting') void this.#start(task)
      else if (this.#state === 'working') this.#hear(message as unknown as FromWorker)
    })
    this.#limit(options.startupTimeoutMs, '演出包处理进程启动超时，请重试')
    options.signal.addEventListener('abort', this.#cancel, { once: true })
    if (options.signal.aborted) this.#cancel()
  }

  readonly #cancel = () => this.#stop('演出包导出已取消')

  async #start(task: ExportTask): Promise<void> {
    this.#state = 'working'
    this.#limit(this.#options.taskTimeoutMs, '演出包处理超时，请重试')
    for (let from = 0; from < this.#json.length; from += PIECE_LENGTH) {
      await this.#send({ type: 'text', piece: this.#json.slice(from, from + PIECE_LENGTH) })
    }
    this.#json = ''
    await this.#send({ type: 'start', ...task })
  }

  #hear(message: FromWorker): void {
    if (message.type === 'progress') {
      try {
        this.#options.onProgress(message.progress)
      } catch {
        // Whoever follows the export is no reason to end it.
      }
    } else if (message.type === 'result' || message.type === 'failure') {
      this.#state = 'closing'
      if (message.type === 'result') this.#result = message.result
      else {
        const text: unknown = message.message
        this.#failure = new Error(typeof text === 'string' ? text : t('演出包处理失败'))
      }
      this.#limit(this.#options.exitTimeoutMs, '演出包处理进程未能结束，请重试')
      void this.#send({ type: 'ack' })
    }
  }

  async #send(message: ToWorker): Promise<void> {
    if (this.#state === 'stopping' || this.#state === 'over') return
    await new Promise<void>((resolve) => {
      this.#child.send(message, (error) => {
        if (error) this.#stop(error)
        resolve()
      })
    })
  }

  #limit(ms: number, message: string): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#stop(message), ms)
  }

  /** Asks the process to end, and forces it when it doesn't. The first failure is the one that is told. */
  #stop(reason: string | Error): void {
    this.#failure ??= typeof reason === 'string' ? new Error(t(reason)) : reason
    if (this.#state === 'stopping' || this.#state === 'over') return
    this.#state = 'stopping'
    this.#json = ''
    clearTimeout(this.#timer)
    this.#child.kill()
    this.#timer = setTimeout(() => this.#force(), this.#options.exitTimeoutMs)
  }

  #force(): void {
    try {
      process.kill(this.#child.pid!, 'SIGKILL')
    } catch (error) {
      if (errorCode(error) !== 'ESRCH') this.#failure ??= error as Error
    }
  }

  #finish(code: number | null): void {
    if (this.#state === 'over') return
    this.#state = 'over'
    clearTimeout(this.#timer)
    this.#options.signal.removeEventListener('abort', this.#cancel)
    if (!this.#failure && (code !== 0 || !this.#result)) {
      this.#failure = new Error(t('演出包处理进程意外退出，请重试'))
    }
    if (this.#failure) this.#ended.reject(this.#failure)
    else this.#ended.resolve(this.#result!)
  }
}
