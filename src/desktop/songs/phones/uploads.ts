import type { IncomingMessage, ServerResponse } from 'node:http'
import type { SongTurn } from '#shared/songs/records'
import type { SongInbox } from '../inbox/inbox'
import { problem } from '../problem'
import type { SongTransferSession } from '../session'
import { answerEarly, json } from './answer'

const SEND_ID = /^[0-9a-f]{32}$/
const MAX_RECEIPTS = 512

/**
 * Whether a phone may send its next song now. It asks first, since a browser hears a refusal only when it has sent
 * the whole song.
 */
export function turnOf(id: string, { receipts, line }: SongTransferSession, inbox: SongInbox): SongTurn {
  const known = receipts.get(id)
  if (known?.done) {
    line.leave(id)
    return { before: 0, arrived: true }
  }
  if (!known) requireReceipt(receipts)
  const before = line.ask(id) + inbox.arrivingCount()
  // An attempt that has broken off may still be among those that arrive.
  const mayGo = !known && before < inbox.policy.uploads
  return { before: mayGo ? 0 : before, arrived: false }
}

/** Takes one song. A phone that lost the answer sends it again under the same number, and it arrives once. */
export async function takeUpload(
  request: IncomingMessage,
  response: ServerResponse,
  { receipts, line }: SongTransferSession,
  inbox: SongInbox,
): Promise<void> {
  const name = songNameOf(request)
  const size = Number(request.headers['content-length'])
  const id = request.headers['x-send-id']
  if (id !== undefined && !(typeof id === 'string' && SEND_ID.test(id))) throw problem(400, '传输编号无效')

  const known = id === undefined ? undefined : receipts.get(id)
  if (known) {
    if (!known.done || known.name !== name || known.size !== size) {
      throw problem(409, '正在处理同一文件，请稍后重试')
    }
    return answerEarly(request, response, () => {
      response.setHeader('Connection', 'close')
      json(response, 201, { ok: true })
    })
  }
  const receipt = { name, size, done: false }
  if (id !== undefined) {
    requireReceipt(receipts)
    receipts.set(id, receipt)
    line.leave(id)
  }
  const abort = new AbortController()
  const leave = () => abort.abort()
  response.once('close', leave)
  try {
    if (response.destroyed) leave()
    await inbox.accept(request, name, size, {
      signal: abort.signal,
      // Taking the sound out of a long video is silent work.
      onExtracting: () => response.setTimeout(0),
    })
    receipt.done = true
  } catch (error) {
    if (id !== undefined) receipts.delete(id)
    throw error
  } finally {
    response.off('close', leave)
  }
  json(response, 201, { ok: true })
}

function requireReceipt({ size }: SongTransferSession['receipts']): void {
  if (size >= MAX_RECEIPTS) throw problem(429, '本次收歌码已达上限，请重新开启')
}

function songNameOf({ headers }: IncomingMessage): string {
  try {
    return decodeURIComponent(String(headers['x-song-name'] ?? ''))
  } catch {
    throw problem(400, '无法识别文件名')
  }
}
