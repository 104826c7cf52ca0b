import { Worker } from 'node:worker_threads'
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
    { resolve: (result: never) => void; reject: (error: Error) => void; timer: NodeJS.Timeout }
  >()
  #thread: Worker | null
  #last = 0

  constructor(path: string) {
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
      const timer = setTimeout(
        () => this.close(pairingError('Pairing worker timed out', 'PAIRING_WORKER_TIMEOUT')),
        LIMIT_MS,
      )
      this.#waiting.set(this.#last, { resolve, reject, timer })
      this.#thread.postMessage({ id: this.#last, op, value } satisfies PairingRequest)
    })

  close(error: Error = pairingError('Pairing closed', 'PAIRING_CLOSED')): void {
    void this.#thread?.terminate()
    this.#thread = null
    for (const { reject, timer } of this.#waiting.values()) {
      clearTimeout(timer)
      reject(error)
    }
    this.#waiting.clear()
  }

  #settle(reply: PairingReply): void {
    const waiting = this.#waiting.get(reply.id)
    if (!waiting) return
    this.#waiting.delete(reply.id)
    clearTimeout(waiting.timer)
    if ('result' in reply) waiting.resolve(reply.result as never)
    else waiting.reject(new Error(reply.error))
  }
}
