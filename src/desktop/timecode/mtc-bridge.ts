import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { cutText } from '#shared/text/cut'
import { thrownText } from '#shared/text/failure-text'
import type { MtcError, MtcOutput } from '#shared/timecode/bridge'
import { validOutputId } from '#shared/timecode/output-id'
import { isRecord } from '#shared/values'
import { MtcProgram } from './mtc-program'
import { isFresh, normalizeStart, normalizeTransport } from './protocol'

const MOST_OUTPUTS = 1024
/** After a hold-up, such as the save of a large library, old snapshots come first: the present has so long to follow. */
const FRESH_WITHIN_MS = 250

interface Options {
  readonly platform: NodeJS.Platform
  /** Starts the program with all three streams piped. */
  readonly launch: () => ChildProcess
  readonly onError: (failure: MtcError) => void
  readonly requestTimeoutMs?: number
}

/**
 * The one way to the MTC program. There is one program and one session at a time: two clocks on one cable are worse
 * than none, so that a new program waits until the old one has really ended.
 */
export class NativeMtcBridge {
  readonly #options: Options
  #program: MtcProgram | null = null
  /** Programs on their way out. */
  readonly #leaving = new Set<MtcProgram>()
  /** Late messages of an earlier one mean nothing. */
  #session: string | null = null
  #closed = false
  #expiry: NodeJS.Timeout | undefined
  /** Counts what overtakes a start that still waits. */
  #turns = 0

  constructor(options: Options) {
    this.#options = options
  }

  async list(): Promise<{ outputs: MtcOutput[] }> {
    const program = this.#running()
    const { outputs } = await program.request({ command: 'list' })
    if (!Array.isArray(outputs) || outputs.length > MOST_OUTPUTS) {
      const message = 'MIDI 设备列表无效，请重新刷新设备。'
      this.#fail(message, program)
      throw new Error(message)
    }
    const { platform } = this.#options
    return {
      outputs: outputs.flatMap((output) => {
        if (!isRecord(output) || !validOutputId(output.id, platform)) return []
        return typeof output.name === 'string' ? [{ id: output.id, name: cutText(output.name, 512) }] : []
      }),
    }
  }

  async start(value: unknown): Promise<{ session: string }> {
    const settings = normalizeStart(value, this.#options.platform)
    this.#turns += 1
    const turn = this.#turns
    await this.#othersGone(turn)
    const program = this.#running()
    const session = randomUUID()
    this.#session = session
    try {
      await program.request({ command: 'start', ...settings })
      if (this.#session !== session) throw new Error('MTC 输出启动已取消。')
      return { session }
    } catch (error) {
      if (this.#session === session) this.#fail(thrownText(error))
      throw error
    }
  }

  async #othersGone(turn: number): Promise<void> {
    if (this.#leaving.size === 0) return
    const gone = await Promise.all([...this.#leaving].map((program) => program.gone))
    if (turn !== this.#turns) throw new Error('MTC 输出启动已取消。')
    if (gone.includes(false)) throw new Error('旧 MTC 输出仍在关闭，请稍后重新启用。')
  }

  /** Passes on where the music is; false for a session that is over, and when that ended the output. */
  transport(session: unknown, snapshot: unknown, sentAtUnixMs: unknown): boolean {
    if (!this.#program || typeof session !== 'string' || session !== this.#session) return false
    if (!isFresh(sentAtUnixMs, Date.now())) {
      const program = this.#program
      const expire = () => this.#fail('播放器时钟消息已过期，MTC 输出已关闭。请重新启用。', program)
      this.#expiry ??= setTimeout(expire, FRESH_WITHIN_MS).unref()
      return false
    }
    this.#forgetExpiry()
    try {
      this.#program.tell({ command: 'transport', ...normalizeTransport(snapshot), sentAtUnixMs })
      return true
    } catch (error) {
      this.#fail(thrownText(error))
      return false
    }
  }

  /** The program stays, for the next start. */
  async stop(session: unknown): Promise<void> {
    if (session !== this.#session || !this.#session) return
    this.#session = null
    this.#forgetExpiry()
    const program = this.#program
    if (!program) return
    try {
      await program.request({ command: 'stop' })
    } catch (error) {
      this.#fail(thrownText(error), program)
      throw error
    }
  }

  /** Ends the program; the page is told only when it is still there and has asked for nothing. */
  stopAll(reason = '播放器已关闭，MTC 输出已停止。', { tell = false } = {}): void {
    this.#turns += 1
    this.#fail(reason, this.#program, tell)
  }

  dispose(): void {
    this.#closed = true
    this.stopAll()
  }

  #running(): MtcProgram {
    if (this.#closed) throw new Error('MTC 输出服务已关闭。')
    if (this.#program) return this.#program
    const { launch, platform, requestTimeoutMs } = this.#options
    const program: MtcProgram = new MtcProgram(launch(), {
      isWindows: platform === 'win32',
      requestTimeoutMs,
      onFailure: (message) => this.#fail(message, program),
    })
    this.#program = program
    return program
  }

  #forgetExpiry(): void {
    clearTimeout(this.#expiry)
    this.#expiry = undefined
  }

  #fail(error: string, program = this.#program, tell = true): void {
    if (!program || program !== this.#program) return
    const session = this.#session
    this.#forgetExpiry()
    this.#session = null
    this.#program = null
    this.#turns += 1
    this.#leaving.add(program)
    void program.exited.then(() => this.#leaving.delete(program))
    program.end(error)
    if (tell && session) this.#options.onError({ session, error })
  }
}
