import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import { channelCapabilities, type SyncCapability } from '#shared/sync/capabilities'
import { isFingerprint } from '#shared/sync/projects'
import { isRecord } from '#shared/values'
import type { Pairing } from '../pairing/pairing-worker'
import { EncryptedChannel } from '../wire/channel'
import type { Incoming } from '../wire/incoming'

export const nonce = (): string => randomBytes(16).toString('hex')

/** How a follower introduces itself once both know that they have the same code. */
export interface Introduction {
  readonly name: string
  /** Of the show that it has open. */
  readonly fingerprint: string
  readonly capabilities: readonly SyncCapability[]
  readonly channel: EncryptedChannel
  readonly key: Buffer
}

/** The pairing itself can't work on this computer; no follower is to blame. */
export class PairingBroken extends Error {
  constructor(cause: unknown) {
    super('Pairing is broken', { cause })
  }
}

/** Lets a follower prove that it knows the code, and proves the same in return, in this order. */
export async function introduce(
  connection: WebSocket,
  messages: Incoming,
  pairing: Pairing,
  code: string,
): Promise<Introduction> {
  const id = nonce()
  const challenge = await pairing.request('server', { code }).catch((error) => {
    throw new PairingBroken(error)
  })
  const proving = messages.next()
  connection.send(JSON.stringify({ type: 'srp-challenge', version: 2, id, ...challenge }))
  const proof: unknown = JSON.parse(await proving)
  if (!isRecord(proof) || proof.type !== 'srp-proof') throw new Error('Handshake state')
  const { M2, key: hex } = await pairing.request('serverProof', { A: proof.A, M1: proof.M1 })

  const key = Buffer.from(hex, 'hex')
  const channel = new EncryptedChannel(connection, key, id, 'host')
  const introducing = messages.next()
  connection.send(JSON.stringify({ type: 'srp-verified', M2 }))
  const { type, name, fingerprint, capabilities } = channel.receive(await introducing)
  const isSound = type === 'pair' && typeof name === 'string' && name.length <= 80
  if (!isSound || !isFingerprint(fingerprint)) throw new Error('Pair format')
  return { name, fingerprint, capabilities: channelCapabilities(capabilities), channel, key }
}
