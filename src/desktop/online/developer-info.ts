import type { ContactCode, DeveloperInfo } from '#shared/online/records'
import { isRecord } from '#shared/values'
import { openEnvelope } from './envelope'
import type { TrustedKeys } from './keys'
import { isRevision, publishedLink, publishedText } from './published-text'

/** Of the reply and of what it holds: the code pictures travel inside. */
export const MAX_DEVELOPER_INFO = 512 * 1024
const READER = {
  maxLength: MAX_DEVELOPER_INFO,
  invalid: 'Invalid developer envelope',
  badSignature: 'Invalid developer signature',
}
const MAX_LINKS = 12
const MAX_CODES = 4
const MAX_PICTURE = 64 * 1024

export function decodeDeveloperInfo(envelope: unknown, keys: TrustedKeys): DeveloperInfo {
  const payload = openEnvelope(envelope, keys, READER)
  const { type, schema, revision, title, body, links, contact } = isRecord(payload) ? payload : {}
  if (type !== 'ombrixlive.developer-info' || schema !== 1 || !isRevision(revision)) {
    throw new Error('Unsupported developer information')
  }
  return {
    revision,
    title: publishedText(title, 80),
    body: publishedText(body, 3000, { blank: true }),
    links: listOf(links, MAX_LINKS).map(({ label, url }) => ({
      label: publishedText(label, 60),
      url: publishedLink(url, 'Invalid developer link'),
    })),
    ...(isRecord(contact) && {
      contact: {
        title: publishedText(contact.title, 120, { blank: true }),
        body: publishedText(contact.body, 3000, { blank: true }),
        qrs: listOf(contact.qrs, MAX_CODES).map(readCode),
      },
    }),
  }
}

function listOf(value: unknown, limit: number): Record<string, unknown>[] {
  const list = value ?? []
  if (!Array.isArray(list) || list.length > limit || !list.every(isRecord)) {
    throw new Error('Invalid developer information')
  }
  return list
}

function readCode({ name, imageDataUrl }: Record<string, unknown>): ContactCode {
  const [, data] = /^data:image\/[a-z]+;base64,([\w+/=]+)$/.exec(String(imageDataUrl)) ?? []
  const bytes = Buffer.from(data ?? '', 'base64')
  const type = pictureType(bytes)
  if (!type || bytes.length > MAX_PICTURE) throw new Error('Invalid contact picture')
  return {
    name: publishedText(name ?? '', 40, { blank: true }),
    imageDataUrl: `data:${type};base64,${bytes.toString('base64')}`,
  }
}

/** By its first bytes, whatever it calls itself. */
function pictureType(bytes: Buffer): string | null {
  const text = bytes.toString('latin1', 0, 12)
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return 'image/png'
  if (text.startsWith('\xff\xd8\xff')) return 'image/jpeg'
  return text.startsWith('RIFF') && text.endsWith('WEBP') ? 'image/webp' : null
}
