import type { IncomingMessage, ServerResponse } from 'node:http'
import { commonHeaders } from './headers'
import { ANSWER_BYTES, type ByteRange, parseRange } from './range'

/** A file that nobody has written: what is asked of it is made at the time. */
export interface MadeFile {
  readonly size: number
  readonly type: string
  read(range: ByteRange): Promise<Buffer>
}

export async function serveMade(
  request: IncomingMessage,
  response: ServerResponse,
  file: MadeFile,
): Promise<void> {
  const { size, type } = file
  const asked = parseRange(request.headers.range ?? '', size)
  if (!asked) {
    response.writeHead(416, { ...commonHeaders(), 'Content-Range': `bytes */${size}` }).end()
    return
  }
  // The answer is made in memory, which a long one would fill.
  const range = { ...asked, end: Math.min(asked.end, asked.start + ANSWER_BYTES - 1) }
  const body = await file.read(range)
  response.writeHead(206, {
    ...commonHeaders(),
    'Accept-Ranges': 'bytes',
    // The browser would keep it beside the file itself.
    'Cache-Control': 'no-store',
    'Content-Length': String(body.length),
    'Content-Range': `bytes ${range.start}-${range.end}/${size}`,
    'Content-Type': type,
  })
  response.end(request.method === 'HEAD' ? undefined : body)
}
