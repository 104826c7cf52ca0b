import type { HelpContent, HelpEntry } from '#shared/online/records'
import { isRecord } from '#shared/values'
import { openEnvelope } from './envelope'
import type { TrustedKeys } from './keys'
import { isRevision, publishedLink, publishedText } from './published-text'

const READER = {
  maxLength: 100 * 1024,
  invalid: 'Invalid help envelope',
  badSignature: 'Invalid help signature',
}
const MAX_ENTRIES = 12
const KINDS = ['update', 'guide', 'notice'] as const

export function decodeHelpContent(envelope: unknown, keys: TrustedKeys): HelpContent {
  const payload = openEnvelope(envelope, keys, READER)
  const { type, schema, revision, title, entries, versionLink } = isRecord(payload) ? payload : {}
  if (type !== 'ombrixlive.help-content' || schema !== 1 || !isRevision(revision)) {
    throw new Error('Unsupported help content')
  }
  const heading = publishedText(title, 80)
  if (!Array.isArray(entries) || entries.length > MAX_ENTRIES) throw new Error('Too many help entries')
  const ids = new Set<unknown>()
  const read = entries.map((entry) => readEntry(entry, ids))
  return { revision, title: heading, entries: read, versionLink: readVersionLink(versionLink) }
}

function readEntry(value: unknown, ids: Set<unknown>): HelpEntry {
  const { id, kind: named, title, body, date, url, linkLabel } = isRecord(value) ? value : {}
  const kind = KINDS.find((one) => one === named)
  if (typeof id !== 'string' || !/^[\w-]{1,64}$/.test(id) || ids.has(id) || !kind) {
    throw new Error('Invalid help entry')
  }
  ids.add(id)
  const texts = { title: publishedText(title, 120), body: publishedText(body, 3000, { blank: true }) }
  if (date && !(typeof date === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(date))) {
    throw new Error('Invalid help date')
  }
  return {
    id,
    kind,
    ...texts,
    ...(date ? { date: date as string } : {}),
    ...(url !== undefined && {
      url: publishedLink(url, 'Invalid help link'),
      linkLabel: publishedText(linkLabel, 60),
    }),
  }
}

function readVersionLink(value: unknown): HelpContent['versionLink'] {
  if (value === null || value === undefined) return null
  const { label, url } = isRecord(value) ? value : {}
  return { url: publishedLink(url, 'Invalid version link'), label: publishedText(label, 40) }
}
