import type { IncomingMessage, ServerResponse } from 'node:http'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { PHONE_HEADERS } from '../../lan/phone-headers'

export interface Answer {
  readonly status: number
  readonly type?: string
  /** Any value but bytes and texts is sent as JSON. */
  readonly body: unknown
}

/** Why a request is turned away. The phone shows the words, in Chinese or as its own page translates them. */
export class Refused extends Error {
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }

  get answer(): Answer {
    return { status: this.status, body: { error: this.message } }
  }
}

const pack = promisify(gzip)
/** Anything shorter is on its way as quickly as it is. */
const WORTH_PACKING = 2048

/** At the far end of a hall a phone would wait for the unpacked page three times as long. */
const isWorthPacking = ({ headers }: IncomingMessage, type: string, content: string | Buffer): boolean =>
  Buffer.byteLength(content) >= WORTH_PACKING &&
  type !== 'image/png' &&
  /\bgzip\b/.test(String(headers['accept-encoding']))

export async function respond(
  request: IncomingMessage,
  response: ServerResponse,
  { status, type = 'application/json; charset=utf-8', body }: Answer,
): Promise<void> {
  const plain = typeof body === 'string' || Buffer.isBuffer(body) ? body : JSON.stringify(body)
  const isPacked = isWorthPacking(request, type, plain)
  const content = isPacked ? await pack(plain) : plain
  if (response.destroyed) return
  response.writeHead(status, {
    ...PHONE_HEADERS,
    'Content-Type': type,
    'Content-Length': Buffer.byteLength(content),
    ...(isPacked && { 'Content-Encoding': 'gzip' }),
  })
  response.end(content)
}
