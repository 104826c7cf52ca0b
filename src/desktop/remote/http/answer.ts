import type { ServerResponse } from 'node:http'

const POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "connect-src 'self'",
  "img-src 'self' data:",
  "base-uri 'none'",
  "frame-ancestors 'none'",
  "form-action 'none'",
].join('; ')

const HEADERS = {
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
  'X-Content-Type-Options': 'nosniff',
  'X-Frame-Options': 'DENY',
  'Content-Security-Policy': POLICY,
}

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
    ...HEADERS,
    'Content-Type': type,
    'Content-Length': Buffer.byteLength(content),
  })
  response.end(content)
}
