import { extname } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import { MAX_PROJECTS } from '#shared/packages/records'
import { isText } from '#shared/show/field-rules'
import { isAudioTrack, type Project } from '#shared/show/records'
import type { TextValue } from '#shared/text/fill'
import { PRODUCT_NAME } from '#shared/text/product'
import { isRecord } from '#shared/values'
import { t } from '../../text/localization'
import { checkShows } from './check-shows'
import { MAX_MEDIA_BYTES, MAX_MEDIA_FILES } from './limits'
import {
  BUNDLE_VERSION,
  PACKAGE_FORMAT,
  PACKAGE_VERSION,
  type ShowPackageManifest,
  type ShowPackageMedia,
} from './manifest'

/** Media in an archive have such names and no others, so none leads out of a folder. */
export const isMediaEntryName = (name: unknown): name is string =>
  isText(name) && /^media\/[A-Za-z0-9_][A-Za-z0-9_.-]*$/.test(name)

/** The extension of a name from a package, in lower case; null for one that no file of ours gets. */
export function mediaExtension(fileName: string): string | null {
  const extension = extname(fileName).toLowerCase()
  return /^\.[a-z0-9]{1,8}$/.test(extension) ? extension : null
}

/** The media that the music cards of these shows play, or have played before they were prepared. */
export function referencedMedia(projects: readonly Project[]): Set<string> {
  const ids = projects.flatMap(({ tracks }) =>
    tracks.filter(isAudioTrack).flatMap(({ mediaId, originalMediaId }) => [mediaId, originalMediaId]),
  )
  return new Set(ids.filter((id) => id !== undefined))
}

function refuse(message: string, ...values: TextValue[]): never {
  throw new Error(t(message, values))
}

/** Checks the core of a manifest strictly and answers its shows; throws the message of the first fault. */
export function validateManifest(manifest: unknown): readonly Project[] {
  if (!isRecord(manifest) || manifest.format !== PACKAGE_FORMAT) {
    refuse('不是受支持的{0}演出包', PRODUCT_NAME)
  }
  const { version, media } = manifest
  if (version !== PACKAGE_VERSION && version !== BUNDLE_VERSION) {
    refuse('演出包版本不受支持，请更新软件后再导入')
  }
  const isBundle = version === BUNDLE_VERSION
  if ((isBundle ? 'project' : 'projects') in manifest) refuse('演出包中的项目清单无效')
  const projects: unknown = isBundle ? manifest.projects : [manifest.project]
  checkShows(projects, { needIds: isBundle, limit: MAX_PROJECTS })
  checkMedia(media, referencedMedia(projects))
  return projects
}

function checkMedia(media: unknown, referenced: ReadonlySet<string>): asserts media is ShowPackageMedia[] {
  if (!Array.isArray(media)) refuse('演出包中的音乐清单无效')
  if (media.length > MAX_MEDIA_FILES) refuse('演出包中的独立音频素材超过 {0} 份，请分批导入', MAX_MEDIA_FILES)
  const ids = new Set<string>()
  const entries = new Set<string>()
  let bytes = 0
  for (const file of media) {
    if (!isPackageMedia(file)) refuse('演出包中的音乐索引无效')
    if (ids.has(file.mediaId) || entries.has(file.entry)) refuse('演出包包含重复的音乐索引')
    ids.add(file.mediaId)
    entries.add(file.entry)
    bytes += file.size
    if (bytes > MAX_MEDIA_BYTES) refuse('演出音乐总大小超过导入上限')
    if (!referenced.has(file.mediaId)) refuse('演出包包含未引用的音乐素材')
  }
  if (ids.size < referenced.size) refuse('演出包缺少曲目引用的音乐素材')
}

function isPackageMedia(file: unknown): file is ShowPackageMedia {
  if (!isRecord(file) || !isMediaId(file.mediaId) || !isMediaEntryName(file.entry)) return false
  const { size, fileName } = file
  return Number.isSafeInteger(size) && (size as number) >= 0 && isText(fileName) && !!mediaExtension(fileName)
}

/** The strict check of one show by itself, with those of the media that it plays. */
export function projectValidator(media: readonly ShowPackageMedia[]): (project: Project) => void {
  const byId = new Map(media.map((file) => [file.mediaId, file]))
  return (project) => {
    const own = [...referencedMedia([project])].flatMap((id) => byId.get(id) ?? [])
    const manifest: Partial<ShowPackageManifest> = {
      format: PACKAGE_FORMAT,
      version: PACKAGE_VERSION,
      project,
      media: own,
    }
    validateManifest(manifest)
  }
}
