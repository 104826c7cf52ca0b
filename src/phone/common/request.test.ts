import { afterEach, expect, test, vi } from 'vitest'
import { request } from './request'

afterEach(() => void vi.unstubAllGlobals())

/** Asks a computer that answers in pieces, one each two seconds. */
async function ask(pieces: readonly string[], status = 200): Promise<unknown> {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => {
    const body = new ReadableStream({
      async start(stream) {
        signal.addEventListener('abort', () => stream.error(new DOMException('aborted', 'AbortError')))
        for (const piece of pieces) {
          await new Promise((resolve) => setTimeout(resolve, 2000))
          stream.enqueue(new TextEncoder().encode(piece))
        }
        if (pieces.at(-1)?.endsWith('}')) stream.close()
      },
    })
    return new Response(body, { status })
  })
  const outcome = request('api', 'token', { limitMs: 2500 }).catch((error) => `${error.message}`)
  await vi.advanceTimersByTimeAsync(20_000)
  return outcome
}

test.each([
  { what: 'a long answer may take its time', pieces: ['{"a"', ':', '"b"', '}'], becomes: { a: 'b' } },
  { what: 'one that breaks off is given up', pieces: ['{"a"', ':'], becomes: '连接失败' },
  { what: 'a refusal has its words', pieces: ['{"error":"No"}'], status: 409, becomes: 'No' },
  { what: 'one without words has ours', pieces: ['<html>}'], status: 502, becomes: '连接失败' },
])('$what', async ({ pieces, status, becomes }) => {
  expect(await ask(pieces, status)).toEqual(becomes)
})
