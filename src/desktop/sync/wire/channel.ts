import { createCipheriv, createDecipheriv, hkdfSync } from 'node:crypto'
import type WebSocket from 'ws'
import { isHex32 } from '#shared/sync/projects'
import { isRecord } from '#shared/values'
import { KEY_PURPOSE } from './labels'

/** Bytes of one message before it is sealed. */
export const MAX_BODY_BYTES = 96 * 1024
/** Bytes of any message on the wire. */
export const MAX_MESSAGE_BYTES = 256 * 1024
/**
 * Bytes that may wait for a slow computer before it misses frames, which the next one makes good. What is said only
 * once may wait behind as many.
 */
const MAX_WAITING_BYTES = 512 * 1024
const MAX_SEALED_CHARS = 131_072

export type Connection = Pick<WebSocket, 'readyState' | 'OPEN' | 'bufferedAmount' | 'send'>

/** Which end of the session this is. */
export type Side = 'host' | 'client'

/**
 * The messages of one session: each encrypted, in order, and bound to its direction. Whatever fails a check
 * is thrown, and whoever owns the connection ends it.
 */
export class EncryptedChannel {
  readonly #connection: Connection
  readonly #id: string
  readonly #keys: Record<Side, Buffer>
  readonly #side: Side
  #sent = 0
  #received = 0

  constructor(connection: Connection, key: Buffer, id: string, side: Side) {
    if (key.length !== 32 || !isHex32(id)) throw new Error('Invalid session')
    const keyOf = (direction: Side) =>
      Buffer.from(hkdfSync('sha256', key, Buffer.from(id, 'hex'), KEY_PURPOSE + direction, 32))
    this.#connection = connection
    this.#id = id
    this.#keys = { host: keyOf('host'), client: keyOf('client') }
    this.#side = side
  }

  /** False when nothing was sent: the connection is closed, or the other computer can't keep up. */
  send(message: object): boolean {
    return this.#seal(JSON.stringify(message), MAX_WAITING_BYTES * 2)
  }

  /** Sends a frame, whose message is JSON already. */
  sendFrame(text: string): boolean {
    return this.#seal(text, MAX_WAITING_BYTES)
  }

  #seal(text: string, mayWait: number): boolean {
    const { readyState, OPEN, bufferedAmount } = this.#connection
    if (readyState !== OPEN || bufferedAmount > mayWait) return false
    const body = Buffer.from(text)
    if (body.length > MAX_BODY_BYTES || this.#sent === Number.MAX_SAFE_INTEGER) return false
    this.#sent += 1
    const cipher = createCipheriv('aes-256-gcm', this.#keys[this.#side], nonceOf(this.#sent))
    cipher.setAAD(this.#context(this.#side, this.#sent))
    const data = Buffer.concat([cipher.update(body), cipher.final()]).toString('base64')
    const tag = cipher.getAuthTag().toString('hex')
    this.#connection.send(JSON.stringify({ seq: this.#sent, data, tag }))
    return true
  }

  receive(text: string): Record<string, unknown> {
    const { seq, data, tag } = sealedFrame(JSON.parse(text), this.#received)
    const from = this.#side === 'host' ? 'client' : 'host'
    const decipher = createDecipheriv('aes-256-gcm', this.#keys[from], nonceOf(seq))
    decipher.setAAD(this.#context(from, seq))
    decipher.setAuthTag(Buffer.from(tag, 'hex'))
    const body = Buffer.concat([decipher.update(data, 'base64'), decipher.final()])
    const message: unknown = JSON.parse(body.toString())
    if (!isRecord(message)) throw new Error('Invalid encrypted frame')
    this.#received = seq
    return message
  }

  #context(direction: Side, seq: number): Buffer {
    return Buffer.from(`v2:${this.#id}:${direction}:${seq}`)
  }
}

function nonceOf(seq: number): Buffer {
  const nonce = Buffer.alloc(12)
  nonce.writeBigUInt64BE(BigInt(seq), 4)
  return nonce
}

function sealedFrame(frame: unknown, received: number): { seq: number; data: string; tag: string } {
  const { seq, data, tag } = isRecord(frame) ? frame : {}
  const isNew = Number.isSafeInteger(seq) && Number(seq) > received
  const isData = typeof data === 'string' && data.length <= MAX_SEALED_CHARS && isBase64(data)
  if (!isNew || !isData || typeof tag !== 'string' || !/^[a-f0-9]{32}$/.test(tag)) {
    throw new Error('Invalid encrypted frame')
  }
  return { seq: seq as number, data, tag }
}

export const isBase64 = (text: string): boolean => /^[A-Za-z0-9+/]*={0,2}$/.test(text)
