import { createHash } from 'node:crypto'
import { type FileHandle, open, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { PackageSummary } from '#shared/packages/records'
import type { PortableShowSettings } from '#shared/packages/settings'
import type { Project } from '#shared/show/records'
import { nodeFiles, renameFresh } from '../../storage/files'
import { flushFolder } from '../../storage/replace-file'
import { t } from '../../text/localization'
import { countAllMusic } from '../show-summary'
import { atExportLocation, ensureExportDirectory } from './export-location'
import { GzipWriter } from './gzip-writer'
import { BLOCK_SIZE } from './limits'
import { makeManifest, type ShowExportMedia } from './make-manifest'
import { MANIFEST_ENTRY } from './manifest'
import { quietly, type ReportStep } from './step-progress'
import { paddingOf, tarHeader } from './tar-header'

const PIECE_BYTES = 1024 * 1024

interface WriteOptions {
  readonly settings?: PortableShowSettings | undefined
  readonly onProgress?: ReportStep
}

/**
 * Writes shows with their media into one file, which replaces the target only when it is complete and on the
 * disk.
 */
export async function exportShowPackage(
  target: string,
  shows: Project | readonly Project[],
  mediaFiles: readonly ShowExportMedia[],
  { settings, onProgress }: WriteOptions = {},
): Promise<PackageSummary> {
  const report = quietly(onProgress)
  const { text, media, projects } = makeManifest({ shows, mediaFiles, settings })
  await ensureExportDirectory(target)
  const temporary = `${target}.${process.pid}.${Date.now()}.tmp`
  const file = await atExportLocation(() => open(temporary, 'wx', 0o600))
  const gzip = new GzipWriter((bytes) => atExportLocation(() => file.writeFile(bytes)))
  try {
    const total = media.length
    report({ phase: 'packing', done: 0, total })
    await gzip.write(tarHeader(MANIFEST_ENTRY, text.length))
    await gzip.write(text)
    await gzip.write(Buffer.alloc(paddingOf(text.length)))
    for (const [at, { entry }] of media.entries()) {
      await appendFile(gzip, entry, mediaFiles[at]!)
      report({ phase: 'packing', done: at + 1, total })
    }
    report({ phase: 'finishing' })
    await gzip.write(Buffer.alloc(2 * BLOCK_SIZE))
    await gzip.end()
    const { size: bytes } = await atExportLocation(async () => {
      await file.sync()
      return file.stat()
    })
    await file.close()
    await atExportLocation(() => renameFresh(temporary, target))
    // Who reads "exported" may pull the disk out, and would have a file without its name.
    await flushFolder(nodeFiles, dirname(target))
    return { bytes, projectCount: projects.length, trackCount: countAllMusic(projects) }
  } catch (error) {
    await gzip.settled()
    await file.close().catch(() => {})
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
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
