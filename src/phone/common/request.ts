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
  /** So long the other side may say nothing. A long answer may take longer, as long as more of it comes. */
  readonly limitMs: number
  /** Ends it early. */
  readonly signal?: AbortSignal
}

/** A slow phone that has drawn for seconds hears now what came meanwhile. */
const HEARING_MS = 50
const FAILED = '连接失败'

/**
 * Asks the service from which the page came: at the root of a computer, or below a path of the relay. Fails with
 * what the answer says, or with words for a connection that brings none.
 */
export async function request<Reply>(
  address: string,
  token: string,
  { body, limitMs, signal }: RequestOptions,
): Promise<Reply> {
  const abort = new AbortController()
  const end = () => abort.abort()
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      timer = setTimeout(end, HEARING_MS)
    }, limitMs)
  }
  signal?.addEventListener('abort', end)
  if (signal?.aborted) end()
  try {
    wait()
    const response = await fetch(address, {
      method: body ? 'POST' : 'GET',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      cache: 'no-store',
      signal: abort.signal,
      ...(body && { body: JSON.stringify(body) }),
    })
    const text = await readText(response, wait)
    if (response.ok) return JSON.parse(text) as Reply
    throw new RefusedRequest(refusalOf(text) || FAILED, response.status)
  } catch (error) {
    // A browser has words of its own for a network that is gone.
    throw error instanceof RefusedRequest ? error : new Error(FAILED)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', end)
  }
}

/** Tells of each piece of the answer; browsers that can't take it in pieces tell of its beginning only. */
async function readText(response: Response, onPiece: () => void): Promise<string> {
  onPiece()
  if (!response.body) return response.text()
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return text + decoder.decode()
    onPiece()
    text += decoder.decode(value, { stream: true })
  }
}

function refusalOf(text: string): string | undefined {
  try {
    return (JSON.parse(text) as Partial<RefusedReply> | null)?.error
  } catch {
    return undefined
  }
}
