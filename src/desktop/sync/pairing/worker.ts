// A thread of its own: each step takes up to a tenth of a second, during which the music would get no data.
import { parentPort } from 'node:worker_threads'
import { createPairingSteps, type PairingSteps } from './steps'

export interface PairingRequest {
  readonly id: number
  readonly op: keyof PairingSteps
  readonly value: object
}
/** Why a step failed is nobody's business: each detail would help to guess. */
export type PairingReply = { readonly id: number } & (
  | { readonly result: object }
  | { readonly error: string }
)

const steps = createPairingSteps()

parentPort?.on('message', ({ id, op, value }: PairingRequest) => {
  let reply: PairingReply
  try {
    reply = { id, result: (steps[op] as (value: object) => object)(value) }
  } catch {
    reply = { id, error: 'Pairing verification failed' }
  }
  parentPort?.postMessage(reply)
})
