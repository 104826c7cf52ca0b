/*
 * Turns a host's manifest into a local show and finds that show again for the next version. The
 * manifest is checked first, then each card is built from its content entry and the settings entry
 * at the same place, with local knowledge carried over from the earlier card of the same
 * identifier. The cards go through the show's scope, the settings are applied to it, and the
 * operator's own switches for notes come last. Whatever does not fit throws, and the earlier
 * project is only read.
 */
import { isMediaId } from '../identifiers'
import type { AudioTrack, Project, Track } from '../show/records'
import { isRecord } from '../values'
import { applySyncConfig } from './config/apply'
import type { SyncConfig } from './config/records'
import {
  MAX_CARD_DURATION,
  MAX_MEDIA_FILES,
  MAX_SYNC_CARDS,
  MAX_SYNC_CATEGORIES,
  type SyncContentCard,
  type SyncContentManifest,
} from './content'
import { isFingerprint, isHex32, isRevision, validSource } from './projects'
import { originalOf, syncScope } from './scope'

const PREFIX = 'sync-mirror-'

/** The show that mirrors this one of a host. Names bind nothing: two hosts may use the same. */
export function findSyncMirror(
  projects: readonly Project[],
  originId: string,
  sourceId: string,
): Project | undefined {
  if (!isHex32(originId) || !validSource(sourceId)) return undefined
  // Prefix and binding must both match: a local show that carries the binding under an identifier
  // of its own is not taken for the mirror.
  return projects.find(({ id, syncMirror: bound }) => {
    const isBound = bound?.version === 1 && bound.originId === originId && bound.sourceId === sourceId
    return id.startsWith(PREFIX) && isBound
  })
}

const isList = (value: unknown, limit: number): value is unknown[] =>
  Array.isArray(value) && value.length <= limit

function validManifest(manifest: SyncContentManifest): boolean {
  const { version, sourceId, originId, revision, fingerprint, tracks, config, media } = manifest
  // The two lists of tracks must be equally long because they are joined by index from here on; a
  // shorter list of settings would leave cards without a kind or title.
  return (
    version === 1 &&
    validSource(sourceId) &&
    isHex32(originId) &&
    isRevision(revision) &&
    isFingerprint(fingerprint) &&
    isRecord(config) &&
    isList(tracks, MAX_SYNC_CARDS) &&
    isList(config.tracks, MAX_SYNC_CARDS) &&
    tracks.length === config.tracks.length &&
    isList(config.categories, MAX_SYNC_CATEGORIES) &&
    isList(media, MAX_MEDIA_FILES)
  )
}

/** What only this computer knows of a card. */
function keptFields(before: Track | undefined, next: AudioTrack): Partial<AudioTrack> {
  if (!before || before.kind === 'note' || before.kind === 'program') return {}
  const { hasPlayed, monitorOutput, waveform, waveformDetail, playbackProfile } = before
  // The waveform and playback profile belong to one exact file, lyrics to the original behind it.
  // A card with another `mediaId` but the same original therefore loses the former and keeps its
  // lyrics.
  const isSameFile = before.mediaId === next.mediaId
  const hasOwnLyrics = originalOf(before) === originalOf(next)
  return {
    hasPlayed,
    monitorOutput,
    ...(isSameFile && { waveform, waveformDetail, playbackProfile }),
    // Lyrics that the host sends take their place.
    ...(hasOwnLyrics && { lyrics: before.lyrics }),
  }
}

interface Surroundings {
  readonly id: string
  readonly urls: ReadonlyMap<string, string>
  readonly listed: ReadonlySet<string>
  readonly before: ReadonlyMap<string, Track>
}

function mirrorCard(
  card: SyncContentCard,
  { kind, title, category }: SyncConfig['tracks'][number],
  { id, urls, listed, before }: Surroundings,
): Track {
  // Built from the host's key, not from the place, so a card that moves in the order is still
  // found in `before`.
  const cardId = `${id}:card:${card.key}`
  // A note or programme card leaves here with neutral values only; its text has to come from the
  // settings applied later. A negative `category` means none.
  const base = {
    id: cardId,
    title,
    fileName: '',
    format: '',
    duration: 0,
    categoryId: category >= 0 ? `${id}:category:${category}` : '',
    color: 'teal',
    loop: false,
    solo: false,
    fadeIn: 0,
    fadeOut: 0,
    cueIn: 0,
    cueOut: 0,
    status: 'ready',
  } as const
  if (kind !== 'audio') return { ...base, kind } as Track
  const { mediaId, originalMediaId } = card
  // A file counts as present when the manifest lists it and this computer has an address for it.
  // Both the playing file and its original must pass.
  const isThere = (media: unknown) => isMediaId(media) && listed.has(media) && urls.has(media)
  const hasMusic = mediaId !== undefined && isThere(mediaId) && isThere(originalMediaId)
  // Written as a negated comparison so that NaN and a missing duration are refused along with zero
  // and negative ones.
  if (!hasMusic || !(card.duration > 0) || card.duration > MAX_CARD_DURATION) {
    throw new Error('演出镜像的音频尚未准备完成')
  }
  const { duration, fileName, format } = card
  const plays = { mediaId, src: urls.get(mediaId)! }
  const comesFrom = { originalMediaId: card.originalMediaId, originalSrc: urls.get(card.originalMediaId)! }
  const next: AudioTrack = {
    ...base,
    kind,
    fileName,
    format,
    duration,
    cueOut: duration,
    ...plays,
    ...comesFrom,
  }
  // Undefined values are dropped so that they neither overwrite a field of the new card nor leave
  // an empty key on it.
  const kept = Object.entries(keptFields(before.get(cardId), next)).filter(([, value]) => value !== undefined)
  return { ...next, ...Object.fromEntries(kept) }
}

/** Whether the operator has set a note to go out by itself, as long as it says the same. */
function withOwnSwitches(project: Project, before: ReadonlyMap<string, Track>): Project {
  // A note whose text or category has changed does not inherit the switch, so new words do not go
  // out by themselves on the strength of a choice made for the old ones.
  const tracks = project.tracks.map((card) => {
    const own = before.get(card.id)
    const isSame =
      card.kind === 'note' &&
      own?.kind === 'note' &&
      own.stageAssistantAutoSend !== undefined &&
      own.noteText === card.noteText &&
      own.categoryId === card.categoryId
    return isSame ? { ...card, stageAssistantAutoSend: own.stageAssistantAutoSend } : card
  })
  return { ...project, tracks }
}

/**
 * The host's show as a show of this computer, in place of an earlier version of it. `urls` leads from each file to its
 * address here; `random` names a new mirror. No other show is ever touched.
 */
export function materializeSyncMirror(
  manifest: SyncContentManifest,
  urls: ReadonlyMap<string, string>,
  previous: Project | undefined,
  random: string,
): Project {
  if (!validManifest(manifest)) throw new Error('接收的演出镜像无效')
  const { originId, sourceId, config, showData, tracks, media } = manifest
  const isOther = previous && !findSyncMirror([previous], originId, sourceId)
  // An earlier mirror keeps its identifier, which every card and category identifier starts with;
  // `random` counts only for the first version.
  const id = previous?.id ?? `${PREFIX}${random}`
  if (isOther) throw new Error('演出镜像不能覆盖本机演出')
  // Keys become card identifiers, so a repeated one would give two cards the same identity. The
  // set is then smaller than the list.
  const keys = new Set(tracks.map(({ key }) => key))
  if (keys.size < tracks.length || !tracks.every(({ key }) => validSource(key))) {
    throw new Error('演出卡片身份无效')
  }

  // Without an earlier version this is an empty map, and nothing is carried over.
  const before = new Map(previous?.tracks.map((track) => [track.id, track]))
  const listed = new Set(media.map((file) => file.id))
  const cards = tracks.map((card, at) => mirrorCard(card, config.tracks[at]!, { id, urls, listed, before }))
  // Categories are named by place, the same way `mirrorCard` names them. A card whose number lies
  // beyond the list points to a category that does not exist.
  const categories = config.categories.map((category, at) => ({ ...category, id: `${id}:category:${at}` }))
  const scope = syncScope({
    id,
    name: config.name,
    categories,
    tracks: cards,
    syncMirror: { version: 1, originId, sourceId },
  })
  if (!scope) throw new Error('演出镜像的分类无效')
  // Puts the cue data that came with each content card back on its settings entry, where applying
  // the settings expects it.
  const items = config.tracks.map((item, at) => {
    const { cueData } = tracks[at]!
    return cueData ? { ...item, cueData } : item
  }) as SyncConfig['tracks']
  const settings = { ...config, tracks: items, ...(showData && { showData }) }
  // The switches come after the settings because the comparison needs the new note texts, which
  // the bare cards do not have yet.
  return withOwnSwitches(applySyncConfig(scope, settings), before)
}
