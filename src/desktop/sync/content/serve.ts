import type { FileHandle } from 'node:fs/promises'
import type { WebSocket } from 'ws'
import type { SyncContentManifest } from '#shared/sync/content'
import { isCount } from '#shared/sync/projects'
import { EncryptedChannel } from '../wire/channel'
import type { SyncContentMedia } from './media'
import type { Pace } from './pace'

/** Characters of the manifest in one answer. */
export const MANIFEST_CHARS = 12_000
/** Bytes of a file in one answer. */
export const CHUNK_BYTES = 48 * 1024
const MAX_REQUEST_CHARS = 4096

export interface Serving {
  /** What the follower and this host share since their pairing. */
  readonly key: Buffer
  readonly ticket: string
  readonly manifest: SyncContentManifest
  readonly media: Pick<SyncContentMedia, 'open' | 'pin'>
  readonly pace: Pace
}

/** Answers a follower's questions for the show and its files, one at a time, until its connection ends. */
export function serveContent(connection: WebSocket, { key, ticket, manifest, media, pace }: Serving): void {
  const channel = new EncryptedChannel(connection, key, ticket, 'host')
  const text = JSON.stringify(manifest)
  const total = Math.ceil(text.length / MANIFEST_CHARS)
  const files = new Map(manifest.media.map((file) => [file.id, file]))
  const release = media.pin([...files.keys()])
  let open: { readonly id: string; readonly file: FileHandle } | null = null
  let busy = false
  let closed = false
  const closeFile = async () => {
    const last = open
    open = null
    await last?.file.close()
  }
  connection.on('close', () => {
    closed = true
    release()
    if (!busy) void closeFile().catch(() => {})
  })

  const sendPart = async (part: number) => {
    await pace(MANIFEST_CHARS)
    const data = text.slice(part * MANIFEST_CHARS, (part + 1) * MANIFEST_CHARS)
    return channel.send({ type: 'manifest', revision: manifest.revision, part, total, data })
  }
  const sendChunk = async (id: string, offset: number, size: number) => {
    const length = Math.min(CHUNK_BYTES, size - offset)
    await pace(length)
    if (closed) return true
    if (open?.id !== id) {
      await closeFile()
      open = { id, file: await media.open(id) }
    }
    const { bytesRead, buffer } = await open.file.read(Buffer.allocUnsafe(length), 0, length, offset)
    if (bytesRead !== length) throw new Error('Source file changed')
    return channel.send({ type: 'file', id, offset, data: buffer.toString('base64') })
  }
  const answer = (request: string): Promise<boolean> => {
    if (request.length > MAX_REQUEST_CHARS) throw new Error('Request size')
    const { type, part, id, offset } = channel.receive(request)
    if (type === 'manifest' && isCount(part) && part < total) return sendPart(part)
    const file = type === 'file' ? files.get(String(id)) : undefined
    if (!file || !isCount(offset) || offset >= file.size) throw new Error('Request')
    return sendChunk(file.id, offset, file.size)
  }

  connection.on('message', async (data) => {
    if (busy) return connection.close(1008, 'CONTENT_BUSY')
    busy = true
    try {
      if (!(await answer(String(data))) && !closed) throw new Error('Not sent')
    } catch {
      connection.close(1008, 'CONTENT_REJECTED')
    } finally {
      busy = false
      if (closed) await closeFile().catch(() => {})
    }
  })
}
