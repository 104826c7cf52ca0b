import type { IncomingMessage, ServerResponse } from 'node:http'
import { isProblem, problem } from '../problem'

/** How long a phone may go on sending what nobody takes. */
const LINGER_MS = 10_000

export function json(response: ServerResponse, status: number, value: unknown): void {
  const isLast = status >= 400
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    ...(isLast && { Connection: 'close' }),
  })
  response.end(JSON.stringify(value))
}

/**
 * Answers before the upload is through. Browsers read an answer only when they have sent everything, so the rest
 * is taken and thrown away before the connection ends.
 */
export async function answerEarly(
  request: IncomingMessage,
  response: ServerResponse,
  answer: () => void,
): Promise<void> {
  if (!request.complete && !request.destroyed) {
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, LINGER_MS)
      response.once('close', resolve)
      request.once('end', resolve)
      request.once('close', () => clearTimeout(timer))
      request.resume()
    })
  }
  if (!response.destroyed) answer()
}

const UNKNOWN = problem(500, '传输未完成，请检查连接和电脑磁盘空间后重试')

/** A phone whose answer has begun can't be told anything more. */
export async function answerFailure(
  request: IncomingMessage,
  response: ServerResponse,
  error: unknown,
): Promise<void> {
  if (response.headersSent) return void response.destroy()
  const { status, message } = isProblem(error) ? error : UNKNOWN
  await answerEarly(request, response, () => json(response, status, { error: message }))
}
