import type { InternetStatus } from '#shared/remote/records'
import { relayAddresses } from './address'
import { RelayConnection, type RelayDesk } from './connection'

const BUSY_CODE = 1013
const MAX_WAIT_MS = 15_000

/**
 * Keeps this computer in its room at the relay, so that phones anywhere reach it. Each end of the connection begins
 * another one, after waits that grow.
 */
export class RelayClient {
  readonly #desk: RelayDesk
  readonly #addresses: ReturnType<typeof relayAddresses>
  readonly #retryMs: number
  #connection: RelayConnection | null = null
  #timer: NodeJS.Timeout | undefined
  #attempts = 0
  #status: InternetStatus = 'starting'
  #error = ''

  constructor(service: string, desk: RelayDesk, { retryMs = 1000 } = {}) {
    this.#desk = desk
    this.#addresses = relayAddresses(service, desk.roomSecret)
    this.#retryMs = retryMs
    this.#connect()
  }

  get status(): InternetStatus {
    return this.#status
  }

  /** What the operator reads beside it; a source text. */
  get error(): string {
    return this.#error
  }

  /** Where phones come in; empty while nobody could. */
  get room(): string {
    return this.#status === 'ready' ? this.#addresses.room : ''
  }

  get showsDisplays(): boolean {
    return this.#connection?.abilities?.monitor === true
  }

  publish(): void {
    this.#connection?.publish()
  }

  publishMonitor(): void {
    this.#connection?.publishMonitor()
  }

  rotate(): void {
    this.#connection?.rotate()
  }

  stop(): void {
    clearTimeout(this.#timer)
    const connection = this.#connection
    this.#connection = null
    connection?.close('desktop disabled')
  }

  #tell(status: InternetStatus, error = ''): void {
    this.#status = status
    this.#error = error
  }

  #connect(): void {
    // What went wrong before stands there until it works.
    this.#tell('starting', this.#error)
    const connection: RelayConnection = new RelayConnection(this.#addresses.socket, this.#desk, {
      onReady: () => {
        this.#attempts = 0
        this.#tell('ready')
      },
      onFit: (fits) =>
        fits
          ? this.#tell('ready')
          : this.#tell('error', '演出数据过大，互联网遥控暂不可用；局域网仍可使用。'),
      onClose: (code) => {
        if (this.#connection === connection) this.#retry(code)
      },
    })
    this.#connection = connection
  }

  #retry(code: number): void {
    this.#connection = null
    if (code === BUSY_CODE) this.#tell('error', '互联网遥控服务当前繁忙，正在重连；局域网仍可使用。')
    else this.#tell('starting', '互联网连接中断，正在重连；局域网仍可使用。')
    const wait = Math.min(MAX_WAIT_MS, this.#retryMs * 2 ** Math.min(this.#attempts, 4))
    this.#attempts += 1
    this.#timer = setTimeout(() => this.#connect(), wait).unref()
  }
}
