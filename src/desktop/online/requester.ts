/** The largest reply of the maker's service, but for those that say otherwise. */
export const MAX_JSON = 100 * 1024
const DEADLINE_MS = 4500
const REDIRECTS = new Set([301, 302, 303, 307, 308])

export interface NetworkRequest {
  url: string
  method?: string
  /** Sent as JSON. */
  body?: unknown
  etag?: string
  authorization?: string
  signal?: AbortSignal
  /** For the whole exchange. */
  timeoutMs?: number
  /** Of the body, as it is read. */
  maxBytes?: number
}

export interface NetworkReply {
  status: number
  data: Buffer
  /** Empty when there is none. */
  etag: string
  retryAfter?: string
}

export type Requester = (request: NetworkRequest) => Promise<NetworkReply>

/**
 * Asks a service for JSON, within bounds: one deadline, a largest reply, no redirects and no logins. Every status
 * is an answer; what rejects has reached nobody, or brought too much.
 */
export const networkRequester =
  (fetch: typeof globalThis.fetch): Requester =>
  async (request) => {
    const { signal, timeoutMs = DEADLINE_MS } = request
    const end = new AbortController()
    const deadline = setTimeout(() => end.abort(new Error('Network deadline exceeded')), timeoutMs).unref()
    const cancel = () => end.abort(new Error('Network request cancelled'))
    signal?.addEventListener('abort', cancel, { once: true })
    if (signal?.aborted) cancel()
    try {
      end.signal.throwIfAborted()
      return await exchange(fetch, request, end.signal)
    } catch (error) {
      throw end.signal.aborted ? end.signal.reason : error
    } finally {
      clearTimeout(deadline)
      signal?.removeEventListener('abort', cancel)
      // Lets go of a reply that was not read to its end.
      end.abort()
    }
  }

async function exchange(
  fetch: typeof globalThis.fetch,
  { url, method = 'GET', body, etag, authorization, maxBytes = MAX_JSON }: NetworkRequest,
  signal: AbortSignal,
): Promise<NetworkReply> {
  const reply = await fetch(url, {
    method,
    signal,
    redirect: 'manual',
    credentials: 'omit',
    headers: {
      Accept: 'application/json',
      ...(etag && { 'If-None-Match': etag }),
      ...(authorization && { Authorization: authorization }),
      ...(body !== undefined && { 'Content-Type': 'application/json' }),
    },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  })
  const { status, headers } = reply
  if (REDIRECTS.has(status)) throw new Error('Unexpected redirect')
  const wanted = headers.get('WWW-Authenticate')
  // Whoever sent a token renews it himself.
  const asksForLogin = status === 407 || (status === 401 && !!wanted && !/^Bearer\b/i.test(wanted))
  if (asksForLogin) throw new Error('Authentication not supported')

  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of reply.body ?? []) {
    size += piece.length
    if (size > maxBytes) throw new Error('Response too large')
    pieces.push(piece)
  }
  const retryAfter = headers.get('Retry-After')
  return {
    status,
    data: Buffer.concat(pieces),
    etag: headers.get('ETag') ?? '',
    ...(retryAfter !== null && { retryAfter }),
  }
}
