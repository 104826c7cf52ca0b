import { MAX_PROJECTS } from '#shared/packages/records'
import type { PortableShowSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { t } from '../../text/localization'
import { encodeContent, type ManifestContent } from '../content/encode'
import { validateManifest } from './check-manifest'
import { MAX_MANIFEST_BYTES, MAX_MEDIA_FILES, MAX_TAR_FILE_BYTES } from './limits'
import {
  BUNDLE_VERSION,
  PACKAGE_FORMAT,
  PACKAGE_VERSION,
  type ShowPackageManifest,
  type ShowPackageMedia,
} from './manifest'

/** A stored file that goes into a package. */
export interface ShowExportMedia {
  readonly mediaId: string
  readonly fileName: string
  /** Of the stored file, in lower case and with its dot. */
  readonly extension: string
  readonly size: number
  readonly path: string
}

export interface PackageContent {
  /** One show by itself gives a package of the first version, a list one of the second. */
  readonly shows: Project | readonly Project[]
  readonly mediaFiles: readonly ShowExportMedia[]
  readonly settings?: PortableShowSettings | undefined
}

/** The text of the manifest; throws in words what can't be packed, before anything is written. */
export function makeManifest({ shows, mediaFiles, settings }: PackageContent): {
  text: Buffer
  media: readonly ShowPackageMedia[]
  projects: readonly Project[]
} {
  const projects: readonly Project[] = Array.isArray(shows) ? shows : [shows as Project]
  const [first] = projects
  if (!isRecord(first) || !Array.isArray(first.tracks) || !Array.isArray(first.categories)) {
    throw new Error(t('演出项目数据不完整'))
  }
  if (projects.length > MAX_PROJECTS) throw new Error(t('演出项目数量超过打包上限'))
  const media = listMedia(mediaFiles)
  const exportedAt = new Date().toISOString()
  const manifestOf = (content: ManifestContent): ShowPackageManifest => ({
    format: PACKAGE_FORMAT,
    ...(Array.isArray(shows)
      ? { version: BUNDLE_VERSION, exportedAt, settings: content.settings, projects: content.projects }
      : { version: PACKAGE_VERSION, exportedAt, settings: content.settings, project: content.projects[0]! }),
    media,
    extensions: content.extensions,
  })
  validateManifest(manifestOf({ projects }))
  refuseLargeFiles(mediaFiles)
  const manifest = manifestOf(encodeContent({ projects, settings }, media))
  // What an older release would refuse must never leave this one.
  validateManifest(manifest)
  const text = Buffer.from(JSON.stringify(manifest))
  if (text.length > MAX_MANIFEST_BYTES) throw new Error(t('演出设置数据超过打包上限'))
  return { text, media, projects }
}

function listMedia(files: readonly ShowExportMedia[]): readonly ShowPackageMedia[] {
  if (files.length > MAX_MEDIA_FILES) {
    throw new Error(t('单个演出包最多包含 {0} 份独立音频素材，请分批导出', [MAX_MEDIA_FILES]))
  }
  return files.map(({ mediaId, fileName, size, extension }, at) => ({
    mediaId,
    entry: `media/${String(at + 1).padStart(4, '0')}${extension}`,
    fileName,
    size,
  }))
}

function refuseLargeFiles(files: readonly ShowExportMedia[]): void {
  const large = files.find(({ size }) => size > MAX_TAR_FILE_BYTES)
  if (!large) return
  const message =
    '音乐素材“{0}”达到或超过 8 GiB，超过演出包单个素材的大小上限；请使用小于 8 GiB 的单个素材后再导出'
  throw new Error(t(message, [large.fileName]))
}
