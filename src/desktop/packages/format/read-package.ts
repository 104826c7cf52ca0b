/*
 * Turns a package file into checked shows and, after a choice, into media files on the disk.
 * `prepareShowPackage` unpacks the archive into a scratch folder, scans it, checks its manifest
 * and compares both, then hands out a `Prepared`. Its `extract` copies the media of the chosen
 * shows into the same folder, and accepts only one choice. That folder is shared by all steps and
 * lives until `cleanup`, which falls to the caller on success and is done here on failure.
 * `importShowPackage` runs both halves with one signal.
 */
import { join } from 'node:path'
import type { AudioTrack, Project } from '#shared/show/records'
import { patched } from '#shared/values'
import type { ForeignFiles } from '../../foreign/foreign-files'
import { requireDiskSpace } from '../../system/disk-budget'
import { t } from '../../text/localization'
import { decodeContent } from '../content/decode'
import { assertOptionalData } from '../content/outside-data'
import { checkTransfer } from '../transfers/cancellation'
import { mediaExtension, projectValidator, referencedMedia, validateManifest } from './check-manifest'
import { MAX_UNCOMPRESSED_BYTES } from './limits'
import { BUNDLE_VERSION, type ShowPackageManifest, type ShowPackageMedia } from './manifest'
import { type ArchiveEntry, scanTar } from './scan-tar'
import type { ScratchFolder, ShowTempCleanup } from './scratch-folders'
import { quietly, type ReportStep } from './step-progress'
import { copyEntry, readManifest } from './unpack'

export interface ReadOptions {
  readonly foreign: ForeignFiles
  readonly scratch: ShowTempCleanup
  /** Can lower the limit of the unpacked size, never raise it. */
  readonly maxUncompressedBytes?: number
  /**
   * Also hears of the extraction, unless `extract` is given a callback of its own.
   */
  readonly onProgress?: ReportStep
  readonly onCleanupError: (error: unknown) => void
  readonly signal?: AbortSignal | undefined
}

export interface ExtractOptions {
  /** Makes of the chosen shows what is to be imported; only the media of its answer are extracted. */
  readonly transformProjects?: (projects: readonly Project[]) => readonly Project[]
  readonly onProgress?: ReportStep
  /**
   * Has to be given again for the extraction; the signal of the preparation isn't kept.
   */
  readonly signal?: AbortSignal | undefined
}

export interface ExtractedMedia {
  readonly mediaId: string
  readonly fileName: string
  /**
   * Lies in the scratch folder, so the file must be used or moved before `cleanup`.
   */
  readonly path: string
}

interface Owned {
  readonly manifest: ShowPackageManifest
  /**
   * All shows of a prepared package; after an extraction the chosen ones, as `transformProjects`
   * left them.
   */
  readonly projects: readonly Project[]
  cleanup(): Promise<void>
}

export interface ExtractedShowPackage extends Owned {
  /** No show was chosen. */
  readonly canceled: boolean
  /**
   * In the order of the manifest, whatever the order of the choice. A file that several cards play
   * comes once.
   */
  readonly mediaFiles: readonly ExtractedMedia[]
}

/** An unpacked and checked package, which waits for the operator's choice. */
export interface PreparedShowPackage extends Owned {
  /** For a program that ends. */
  cleanupSync(): void
  /** Takes out the media of the shows at these positions, once. Refused choices leave the package as it was. */
  extract(indices: unknown, options?: ExtractOptions): Promise<ExtractedShowPackage>
}

/** Unpacks a package into a folder of its own and checks all of it, before anything is offered. */
export async function prepareShowPackage(path: string, options: ReadOptions): Promise<PreparedShowPackage> {
  const { scratch, maxUncompressedBytes: limit = MAX_UNCOMPRESSED_BYTES, onCleanupError, signal } = options
  checkTransfer(signal)
  // Refuses fractions, `NaN`, zero and anything above the shared maximum. It stands before the
  // folder is allocated, so a bad limit leaves nothing to clean up.
  if (!Number.isSafeInteger(limit) || limit < 1 || limit > MAX_UNCOMPRESSED_BYTES) {
    throw new Error(t('演出压缩包解压上限无效'))
  }
  const folder = await scratch.allocate({ onError: onCleanupError })
  const archive = join(folder.directory, 'show.tar')
  const report = quietly(options.onProgress)
  try {
    report({ phase: 'unpacking' })
    await options.foreign.run('unpack', { path, archive, limit }, { signal })
    checkTransfer(signal)
    report({ phase: 'checking' })
    const entries = await scanTar(archive, signal)
    // The manifest is validated first, because the comparison below relies on its list of media.
    const manifest = restoreManifest(await readManifest(archive, entries, signal))
    requireIndexed(entries, manifest.media, signal)
    // Hands on the callback as it was given; `extract` first decides between this one and its own
    // and wraps it then.
    return new Prepared(manifest, { archive, entries, folder, report: options.onProgress })
  } catch (error) {
    await folder.cleanup()
    // After a cancellation, whatever error the interrupted step threw gives way to the
    // cancellation itself.
    checkTransfer(signal)
    throw error
  }
}

/** The manifest with the shows and settings as this release knows them. */
function restoreManifest(parsed: unknown): ShowPackageManifest {
  assertOptionalData(parsed)
  // Gives the shows as a list for both versions of the manifest. The cast below rests on this
  // check, so it can't move above it.
  const core = validateManifest(parsed)
  const manifest = parsed as ShowPackageManifest
  const { settings, extensions, media } = manifest
  const content = decodeContent(
    { projects: core, settings, extensions },
    { validateProject: projectValidator(media) },
  )
  const projects = content.projects.map(withoutMonitorRouting)
  const restored = { ...manifest, settings: content.settings }
  // Version 1 holds exactly one show, so the first of the list goes back into `project`.
  return restored.version === BUNDLE_VERSION
    ? { ...restored, projects }
    : { ...restored, project: projects[0]! }
}

/** Which cards play on the second output is a matter of the computer. */
const withoutMonitorRouting = (project: Project): Project => ({
  ...project,
  tracks: project.tracks.map((card) => patched<AudioTrack>(card as AudioTrack, { monitorOutput: undefined })),
})

function requireIndexed(
  entries: ReadonlyMap<string, ArchiveEntry>,
  media: readonly ShowPackageMedia[],
  signal: AbortSignal | undefined,
): void {
  // The one more is the manifest. Equal counts together with every listed name being present leave
  // no room for a stranger: one listed song plus an unlisted file makes 3 entries against 2.
  const isListed = entries.size === media.length + 1 && media.every(({ entry }) => entries.has(entry))
  if (!isListed) throw new Error(t('演出压缩包包含未登记的内容或缺少文件'))
  for (const { entry, size } of media) {
    checkTransfer(signal)
    if (entries.get(entry)?.size !== size) throw new Error(t('演出音乐文件与清单不一致'))
  }
}

interface Unpacked {
  readonly archive: string
  readonly entries: ReadonlyMap<string, ArchiveEntry>
  readonly folder: ScratchFolder
  readonly report: ReadOptions['onProgress']
}

class Prepared implements PreparedShowPackage {
  readonly manifest: ShowPackageManifest
  readonly projects: readonly Project[]
  readonly #unpacked: Unpacked
  /**
   * Set by the first accepted choice and never taken back, even if the extraction fails.
   */
  #extracted = false

  constructor(manifest: ShowPackageManifest, unpacked: Unpacked) {
    this.manifest = manifest
    // From here on both versions look alike: positions refer to this list, and a package of
    // version 1 knows only position 0.
    this.projects = manifest.version === BUNDLE_VERSION ? manifest.projects : [manifest.project]
    this.#unpacked = unpacked
  }

  /**
   * An arrow function keeps its `this`, so `extract` can take it off the object and put it into
   * its result.
   */
  readonly cleanup = () => this.#unpacked.folder.cleanup()
  readonly cleanupSync = () => this.#unpacked.folder.cleanupSync()

  async extract(indices: unknown, options: ExtractOptions = {}): Promise<ExtractedShowPackage> {
    const { folder, report } = this.#unpacked
    const { transformProjects = (projects) => projects, signal } = options
    checkTransfer(signal)
    if (this.#extracted || folder.retired) throw new Error(t('演出包预览已失效，请重新选择文件'))
    // Must stand before the flag is set, so that a refused choice can be corrected and tried
    // again.
    const chosen = this.#showsAt(indices)
    // Set before anything is awaited; a second call that comes while files are being copied is
    // refused.
    this.#extracted = true
    const { manifest, cleanup } = this
    if (chosen.length === 0) {
      // Not waited for, since the answer refers to no file in the folder.
      void cleanup()
      return { canceled: true, manifest, projects: [], mediaFiles: [], cleanup }
    }
    try {
      // Inside the `try`, so that a transformation that throws also frees the folder. The media
      // are looked up in its result, not in what was chosen.
      const projects = transformProjects(chosen)
      const mediaFiles = await this.#extractMedia(referencedMedia(projects), {
        report: quietly(options.onProgress ?? report),
        signal,
      })
      return { canceled: false, manifest, projects, mediaFiles, cleanup }
    } catch (error) {
      // The folder goes with the failure, so another attempt needs the package to be prepared
      // anew.
      await cleanup()
      throw error
    }
  }

  #showsAt(indices: unknown): readonly Project[] {
    // A set drops repetitions, so `[1, 1]` shrinks from 2 to 1 and is refused. An empty list
    // passes and means that nothing was chosen.
    const isSound =
      Array.isArray(indices) &&
      new Set(indices).size === indices.length &&
      indices.every((index) => Number.isInteger(index) && index >= 0 && index < this.projects.length)
    if (!isSound) throw new Error(t('演出导入范围无效'))
    return indices.map((index: number) => this.projects[index]!)
  }

  async #extractMedia(
    wanted: ReadonlySet<string>,
    { report, signal }: { report: ReportStep; signal: AbortSignal | undefined },
  ): Promise<readonly ExtractedMedia[]> {
    const { folder, archive, entries } = this.#unpacked
    // Keeps the position in the whole manifest next to each file. Choosing the second and third of
    // three media gives 1 and 2, and so files that begin with `0002` and `0003`.
    const media = [...this.manifest.media.entries()].filter(([, { mediaId }]) => wanted.has(mediaId))
    const bytes = media.reduce((sum, [, { size }]) => sum + size, 0)
    await requireDiskSpace(folder.directory, bytes)
    // Counts what the shows refer to, not what was found, so that a reference without a file in
    // the manifest is noticed at the end.
    const total = wanted.size
    report({ phase: 'extracting', done: 0, total })
    const files: ExtractedMedia[] = []
    for (const [at, { mediaId, fileName, entry: name, size }] of media) {
      checkTransfer(signal)
      const entry = entries.get(name)
      if (entry?.size !== size) throw new Error(t('演出音乐“{0}”不完整', [fileName || at + 1]))
      const extension = mediaExtension(fileName || name)
      if (!extension) throw new Error(t('演出音乐格式无效'))
      // Only the extension is taken from the package; the rest is a number, so the operator's name
      // for the file can neither clash nor lead to another folder.
      const path = join(folder.directory, `${String(at + 1).padStart(4, '0')}${extension}`)
      await copyEntry(archive, entry, path, signal)
      files.push({ mediaId, fileName, path })
      report({ phase: 'extracting', done: files.length, total })
    }
    if (files.length < total) throw new Error(t('演出包缺少所选曲目的音乐素材'))
    return files
  }
}

export type ImportOptions = ReadOptions & {
  /** Chooses among the shows of the package; without it all of them come. */
  readonly selectProjectIndices?: (projects: readonly Project[]) => Promise<readonly number[]>
}

/** Prepares, lets choose and extracts in one go. */
export async function importShowPackage(path: string, options: ImportOptions): Promise<ExtractedShowPackage> {
  const { selectProjectIndices, signal } = options
  const prepared = await prepareShowPackage(path, options)
  try {
    // Only the lack of a selector leads to all positions. An empty answer stays empty and gives a
    // result marked as canceled.
    const indices = (await selectProjectIndices?.(prepared.projects)) ?? [...prepared.projects.keys()]
    checkTransfer(signal)
    // The `await` matters: without it a rejected extraction would pass by the `catch`.
    return await prepared.extract(indices, { signal })
  } catch (error) {
    // Needed for a selector that throws, a cancellation during the choice and a refused choice, as
    // `extract` keeps the folder in the last case.
    await prepared.cleanup()
    throw error
  }
}
