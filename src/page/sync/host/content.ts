import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import type { SettingsReader } from '#shared/sync/config/capture'
import type { SyncAudioCard, SyncCard } from '#shared/sync/config/records'
import { MAX_MEDIA_NAME, type SyncContentCard, type SyncContentSnapshot } from '#shared/sync/content'
import type { SyncScope } from '#shared/sync/scope'
import { sameSettings } from '#shared/sync/settings'

/** What every follower that can take a show understands. */
const EXTENSIONS = { requiresChannelMode: true, requiresStandbyTargets: true, requiresCueData: true } as const

/** Made once for each card as it was captured. */
const parts = new WeakMap<
  SyncCard,
  { readonly card: Track; readonly bare: SyncCard; readonly own: SyncContentCard }
>()

function partsOf(card: Track, item: SyncCard) {
  const known = parts.get(item)
  if (known?.card === card) return known
  const made = { card, ...split(card, item) }
  parts.set(item, made)
  return made
}

function split(card: Track, item: SyncCard): { bare: SyncCard; own: SyncContentCard } {
  if (!isAudioTrack(card)) return { bare: item, own: { key: card.id } }
  const { cueData, ...bare } = item as SyncAudioCard
  const { id: key, mediaId, originalMediaId, duration, fileName, title, format } = card as AudioTrack
  const own: SyncContentCard = {
    key,
    mediaId: mediaId!,
    originalMediaId: originalMediaId ?? mediaId!,
    duration,
    fileName: (fileName || title).slice(0, MAX_MEDIA_NAME),
    format: format || '',
    ...(cueData && { cueData }),
  }
  return { bare, own }
}

/** Describes a show for computers that lack it. */
export function captureSyncContent(
  reader: SettingsReader,
  scope: SyncScope,
  fingerprint: string,
): SyncContentSnapshot {
  const { showData, tracks: items, ...head } = reader.captureSyncConfig(scope, EXTENSIONS)
  const cards = scope.tracks.map((card, at) => partsOf(card, items[at]!))
  return {
    version: 1,
    sourceId: scope.projectId,
    fingerprint,
    config: { ...head, tracks: cards.map(({ bare }) => bare) },
    ...(showData && { showData }),
    tracks: cards.map(({ own }) => own),
  }
}

const same = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other)

export const sameContent = (one: SyncContentSnapshot, other: SyncContentSnapshot): boolean =>
  one.sourceId === other.sourceId &&
  one.fingerprint === other.fingerprint &&
  same(one.showData, other.showData) &&
  sameSettings(one.config, other.config) &&
  one.tracks.every((card, at) => same(card, other.tracks[at]))
