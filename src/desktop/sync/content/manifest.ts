import { createHash } from 'node:crypto'
import { isMediaId } from '#shared/identifiers'
import {
  MAX_CARD_DURATION,
  MAX_MANIFEST_BYTES,
  MAX_MEDIA_BYTES,
  MAX_MEDIA_FILES,
  MAX_MEDIA_NAME,
  MAX_SYNC_CARDS,
  MAX_SYNC_CATEGORIES,
  mediaIds,
  type SyncContentManifest,
  type SyncContentSnapshot,
  type SyncMediaDescriptor,
  validMedia,
} from '#shared/sync/content'
import { validCueData } from '#shared/sync/cue-data'
import { isHex32, isRevision, validSource } from '#shared/sync/projects'
import { isRecord } from '#shared/values'
import type { SyncContentMedia } from './media'

export const invalidContent = () => new Error('主机演出内容无效，请检查素材后重新连接。')

const isText = (value: unknown, limit: number) => typeof value === 'string' && value.length <= limit
const isList = (value: unknown, limit: number): value is unknown[] =>
  Array.isArray(value) && value.length <= limit
const isSmall = (value: unknown) => Buffer.byteLength(JSON.stringify(value)) <= MAX_MANIFEST_BYTES

type ConfigCard = { readonly kind?: unknown }

function validCard(card: unknown, place: number, cards: readonly ConfigCard[]): boolean {
  if (!isRecord(card) || !validSource(card.key)) return false
  const { mediaId, originalMediaId, duration, fileName, format, cueData } = card
  const { kind } = cards[place] ?? {}
  if (kind === 'note' || kind === 'program') return mediaId === undefined && originalMediaId === undefined
  return (
    isMediaId(mediaId) &&
    isMediaId(originalMediaId) &&
    typeof duration === 'number' &&
    duration > 0 &&
    duration <= MAX_CARD_DURATION &&
    isText(fileName, MAX_MEDIA_NAME) &&
    isText(format, 64) &&
    (cueData === undefined || validCueData(cueData, duration, cards, place))
  )
}

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** Both computers find each card by its place, so the order is part of what is sent. */
function hasOrder({ tracks, fingerprint }: SyncContentSnapshot): boolean {
  const music = tracks.flatMap(({ key, originalMediaId }) =>
    originalMediaId ? [[originalMediaId, key]] : [],
  )
  const isSorted = music.every(([original, key], at) => {
    const [before, keyBefore] = music[at - 1] ?? []
    return !before || (compare(before, original!) || compare(keyBefore!, key!)) < 0
  })
  const media = music.map(([original]) => original)
  const canonical = JSON.stringify({ version: 3, media })
  return isSorted && createHash('sha256').update(canonical).digest('hex') === fingerprint
}

export function validSnapshot(value: unknown): value is SyncContentSnapshot {
  if (!isRecord(value) || value.version !== 1 || !validSource(value.sourceId)) return false
  const { config, tracks } = value
  if (!isRecord(config) || config.version !== 1 || !isText(config.name, 4096)) return false
  if (!isList(config.categories, MAX_SYNC_CATEGORIES) || !isList(config.tracks, MAX_SYNC_CARDS)) return false
  if (!isList(tracks, MAX_SYNC_CARDS) || tracks.length !== config.tracks.length) return false
  const cards = config.tracks as ConfigCard[]
  if (!cards.every(isRecord) || !tracks.every((card, place) => validCard(card, place, cards))) return false
  const snapshot = value as unknown as SyncContentSnapshot
  const keys = new Set(snapshot.tracks.map(({ key }) => key))
  return keys.size === tracks.length && hasOrder(snapshot) && isSmall(value)
}

export function validManifest(value: unknown): value is SyncContentManifest {
  if (!isRecord(value) || !isRevision(value.revision) || !isHex32(value.originId)) return false
  const { media } = value
  if (!isList(media, MAX_MEDIA_FILES) || !media.every(validMedia) || !validSnapshot(value)) return false
  const needed = mediaIds(value)
  const listed = new Set(media.map(({ id }) => id))
  const total = media.reduce((sum, { size }) => sum + size, 0)
  const isExact = media.length === needed.length && needed.every((id) => listed.has(id))
  return isExact && total <= MAX_MEDIA_BYTES
}

/** The show with every file that it needs. Files that the last manifest had are not looked at again. */
export async function createManifest(
  snapshot: SyncContentSnapshot & { readonly originId: string },
  media: Pick<SyncContentMedia, 'describe'>,
  revision: number,
  known: readonly SyncMediaDescriptor[] = [],
): Promise<SyncContentManifest> {
  if (!validSnapshot(snapshot)) throw invalidContent()
  const described = new Map(known.map((file) => [file.id, file]))
  const needed = mediaIds(snapshot)
  const missing = needed.filter((id) => !described.has(id))
  for (const file of await media.describe(missing)) described.set(file.id, file)
  const manifest = { ...snapshot, revision, media: needed.map((id) => described.get(id)) }
  if (!validManifest(manifest)) throw invalidContent()
  return manifest
}
