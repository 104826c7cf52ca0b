/*
 * Answers a request for one media file: the identifier is resolved to a path, the path is looked
 * up on disk, and the whole file or one range of it is sent. Once the identifier has passed its
 * check, each failure on the way is told to the source together with its stage. The head is
 * written only when size and range are settled, so a failure after that can no longer change the
 * status.
 */
import { stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { isMediaId } from '#shared/identifiers'
import { type FileIdentity, sameFile } from '../media/file-identity'
import { errorCode } from '../storage/files'
import { sendFile, sendText } from './answers'
import { commonHeaders } from './headers'
import type { LoopSamples } from './loop-stream'
import { parseRange } from './range'

export interface ServedMedia {
  path: string
  mimeType?: string
  /** The file as it was when it was last checked to its end. */
  verification?: FileIdentity
}

/** A media file that the page could not have. */
export interface MediaFailure {
  mediaId: string
  stage: 'resolve' | 'lookup' | 'stat' | 'range' | 'read'
  errno: string
  /**
   * Absent for a failure while reading, as the status has gone out by then.
   */
  httpStatus?: number
}

export interface MediaSource {
  resolve(mediaId: string): ServedMedia | null | Promise<ServedMedia | null>
  /** The medium's samples, where they can be served again and again. */
  loopSamples(mediaId: string): Promise<LoopSamples | null>
  failed(failure: MediaFailure): void
}

export async function serveMedia(
  request: IncomingMessage,
  response: ServerResponse,
  mediaId: string,
  source: MediaSource,
): Promise<void> {
  if (!isMediaId(mediaId)) return sendText(response, 404, 'Not Found')
  const report = (failure: Omit<MediaFailure, 'mediaId'>) => {
    try {
      source.failed({ mediaId, ...failure })
    } catch {
      // A report never changes the answer.
    }
  }

  let media: ServedMedia | null
  try {
    media = await source.resolve(mediaId)
  } catch (error) {
    report({ stage: 'resolve', errno: errorCode(error) ?? 'UNKNOWN', httpStatus: 500 })
    throw error
  }
  if (!media) {
    report({ stage: 'lookup', errno: 'MISSING_INDEX', httpStatus: 404 })
    return sendText(response, 404, 'Not Found')
  }
  // A failed lookup becomes its error code, so a string here means that there is no status to use.
  const status = await stat(media.path).catch((error) => errorCode(error) ?? 'UNKNOWN')
  if (typeof status === 'string' || !status.isFile()) {
    report({ stage: 'stat', errno: typeof status === 'string' ? status : 'NOT_FILE', httpStatus: 404 })
    return sendText(response, 404, 'Not Found')
  }
  // The client may have left during the waits above.
  if (response.destroyed) return

  const { size } = status
  // A file that has changed since its check counts as unchecked and isn't kept by the browser.
  const isChecked = media.verification !== undefined && sameFile(media.verification, status)
  const asked = request.headers.range
  // Undefined asks for the whole file and leads to 200; null is a range that can't be met and
  // leads to 416. Both ends count: bytes 0-99 have a length of 100.
  const range = asked === undefined ? undefined : parseRange(asked, size)
  if (range === null) {
    report({ stage: 'range', errno: 'INVALID_RANGE', httpStatus: 416 })
    response.writeHead(416, { ...commonHeaders(), 'Content-Range': `bytes */${size}` }).end()
    return
  }
  response.writeHead(range ? 206 : 200, {
    ...commonHeaders(),
    'Accept-Ranges': 'bytes',
    // An identifier names the same bytes for ever; a damaged file must not sound on once it is mended.
    'Cache-Control': isChecked ? 'private, max-age=31536000, immutable' : 'no-store',
    'Content-Length': String(range ? range.end - range.start + 1 : size),
    'Content-Type': media.mimeType ?? 'application/octet-stream',
    ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
  })
  if (request.method === 'HEAD' || size === 0) {
    response.end()
    return
  }
  try {
    await sendFile(response, media.path, range)
  } catch (error) {
    report({ stage: 'read', errno: errorCode(error) ?? 'UNKNOWN' })
    // The promised length can't be met any more; a broken connection keeps the browser from taking
    // the part for the whole.
    response.destroy()
  }
}
