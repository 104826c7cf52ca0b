import type { ServerResponse } from 'node:http'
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

export function respond(
  response: ServerResponse,
  { status, type = 'application/json; charset=utf-8', body }: Answer,
): void {
  if (response.destroyed) return
  const content = typeof body === 'string' || Buffer.isBuffer(body) ? body : JSON.stringify(body)
  response.writeHead(status, {
    ...PHONE_HEADERS,
    'Content-Type': type,
    'Content-Length': Buffer.byteLength(content),
  })
  response.end(content)
}
