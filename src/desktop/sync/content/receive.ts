import type { ImportedMedia } from '#shared/media/records'
import { Scope } from '#shared/scope'
import {
  MAX_MANIFEST_BYTES,
  type SyncContentManifest,
  type SyncContentSummary,
  type SyncMediaDescriptor,
  summary,
} from '#shared/sync/content'
import type { SyncClock } from '../clock'
import type { SyncNetwork } from '../network'
import { EncryptedChannel, isBase64 } from '../wire/channel'
import { invalidContent, validManifest } from './manifest'
import { receiveCancelled, type SyncContentMedia } from './media'
import { CHUNK_BYTES, MANIFEST_CHARS } from './serve'

const OPENING_MS = 6000
const ANSWER_MS = 20_000
const HEARTBEAT_MS = 5000
const PROGRESS_MS = 250
const MAX_PARTS = Math.ceil(MAX_MANIFEST_BYTES / MANIFEST_CHARS)

export interface Receiving {
  /** Of the host, with its port. */
  readonly address: string
  readonly key: Buffer
  readonly offer: Pick<SyncContentSummary, 'revision' | 'fingerprint'> & { readonly ticket: string }
  readonly media: Pick<SyncContentMedia, 'has' | 'requireSpace' | 'receive'>
  readonly clock: SyncClock
  readonly network: SyncNetwork
  readonly signal: AbortSignal
  /** Runs before any file is written; what it throws ends the transfer. */
  onManifest(manifest: SyncContentManifest): void
  onProgress(progress: SyncContentSummary): void
}

export interface Received {
  readonly manifest: SyncContentManifest
  readonly assets: (ImportedMedia | { id: string })[]
}

type Ask = (question: object) => Promise<Readonly<Record<string, unknown>>>

/** Fetches the show of a host with all files that this computer lacks. Files that have arrived whole stay. */
export async function receiveContent(receiving: Receiving): Promise<Received> {
  const { offer, media, signal, onManifest, clock } = receiving
  const scope = new Scope()
  try {
    const ask = await openTransfer(receiving, scope)
    const manifest = await receiveManifest(ask, offer)
    onManifest(manifest)

    const missing = new Set<string>()
    for (const file of manifest.media) {
      if (signal.aborted) throw receiveCancelled()
      if (!(await media.has(file))) missing.add(file.id)
    }
    const sizes = manifest.media.map(({ id, size }) => (missing.has(id) ? size : 0))
    await media.requireSpace(sizes.reduce((sum, size) => sum + size, 0))

    const facts = summary(manifest)
    let lastTold = Number.NEGATIVE_INFINITY
    const tell = (receivedBytes: number) => {
      const now = clock.steady()
      if (receivedBytes < facts.totalBytes && now - lastTold < PROGRESS_MS) return
      lastTold = now
      receiving.onProgress({ ...facts, receivedBytes })
    }
    const assets: Received['assets'] = []
    let done = 0
    tell(done)
    for (const file of manifest.media) {
      const before = done
      const take = (bytes: number) => tell(before + bytes)
      assets.push(missing.has(file.id) ? await receiveFile(ask, file, receiving, take) : { id: file.id })
      done += file.size
      tell(done)
    }
    return { manifest, assets }
  } finally {
    scope.dispose()
  }
}

/** Opens a connection on which one question is answered at a time. */
async function openTransfer(
  { address, key, offer, signal, clock, network }: Receiving,
  scope: Scope,
): Promise<Ask> {
  const connection = network.connect(`${address}/sync-content/${offer.ticket}`, OPENING_MS)
  const channel = new EncryptedChannel(connection, key, offer.ticket, 'client')
  let failed: Error | null = null
  let waiting: { resolve(answer: never): void; reject(error: Error): void } | null = null
  const fail = (error: Error) => {
    failed ??= error
    waiting?.reject(failed)
    waiting = null
    connection.terminate()
  }
  const cancel = () => fail(receiveCancelled())
  signal.addEventListener('abort', cancel, { once: true })
  scope.add(() => signal.removeEventListener('abort', cancel))
  scope.add(() => connection.terminate())
  connection.on('error', fail)
  connection.on('close', () => fail(new Error('演出传输中断，已播放的音乐继续。')))
  connection.on('message', (data) => {
    const asked = waiting
    waiting = null
    try {
      const answer = channel.receive(String(data))
      if (!asked) throw new Error('Unasked')
      asked.resolve(answer as never)
    } catch {
      asked?.reject(invalidContent())
      fail(invalidContent())
    }
  })
  const answered = <T>() =>
    new Promise<T>((resolve, reject) => {
      if (failed) return reject(failed)
      waiting = { resolve, reject }
    })
  const opening = answered<void>()
  connection.on('open', () => {
    waiting?.resolve(undefined as never)
    waiting = null
  })
  if (signal.aborted) cancel()
  await opening
  scope.add(clock.every(HEARTBEAT_MS, () => connection.ping()))
  return async (question) => {
    const answer = answered<Readonly<Record<string, unknown>>>()
    const late = () => fail(new Error('演出接收超时，可重新连接后重试。'))
    const stopLimit = scope.add(clock.after(ANSWER_MS, late))
    if (!failed && !channel.send(question)) fail(new Error('演出传输暂时繁忙，请重试。'))
    return answer.finally(stopLimit)
  }
}

async function receiveManifest(ask: Ask, offer: Receiving['offer']): Promise<SyncContentManifest> {
  const parts: string[] = []
  let bytes = 0
  let count = 1
  while (parts.length < count) {
    const { type, part, revision, total, data } = await ask({ type: 'manifest', part: parts.length })
    const isTotal = Number.isInteger(total) && Number(total) >= 1 && Number(total) <= MAX_PARTS
    const isNext = type === 'manifest' && part === parts.length && revision === offer.revision
    const isText = typeof data === 'string' && data.length <= MANIFEST_CHARS
    if (!isNext || !isTotal || !isText || (parts.length > 0 && total !== count)) throw invalidContent()
    bytes += Buffer.byteLength(data)
    if (bytes > MAX_MANIFEST_BYTES) throw invalidContent()
    count = total as number
    parts.push(data)
  }
  const manifest = parsed(parts.join(''))
  if (!validManifest(manifest)) throw invalidContent()
  if (manifest.revision !== offer.revision || manifest.fingerprint !== offer.fingerprint)
    throw invalidContent()
  return manifest
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw invalidContent()
  }
}

async function receiveFile(
  ask: Ask,
  file: SyncMediaDescriptor,
  { media, signal }: Receiving,
  take: (bytes: number) => void,
): Promise<ImportedMedia> {
  const receiver = await media.receive(file, signal)
  try {
    for (let offset = 0; offset < file.size; ) {
      const answer = await ask({ type: 'file', id: file.id, offset })
      const bytes = chunkOf(answer, file, offset)
      await receiver.write(bytes)
      offset += bytes.length
      take(offset)
    }
    return await receiver.finish()
  } finally {
    await receiver.abort().catch(() => {})
  }
}

function chunkOf(
  { type, id, offset, data }: Readonly<Record<string, unknown>>,
  file: SyncMediaDescriptor,
  expected: number,
): Buffer {
  const isAsked = type === 'file' && id === file.id && offset === expected
  if (!isAsked || typeof data !== 'string' || !isBase64(data)) throw invalidContent()
  const bytes = Buffer.from(data, 'base64')
  if (bytes.length !== Math.min(CHUNK_BYTES, file.size - expected)) throw invalidContent()
  return bytes
}
