import type { ChildProcess } from 'node:child_process'
import { setTimeout as delay } from 'node:timers/promises'
import { cutText } from '#shared/text/cut'
import { thrownText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'
import { type Deferred, deferred } from '../jobs/deferred'
import type { MtcMessage, MtcRequest } from './protocol'

/** More in one piece is no answer of ours. */
const LONGEST_OUTPUT = 64 * 1024
/** A program that doesn't read must not find old positions later. */
const MOST_UNREAD = 16 * 1024
const EXIT_LIMIT_MS = 1000

const UNREADABLE = 'MTC 输出服务响应异常，输出已关闭。'
const CUT_OFF = 'MTC 输出服务连接已中断。'

interface Options {
  readonly isWindows: boolean
  readonly requestTimeoutMs?: number | undefined
  /** Told at the first failure; whoever hears it ends the program. */
  readonly onFailure: (message: string) => void
}

interface Pending extends Deferred<Record<string, unknown>> {
  readonly limit: NodeJS.Timeout
}

/** One run of the MTC program: numbered requests, snapshots without an answer, and an end that is confirmed. */
export class MtcProgram {
  readonly #child: ChildProcess
  readonly #options: Options
  readonly #pending = new Map<number, Pending>()
  readonly #exit = deferred<void>()
  #requests = 0
  #unread = ''
  #over = false
  /** Whether the process was gone within the time that it has for it; settles only after `end`. */
  gone: Promise<boolean> = Promise.resolve(false)

  constructor(child: ChildProcess, options: Options) {
    this.#child = child
    this.#options = options
    const fail = (message: string) => () => this.#fail(message)
    child.stdout?.setEncoding('utf8').on('data', (text: string) => this.#read(text))
    for (const event of ['end', 'error']) child.stdout?.on(event, fail(CUT_OFF))
    for (const event of ['close', 'error']) child.stdin?.on(event, fail(CUT_OFF))
    child.stderr?.on('error', fail(CUT_OFF)).resume()
    child.on('error', () => {
      this.#fail('无法启动原生 MTC 输出服务，请重新安装此专业版。')
      // One that never started has nothing to exit.
      if (child.pid === undefined) this.#exit.resolve()
    })
    child.on('exit', () => {
      this.#exit.resolve()
      this.#fail('MTC 输出服务已退出，输出已关闭。')
    })
  }

  get exited(): Promise<void> {
    return this.#exit.promise
  }

  async request(request: MtcRequest): Promise<Record<string, unknown>> {
    this.#requests += 1
    const id = this.#requests
    const answer = deferred<Record<string, unknown>>()
    const limit = setTimeout(
      () => this.#fail('MTC 输出服务响应超时，输出已关闭。'),
      this.#options.requestTimeoutMs ?? 2000,
    ).unref()
    this.#pending.set(id, { ...answer, limit })
    try {
      this.#write({ id, ...request })
    } catch (error) {
      this.#settle(id)?.reject(error)
      this.#fail(thrownText(error))
    }
    return answer.promise
  }

  /** Throws when the program can't take it any more. */
  tell(message: MtcMessage): void {
    this.#write(message)
  }

  /** Refuses what still waits, and closes the input: that tells the program to silence the cable and go. */
  end(reason: string): void {
    this.#over = true
    for (const id of [...this.#pending.keys()]) this.#settle(id)?.reject(new Error(reason))
    const { isWindows } = this.#options
    const child = this.#child
    child.stdin?.end()
    // On Windows it has to give the port its buffers back first.
    if (!isWindows) child.kill()
    const force = setTimeout(() => child.kill('SIGKILL'), isWindows ? 250 : 100).unref()
    void this.exited.then(() => clearTimeout(force))
    this.gone = Promise.race([this.exited.then(() => true), delay(EXIT_LIMIT_MS, false, { ref: false })])
  }

  #write(message: object): void {
    const { stdin } = this.#child
    if (this.#over || !stdin?.writable) throw new Error(CUT_OFF)
    if (stdin.writableLength > MOST_UNREAD) throw new Error('MTC 输出更新阻塞，输出已关闭。请重新启用。')
    stdin.write(`${JSON.stringify(message)}\n`)
  }

  #read(text: string): void {
    const unread = this.#unread + text
    const lines = unread.split('\n')
    this.#unread = lines.pop() ?? ''
    if (Buffer.byteLength(unread) > LONGEST_OUTPUT) this.#fail(UNREADABLE)
    for (const line of lines) if (line.trim() && !this.#over) this.#hear(parsed(line))
  }

  #hear(message: Record<string, unknown> | null): void {
    const told = typeof message?.error === 'string' ? cutText(message.error, 300) : null
    if (!message) this.#fail(UNREADABLE)
    else if (message.event === 'error') this.#fail(told ?? 'MTC 输出已中断。')
    else if (message.ok === true) this.#settle(message.id as number)?.resolve(message)
    else this.#settle(message.id as number)?.reject(new Error(told ?? 'MTC 输出请求失败。'))
  }

  #settle(id: number): Pending | undefined {
    const pending = this.#pending.get(id)
    clearTimeout(pending?.limit)
    this.#pending.delete(id)
    return pending
  }

  #fail(message: string): void {
    if (!this.#over) this.#options.onFailure(message)
  }
}

function parsed(line: string): Record<string, unknown> | null {
  try {
    const message: unknown = JSON.parse(line)
    return isRecord(message) ? message : null
  } catch {
    return null
  }
}
