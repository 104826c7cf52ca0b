import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { text } from 'node:stream/consumers'

export interface PhoneRequest {
  token?: string
  body?: unknown
  headers?: Record<string, string>
}

/** Asks as a phone does, but with any header: browsers choose some by themselves. */
export async function askAsPhone(link: string, path: string, { token, body, headers }: PhoneRequest = {}) {
  const { origin, hash } = new URL(link)
  const asking = request(new URL(path, origin), {
    method: body === undefined ? 'GET' : 'POST',
    agent: false,
    headers: {
      Authorization: `Bearer ${token ?? hash.replace('#token=', '')}`,
      ...(body !== undefined && { 'Content-Type': 'application/json' }),
      ...headers,
    },
  })
  asking.end(
    body === undefined || typeof body === 'string' || Buffer.isBuffer(body) ? body : JSON.stringify(body),
  )
  const [response] = (await once(asking, 'response')) as [IncomingMessage]
  const content = await text(response)
  const isJson = response.headers['content-type']?.startsWith('application/json')
  return {
    status: response.statusCode,
    headers: response.headers,
    body: isJson ? JSON.parse(content) : content,
  }
}
