import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Project } from '#shared/show/records'
import { category, note, show, song } from '#shared/testing/cards'
import type { ShowExportMedia } from '../format/make-manifest'
import { BUNDLE_VERSION, PACKAGE_FORMAT } from '../format/manifest'
import { paddingOf, tarHeader } from '../format/tar-header'

/** A stored file whose name is its SHA-256, as the library keeps it. */
export async function storedFile(folder: string, fileName: string, bytes: Buffer): Promise<ShowExportMedia> {
  const mediaId = createHash('sha256').update(bytes).digest('hex')
  const extension = extname(fileName)
  const path = join(folder, mediaId + extension)
  await writeFile(path, bytes)
  return { mediaId, fileName, extension, size: bytes.length, path }
}

/** A show with one music card for each file, a note, and a standby room. */
export function showOf(files: readonly Pick<ShowExportMedia, 'mediaId'>[], patch: Partial<Project> = {}) {
  const id = patch.id ?? 'show'
  const cards = files.map(({ mediaId }, at) =>
    song(`${id}-${at}`, { mediaId, src: undefined, categoryId: 'opening' }),
  )
  return show([...cards, note(`${id}-note`, { noteText: 'Lights', noteRuns: [{ text: 'Lights' }] })], {
    categories: [category('opening'), category('room', { isStandby: true })],
    ...patch,
  })
}

/** One file of an archive; `header` changes its header before the sum is made anew. */
export interface ArchiveFile {
  name: string
  bytes: Buffer
  header?: (header: Buffer) => void
}

const fileOf = ({ name, bytes, header: change }: ArchiveFile): Buffer => {
  const header = tarHeader('x', bytes.length)
  header.fill(0, 0, 100)
  header.write(name, 0, 'latin1')
  change?.(header)
  header.fill(' ', 148, 156)
  const sum = header.reduce((total, byte) => total + byte, 0)
  header.write(`${sum.toString(8).padStart(6, '0')}\0 `, 148, 'latin1')
  return Buffer.concat([header, bytes, Buffer.alloc(paddingOf(bytes.length))])
}

/** A package made by hand, so that it can hold what the writer never would. */
export async function craftPackage(
  path: string,
  files: readonly ArchiveFile[],
  end: Buffer = Buffer.alloc(1024),
): Promise<string> {
  await writeFile(path, gzipSync(Buffer.concat([...files.map(fileOf), end])))
  return path
}

export const manifestFile = (content: object): ArchiveFile => ({
  name: 'manifest.json',
  bytes: Buffer.from(
    JSON.stringify({
      format: PACKAGE_FORMAT,
      version: BUNDLE_VERSION,
      exportedAt: '2026-01-01T00:00:00.000Z',
      ...content,
    }),
  ),
})
