import type { Announcement, MessageBlock } from '#shared/online/records'
import { isRecord } from '#shared/values'
import { openEnvelope } from './envelope'
import type { TrustedKeys } from './keys'
import { MAX_JSON } from './requester'
import { safeLink } from './safe-link'

const READER = {
  maxLength: 1.4 * MAX_JSON,
  invalid: 'Invalid signed snapshot',
  badSignature: 'Invalid message signature',
}
const MAX_BLOCKS = 16
const MAX_PICTURES = 3

const PICTURE = /^\/api\/ombrix\/v1\/images\/[a-f0-9]{64}\.(?:png|jpg|webp)$/
const INSTANT = /^\d{4}-\d{2}-\d{2}T.*Z$/

export function isMessageId(value: unknown): value is string {
  return typeof value === 'string' && /^[a-f0-9]{8}(?:-[a-f0-9]{4}){3}-[a-f0-9]{12}$/.test(value)
}

const isText = (value: unknown, max: number, min = 1): value is string =>
  typeof value === 'string' && value.length >= min && value.length <= max

function readBlock(block: unknown): MessageBlock | null {
  if (!isRecord(block)) return null
  const { type, text, label, url, src, alt } = block
  if (type === 'text') return isText(text, 4000) ? { type, text } : null
  if (type === 'link') return isText(label, 120) && safeLink(url) ? { type, label, url } : null
  const isPicture = type === 'image' && typeof src === 'string' && PICTURE.test(src) && isText(alt, 200, 0)
  if (!isPicture || (url !== undefined && !safeLink(url))) return null
  return { type, src, alt, url: url ?? '' }
}

/** What the service signed: a message, or null when there is nothing to show. */
export function decodeSnapshot(envelope: unknown, keys: TrustedKeys): Announcement | null {
  const payload = openEnvelope(envelope, keys, READER)
  if (!isRecord(payload) || payload.schema !== 1) throw new Error('Unknown protocol')
  const { message } = payload
  if (message === null) return null

  const { id, title, mode, blocks, expiresAt } = isRecord(message) ? message : {}
  const usable =
    isMessageId(id) &&
    isText(title, 120) &&
    title.trim() !== '' &&
    (mode === 'once' || mode === 'every_start') &&
    Array.isArray(blocks) &&
    blocks.length > 0 &&
    blocks.length <= MAX_BLOCKS
  if (!usable) throw new Error('Invalid message')

  const read = blocks.map(readBlock).filter((block) => block !== null)
  const pictures = read.filter(({ type }) => type === 'image').length
  if (read.length < blocks.length || pictures > MAX_PICTURES) throw new Error('Unsupported message block')
  if (expiresAt === undefined) return { id, title, mode, blocks: read }
  if (typeof expiresAt !== 'string' || !INSTANT.test(expiresAt) || Number.isNaN(Date.parse(expiresAt))) {
    throw new Error('Invalid message expiry')
  }
  return { id, title, mode, blocks: read, expiresAt }
}
