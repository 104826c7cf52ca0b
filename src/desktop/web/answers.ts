import { createReadStream } from 'node:fs'
import type { ServerResponse } from 'node:http'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream'
import { commonHeaders, type Headers } from './headers'
import type { ByteRange } from './range'

export function sendText(response: ServerResponse, status: number, text: string, extra: Headers = {}): void {
  sendDocument(response, status, text, { 'Content-Type': 'text/plain; charset=utf-8', ...extra })
}

export function sendHtml(response: ServerResponse, status: number, html: string): void {
  sendDocument(response, status, html, { 'Content-Type': 'text/html; charset=utf-8' })
}

function sendDocument(response: ServerResponse, status: number, body: string, headers: Headers): void {
  response.writeHead(status, {
    ...commonHeaders(),
    'Cache-Control': 'no-store',
    'Content-Length': String(Buffer.byteLength(body)),
    ...headers,
  })
  response.end(body)
}

const CHUNK_BYTES = 256 * 1024

/** Without a range the whole file. */
export function sendFile(response: ServerResponse, path: string, range?: ByteRange): Promise<void> {
  return sendStream(response, createReadStream(path, { ...range, highWaterMark: CHUNK_BYTES }))
}

/**
 * Sends a stream and lets go of it the moment the client goes away: changing the selected cue cancels the
 * loading of the one before, and each would keep its file open. Rejects when the source fails.
 */
function sendStream(response: ServerResponse, source: Readable): Promise<void> {
  return new Promise((resolve, reject) => {
    if (response.destroyed || response.writableEnded) {
      source.destroy()
      resolve()
      return
    }
    let sourceError: Error | undefined
    source.once('error', (error) => {
      sourceError = error
    })
    pipeline(source, response, () => (sourceError ? reject(sourceError) : resolve()))
  })
}
