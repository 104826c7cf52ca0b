import type { RefusedReply } from '#shared/remote/records'

/** The computer, or the relay before it, has turned a request away. */
export class RefusedRequest extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

export interface RequestOptions {
  /** Sent as JSON; a request without one only asks. */
  readonly body?: object
  readonly limitMs: number
  /** Ends it early. */
  readonly signal?: AbortSignal
}

/**
 * Asks the service from which the page came: at the root of a computer, or below a path of the relay. Fails with
 * what the answer says, with a network error, or when the time is over.
 */
export async function request<Reply>(
  address: string,
  token: string,
  { body, limitMs, signal }: RequestOptions,
): Promise<Reply> {
  const abort = new AbortController()
  const end = () => abort.abort()
  const timer = setTimeout(end, limitMs)
  signal?.addEventListener('abort', end)
  if (signal?.aborted) end()
  try {
    const response = await fetch(address, {
      method: body ? 'POST' : 'GET',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      cache: 'no-store',
      signal: abort.signal,
      ...(body && { body: JSON.stringify(body) }),
    })
    if (response.ok) return (await response.json()) as Reply
    const refused = (await response.json().catch(() => null)) as Partial<RefusedReply> | null
    throw new RefusedRequest(refused?.error || '连接失败', response.status)
  } catch (error) {
    // A browser has words of its own for a network that is gone.
    throw error instanceof RefusedRequest ? error : new Error('连接失败')
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', end)
  }
}
