import { createHash } from 'node:crypto'
import { type FileHandle, open, rename, rm } from 'node:fs/promises'
import { MAX_PROJECTS, type PackageSummary, type TransferPhase } from '#shared/packages/records'
import type { PortableShowSettings } from '#shared/packages/settings'
import { isAudioTrack, type Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { t } from '../../text/localization'
import { encodeContent } from '../content/encode'
import { validateManifest } from './check-manifest'
import { atExportLocation, ensureExportDirectory } from './export-location'
import { GzipWriter } from './gzip-writer'
import { BLOCK_SIZE, MAX_MANIFEST_BYTES, MAX_MEDIA_FILES, MAX_TAR_FILE_BYTES } from './limits'
import {
  BUNDLE_VERSION,
  PACKAGE_FORMAT,
  PACKAGE_VERSION,
  type ShowPackageManifest,
  type ShowPackageMedia,
} from './manifest'
import { paddingOf, tarHeader } from './tar-header'

const PIECE_BYTES = 1024 * 1024

/** A stored file that goes into a package. */
export interface ShowExportMedia {
  readonly mediaId: string
  readonly fileName: string
  /** Of the stored file, in lower case and with its dot. */
  readonly extension: string
  readonly size: number
  readonly path: string
}

export interface StepProgress {
  readonly phase: TransferPhase
  readonly done?: number
  readonly total?: number
}

export interface WriteOptions {
  readonly settings?: PortableShowSettings | undefined
  readonly onProgress?: (progress: StepProgress) => void
}

const entryOf = ({ extension }: ShowExportMedia, at: number) =>
  `media/${String(at + 1).padStart(4, '0')}${extension}`

/**
 * Writes shows with their media into one file, which replaces the target only when it is complete and on the
 * disk. One show by itself gives a package of the first version, a list one of the second.
 */
export async function exportShowPackage(
  target: string,
  shows: Project | readonly Project[],
  mediaFiles: readonly ShowExportMedia[],
  { settings, onProgress }: WriteOptions = {},
): Promise<PackageSummary> {
  const report = (progress: StepProgress) => {
    try {
      onProgress?.(progress)
    } catch {
      // Whoever follows the export is no reason to end it.
    }
  }
  const { manifest, projects } = makeManifest(shows, mediaFiles, settings)
  await ensureExportDirectory(target)
  const temporary = `${target}.${process.pid}.${Date.now()}.tmp`
  const file = await atExportLocation(() => open(temporary, 'wx', 0o600))
  const gzip = new GzipWriter((bytes) => atExportLocation(() => file.writeFile(bytes)))
  try {
    report({ phase: 'packing', done: 0, total: mediaFiles.length })
    await gzip.write(tarHeader('manifest.json', manifest.length))
    await gzip.write(manifest)
    await gzip.write(Buffer.alloc(paddingOf(manifest.length)))
    for (const [at, media] of mediaFiles.entries()) {
      await appendFile(gzip, entryOf(media, at), media)
      report({ phase: 'packing', done: at + 1, total: mediaFiles.length })
    }
    report({ phase: 'finishing' })
    await gzip.write(Buffer.alloc(2 * BLOCK_SIZE))
    await gzip.end()
    const { size: bytes } = await atExportLocation(async () => {
      // Who reads "exported" may pull the disk out.
      await file.sync()
      return file.stat()
    })
    await file.close()
    await atExportLocation(() => rename(temporary, target))
    const trackCount = projects.reduce((sum, { tracks }) => sum + tracks.filter(isAudioTrack).length, 0)
    return { bytes, projectCount: projects.length, trackCount }
  } catch (error) {
    await gzip.settled()
    await file.close().catch(() => {})
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

function makeManifest(
  shows: Project | readonly Project[],
  mediaFiles: readonly ShowExportMedia[],
  settings: PortableShowSettings | undefined,
): { manifest: Buffer; projects: readonly Project[] } {
  const isBundle = Array.isArray(shows)
  const projects: readonly Project[] = isBundle ? shows : [shows as Project]
  const [first] = projects
  if (!isRecord(first) || !Array.isArray(first.tracks) || !Array.isArray(first.categories)) {
    throw new Error(t('演出项目数据不完整'))
  }
  if (projects.length > MAX_PROJECTS) throw new Error(t('演出项目数量超过打包上限'))
  if (mediaFiles.length > MAX_MEDIA_FILES) {
    throw new Error(t('单个演出包最多包含 {0} 份独立音频素材，请分批导出', [MAX_MEDIA_FILES]))
  }
  const media = mediaFiles.map(
    (file, at): ShowPackageMedia => ({
      mediaId: file.mediaId,
      entry: entryOf(file, at),
      fileName: file.fileName,
      size: file.size,
    }),
  )
  const head = { format: PACKAGE_FORMAT, exportedAt: new Date().toISOString() } as const
  const manifestOf = (
    projects: readonly Project[],
    rest: Pick<ShowPackageManifest, 'settings' | 'extensions'>,
  ): ShowPackageManifest => {
    const { format, exportedAt } = head
    const { settings, extensions } = rest
    return isBundle
      ? { format, version: BUNDLE_VERSION, exportedAt, settings, projects, media, extensions }
      : { format, version: PACKAGE_VERSION, exportedAt, settings, project: projects[0]!, media, extensions }
  }
  validateManifest(manifestOf(projects, {}))
  for (const { size, fileName } of mediaFiles) {
    if (size > MAX_TAR_FILE_BYTES) {
      throw new Error(
        t(
          '音乐素材“{0}”达到或超过 8 GiB，超过演出包单个素材的大小上限；请使用小于 8 GiB 的单个素材后再导出',
          [fileName],
        ),
      )
    }
  }
  const content = encodeContent({ projects, settings }, media)
  const manifest = manifestOf(content.projects, content)
  // What an older release would refuse must never leave this one.
  validateManifest(manifest)
  const text = Buffer.from(JSON.stringify(manifest))
  if (text.length > MAX_MANIFEST_BYTES) throw new Error(t('演出设置数据超过打包上限'))
  return { manifest: text, projects }
}

/** The archive never holds bytes that don't fit their identifier. */
async function appendFile(gzip: GzipWriter, entry: string, media: ShowExportMedia): Promise<void> {
  const changed = (cause?: unknown) =>
    Object.assign(
      new Error(t('音乐素材“{0}”已变化或校验不一致，请检查素材后重试', [media.fileName]), { cause }),
      { code: 'source_changed' },
    )
  await gzip.write(tarHeader(entry, media.size))
  const input = await open(media.path).catch((error) => {
    throw changed(error)
  })
  try {
    const hash = createHash('sha256')
    let count = 0
    for await (const piece of piecesOf(input)) {
      count += piece.length
      if (count > media.size) throw changed()
      hash.update(piece)
      await gzip.write(piece)
    }
    if (count !== media.size || hash.digest('hex') !== media.mediaId) throw changed()
  } finally {
    await input.close()
  }
  await gzip.write(Buffer.alloc(paddingOf(media.size)))
}

/** One buffer holds them all, one after the other. */
async function* piecesOf(file: FileHandle): AsyncGenerator<Buffer> {
  const buffer = Buffer.allocUnsafe(PIECE_BYTES)
  for (;;) {
    const { bytesRead } = await file.read(buffer, 0, PIECE_BYTES, null)
    if (bytesRead === 0) return
    yield buffer.subarray(0, bytesRead)
  }
}
