import { Worker } from 'node:worker_threads'
import type { Stop } from '#shared/scope'
import { type SyncClock, systemClock } from '../clock'
import type { PairingSteps } from './steps'
import type { PairingReply, PairingRequest } from './worker'

const LIMIT_MS = 5000

/** Whoever works out one pairing. */
export interface Pairing {
  request<Step extends keyof PairingSteps>(
    step: Step,
    value: Parameters<PairingSteps[Step]>[0],
  ): Promise<ReturnType<PairingSteps[Step]>>
  /** Fails what is still waiting. */
  close(): void
}

const pairingError = (message: string, code: string) => Object.assign(new Error(message), { code })

/** One pairing in a thread of its own, from the built file at `path`. */
export class PairingWorker implements Pairing {
  readonly #waiting = new Map<
    number,
    { resolve: (result: never) => void; reject: (error: Error) => void; stopLimit: Stop }
  >()
  #thread: Worker | null
  #last = 0

  readonly #clock: SyncClock

  constructor(path: string, clock = systemClock) {
    this.#clock = clock
    const thread = new Worker(path)
    this.#thread = thread
    thread.on('message', (reply: PairingReply) => this.#settle(reply))
    thread.on('error', (error) => this.close(error))
    thread.on('exit', (code) =>
      this.close(pairingError(`Pairing worker exited (${code})`, 'PAIRING_WORKER_EXIT')),
    )
  }

  request: Pairing['request'] = (op, value) =>
    new Promise((resolve, reject) => {
      if (!this.#thread) return reject(pairingError('Pairing closed', 'PAIRING_CLOSED'))
      this.#last += 1
      const late = () => this.close(pairingError('Pairing worker timed out', 'PAIRING_WORKER_TIMEOUT'))
      this.#waiting.set(this.#last, { resolve, reject, stopLimit: this.#clock.after(LIMIT_MS, late) })
      this.#thread.postMessage({ id: this.#last, op, value } satisfies PairingRequest)
    })

  close(error: Error = pairingError('Pairing closed', 'PAIRING_CLOSED')): void {
    void this.#thread?.terminate()
    this.#thread = null
    for (const { reject, stopLimit } of this.#waiting.values()) {
      stopLimit()
      reject(error)
    }
    this.#waiting.clear()
  }

  #settle(reply: PairingReply): void {
    const waiting = this.#waiting.get(reply.id)
    if (!waiting) return
    this.#waiting.delete(reply.id)
    waiting.stopLimit()
    if ('result' in reply) waiting.resolve(reply.result as never)
    else waiting.reject(new Error(reply.error))
  }
}
