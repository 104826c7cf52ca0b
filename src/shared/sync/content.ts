import { isMediaId } from '../identifiers'
import { AUDIO_TYPES } from '../media/formats'
import type { ImportedMedia } from '../media/records'
import { isRecord } from '../values'
import type { SyncConfig, SyncShowData } from './config/records'
import type { SyncCueData } from './cue-data'
import type { SyncProject } from './records'

/** Bytes of a snapshot or a manifest as JSON. */
export const MAX_MANIFEST_BYTES = 24 * 1024 * 1024
/** Bytes of one file, and of all files of a show. */
export const MAX_MEDIA_BYTES = 100 * 1024 ** 3
export const MAX_MEDIA_FILES = 10_000
export const MAX_SYNC_CARDS = 20_000
export const MAX_SYNC_CATEGORIES = 1024
/** Seconds. */
export const MAX_CARD_DURATION = 31 * 86_400
export const MAX_MEDIA_NAME = 512

export interface SyncMusicCard {
  /** The card's identifier on the host. */
  readonly key: string
  /** The file that the card plays, and the one it was made from: often the same. */
  readonly mediaId: string
  readonly originalMediaId: string
  readonly duration: number
  readonly fileName: string
  readonly format: string
  readonly cueData?: SyncCueData
}

export interface SyncPlainCard {
  readonly key: string
  readonly mediaId?: undefined
  readonly originalMediaId?: undefined
  readonly cueData?: undefined
}

export type SyncContentCard = SyncMusicCard | SyncPlainCard

/** A whole show as the host's page describes it, for computers that lack it. */
export interface SyncContentSnapshot {
  readonly version: 1
  /** The show's identifier on the host. */
  readonly sourceId: string
  readonly fingerprint: string
  /** Without what stands beside it: `showData`, and the cue data of each card. */
  readonly config: SyncConfig
  readonly showData?: SyncShowData
  /** One for each card of `config`, in the same order. */
  readonly tracks: readonly SyncContentCard[]
}

/** Says only which show the host has open now, or that it has another name. */
export interface SyncSelectionNotice {
  readonly version: 1
  readonly selectionOnly: true
  readonly sourceId: string
  readonly name: string
}

export interface SyncMediaDescriptor {
  /** SHA-256 of the file. */
  readonly id: string
  readonly fileName: string
  readonly size: number
  /** Lower case, with the dot. */
  readonly extension: string
  readonly mimeType: string
}

/** A snapshot with every file that it needs. */
export interface SyncContentManifest extends SyncContentSnapshot {
  readonly originId: string
  readonly revision: number
  readonly media: readonly SyncMediaDescriptor[]
}

export interface SyncContentSummary {
  readonly revision: number
  readonly fingerprint: string
  readonly name: string
  /** Music alone. */
  readonly trackCount: number
  readonly totalBytes: number
  readonly receivedBytes: number
}

/** How far the music of the host's show has come to this computer; of a host: that it can be sent. */
export interface SyncContentState extends SyncContentSummary {
  readonly state: 'ready' | 'offered' | 'receiving' | 'applying' | 'failed'
  readonly message: string
}

/** A show that has arrived whole and waits for the page to make a mirror of it. */
export interface SyncReceivedContent {
  readonly manifest: SyncContentManifest
  /** One for each file of the manifest, in its order: what the store says of it, or that it was there. */
  readonly assets: readonly (ImportedMedia | { readonly id: string })[]
  readonly project: SyncProject
  readonly originId: string
}

/** All files that a show needs, each once: a card that plays a copy also needs what the copy was made from. */
export function mediaIds({ tracks }: Pick<SyncContentSnapshot, 'tracks'>): string[] {
  const music = tracks.filter((card): card is SyncMusicCard => card.mediaId !== undefined)
  return [...new Set(music.flatMap(({ originalMediaId, mediaId }) => [originalMediaId, mediaId]))]
}

export function summary({ revision, fingerprint, config, tracks, media }: SyncContentManifest) {
  return {
    revision,
    fingerprint,
    name: config.name,
    trackCount: tracks.filter(({ mediaId }) => mediaId !== undefined).length,
    totalBytes: media.reduce((sum, { size }) => sum + size, 0),
    receivedBytes: 0,
  } satisfies SyncContentSummary
}

const EXTENSIONS: ReadonlySet<string> = new Set([...Object.keys(AUDIO_TYPES), '.aifc', '.mp4'])
// biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
const UNSAFE_IN_NAMES = /[\\/\u0000-\u001f\u007f]/

export function validMedia(value: unknown): value is SyncMediaDescriptor {
  if (!isRecord(value)) return false
  const { id, fileName, size, extension, mimeType } = value
  const isName =
    typeof fileName === 'string' &&
    fileName !== '' &&
    fileName.length <= MAX_MEDIA_NAME &&
    !UNSAFE_IN_NAMES.test(fileName)
  const isSize = Number.isSafeInteger(size) && Number(size) >= 1 && Number(size) <= MAX_MEDIA_BYTES
  const isType = typeof mimeType === 'string' && mimeType.length <= 128
  return isMediaId(id) && isName && isSize && isType && EXTENSIONS.has(extension as string)
}
