import { utf8Length } from '../text/utf8-length'
import { isRecord } from '../values'
import { asGiven, listAsGiven } from './as-given'
import { normalizeLyrics } from './document'
import {
  type LyricsCatalog,
  type LyricsDocument,
  MAX_CATALOG_ENTRIES,
  MAX_CATALOG_SERIALIZED_BYTES,
  MAX_CATALOG_TEXT,
} from './records'

export const EMPTY_CATALOG: LyricsCatalog = { version: 1, enabled: false, entries: [] }
export const LYRICS_CATALOG_FULL = '歌词库总容量超过上限，请先移除不需要的歌词或分批导入'
export const LYRICS_CATALOG_BASE_BYTES = JSON.stringify(EMPTY_CATALOG).length

const measured = new WeakMap<object, number>()

/** UTF-8 bytes of an entry as JSON; each record is measured once. */
export function lyricsEntrySerializedBytes(entry: unknown): number {
  const record = isRecord(entry) ? entry : undefined
  const known = record && measured.get(record)
  if (known !== undefined) return known
  const bytes = utf8Length(JSON.stringify(entry) ?? 'null')
  if (record) measured.set(record, bytes)
  return bytes
}

/** Characters of all its lines. */
export function lyricTextLength(entry: unknown): number {
  const lines: unknown[] = isRecord(entry) && Array.isArray(entry.lines) ? entry.lines : []
  let length = 0
  for (const line of lines) if (isRecord(line) && typeof line.text === 'string') length += line.text.length
  return length
}

function bytesOf(entry: unknown): number {
  try {
    return lyricsEntrySerializedBytes(entry)
  } catch (cause) {
    throw new Error('歌词库内容无效，请检查歌词文件', { cause })
  }
}

function assertCapacity(entries: readonly unknown[], sizeOf: (entry: unknown) => number): true {
  if (entries.length > MAX_CATALOG_ENTRIES) throw new Error('歌词库最多支持 5000 份歌词')
  let bytes = LYRICS_CATALOG_BASE_BYTES
  let text = 0
  for (const [index, entry] of entries.entries()) {
    bytes += sizeOf(entry) + (index > 0 ? 1 : 0)
    if (bytes > MAX_CATALOG_SERIALIZED_BYTES) throw new Error(LYRICS_CATALOG_FULL)
    text += lyricTextLength(entry)
    if (text > MAX_CATALOG_TEXT) throw new Error('歌词库文字总量超过上限，请先移除不需要的歌词')
  }
  return true
}

/** Refuses, in words for the operator, what one library can't hold. */
export const assertLyricsCatalogCapacity = (entries: readonly unknown[]): true =>
  assertCapacity(entries, bytesOf)

/**
 * The valid entries of a stored library, each once; anything that is no library is an empty one. `measured` says
 * that its bytes are counted elsewhere: that is most of the work.
 */
export function normalizeLyricsCatalog(value: unknown, { measured = false } = {}): LyricsCatalog {
  if (!isRecord(value) || value.version !== 1 || !Array.isArray(value.entries)) return EMPTY_CATALOG
  assertCapacity(value.entries, measured ? () => 0 : bytesOf)
  const entries = new Map<string, LyricsDocument>()
  for (const given of value.entries) {
    const entry = normalizeLyrics(given)
    if (entry && !entries.has(entry.id)) entries.set(entry.id, entry)
  }
  return asGiven(value, {
    version: 1,
    enabled: value.enabled === true,
    entries: listAsGiven(value.entries, [...entries.values()]),
  })
}

/** The library with the new documents behind the old ones; one that it holds already stays as it is. */
export function mergeLyricsCatalog(
  catalog: LyricsCatalog,
  documents: readonly LyricsDocument[],
): LyricsCatalog {
  const { enabled, entries: old } = normalizeLyricsCatalog(catalog)
  const entries = new Map(old.map((entry) => [entry.id, entry]))
  for (const given of documents) {
    const entry = normalizeLyrics(given)
    if (!entry) throw new Error('歌词数据无效')
    if (!entries.has(entry.id)) entries.set(entry.id, entry)
  }
  const merged = [...entries.values()]
  assertLyricsCatalogCapacity(merged)
  return { version: 1, enabled, entries: merged }
}
