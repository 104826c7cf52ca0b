/*
 * Runs the export and import of show packages against real files in a temporary folder, and
 * `validateManifest` on plain objects. Sound packages come from `exportShowPackage` or are built
 * entry by entry with `craftPackage`, so that single bytes, names or header fields can be spoiled.
 * Before each test `folder`, `target` and `options` are set anew, which is why helpers and table
 * rows that need them are functions called inside a test. Refusals are mostly matched by a piece
 * of their Chinese message, and many tests end by looking whether the scratch folder is empty
 * again.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import {
  appendFile,
  chmod,
  mkdir,
  open,
  readdir,
  readFile,
  stat,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Project } from '#shared/show/records'
import { inThisProcess } from '../../foreign/testing'
import { temporaryFolder } from '../../testing/folder'
import { type ArchiveFile, craftPackage, manifestFile, showOf, storedFile } from '../testing/packages'
import { validateManifest } from './check-manifest'
import type { ShowExportMedia } from './make-manifest'
import { BUNDLE_VERSION, PACKAGE_FORMAT } from './manifest'
import { importShowPackage, prepareShowPackage, type ReadOptions } from './read-package'
import { ShowTempCleanup } from './scratch-folders'
import type { StepProgress } from './step-progress'
import { tarHeader } from './tar-header'
import { exportShowPackage } from './write-package'

let folder: string
let target: string
let options: ReadOptions
beforeEach(async () => {
  folder = await temporaryFolder()
  target = join(folder, '演出 1.ombrix')
  // Rethrows, so that the callback itself never swallows a cleanup that failed.
  const fail = (error: unknown) => {
    throw error
  }
  options = {
    foreign: inThisProcess,
    scratch: new ShowTempCleanup(join(folder, 'temp')),
    onCleanupError: fail,
  }
})
/**
 * The folder `temp` may not exist when an import stops early; that counts as empty here, like any
 * other failure to list it.
 */
const scratchFolders = () => readdir(join(folder, 'temp')).catch(() => [])

test('a package has its name on the disk before it counts as exported', async () => {
  // The class of file handles isn't exported by Node, so its prototype is reached through a handle
  // that is opened just for this.
  const handle = await open(folder)
  const flushed: boolean[] = []
  // Every `sync` on any handle now notes whether the target exists at that moment; nothing is
  // really flushed while the spy stands.
  const flush = vi.spyOn(Object.getPrototypeOf(handle), 'sync').mockImplementation(async () => {
    flushed.push(existsSync(target))
  })
  await handle.close()
  await exportShowPackage(target, showOf([]), [])
  flush.mockRestore()
  // The first flush comes while the target has no name yet, the second once it has one. A single
  // flush, or two before the name appears, would fail here.
  expect(flushed).toEqual([false, true])
})

test('shows come back with their music; other tools read the package too', async () => {
  const files = await Promise.all([
    // Across the borders of blocks, an exact number of them, and nothing at all.
    storedFile(folder, '开场.mp3', randomBytes(3 * 1024 * 1024 + 5)),
    storedFile(folder, 'b.wav', randomBytes(1024)),
    storedFile(folder, 'silence.flac', Buffer.alloc(0)),
  ])
  // The middle file belongs to both shows, so that sharing is tested: it is packed once but
  // counted with each show.
  const first = showOf(files.slice(0, 2), { id: 'first' })
  const second = showOf(files.slice(1), { id: 'second' })
  const steps: StepProgress[] = []
  const summary = await exportShowPackage(target, [first, second], files, {
    onProgress: (step) => steps.push(step),
  })
  // Two cards in each show make four tracks, though only three files are packed.
  expect(summary).toEqual({ bytes: (await stat(target)).size, projectCount: 2, trackCount: 4 })
  // One report precedes the first file and one follows each of the three, hence 0 to 3. The
  // finishing step carries no count, which prints as `undefined`.
  expect(steps.map(({ phase, done }) => `${phase} ${done}`)).toEqual([
    ...['packing 0', 'packing 1', 'packing 2', 'packing 3', 'finishing undefined'],
  ])
  // Needs a `tar` program on the path. The numbers in the names follow the order of `files`, not
  // that of the shows.
  const listed = execFileSync('tar', ['-tzf', target], { encoding: 'utf8' }).trim().split('\n')
  expect(listed).toEqual(['manifest.json', 'media/0001.mp3', 'media/0002.wav', 'media/0003.flac'])

  const prepared = await prepareShowPackage(target, options)
  // The way through JSON drops keys whose value is `undefined`, so only what a manifest can carry
  // is compared.
  expect(JSON.parse(JSON.stringify(prepared.projects))).toEqual(JSON.parse(JSON.stringify([first, second])))
  // A repeated position and one past the last show (valid are 0 and 1) are refused without using
  // up the package, so the choice of `[1]` below still works.
  await expect(prepared.extract([1, 1])).rejects.toThrow('演出导入范围无效')
  await expect(prepared.extract([2])).rejects.toThrow('演出导入范围无效')
  const { mediaFiles, projects, cleanup } = await prepared.extract([1])
  expect(projects.map(({ id }) => id)).toEqual(['second'])
  expect(mediaFiles.map(({ fileName }) => fileName)).toEqual(['b.wav', 'silence.flac'])
  for (const [at, { path }] of mediaFiles.entries()) {
    // The second show starts with the second file, so the extracted file at 0 belongs to
    // `files[1]`.
    expect((await readFile(path)).equals(await readFile(files[at + 1]!.path))).toBe(true)
  }
  // Position 0 is valid, but one extraction was already accepted; the refusal doesn't wait for the
  // cleanup.
  await expect(prepared.extract([0])).rejects.toThrow('演出包预览已失效')
  await cleanup()
  expect(await scratchFolders()).toEqual([])
})

test('a package of the first version, with a show without identifier, is still read', async () => {
  // Takes the identifier off the show; the rest goes into `project`, the single field that version
  // 1 has in place of a list.
  const { id: _, ...nameless } = showOf([])
  const old = { version: 1, project: nameless, media: [] }
  await craftPackage(target, [manifestFile(old)], Buffer.alloc(0))
  const { projects, cleanup } = await importShowPackage(target, options)
  expect(projects).toHaveLength(1)
  await cleanup()
})

test('one show alone is written as the first version, whose readers know no list', async () => {
  // The show is passed bare. The same show inside an array would give version 2, even as the only
  // one.
  await exportShowPackage(target, showOf([]), [])
  // An archive stores its files as they are, so the JSON of the manifest can be searched right
  // after unzipping.
  const text = gunzipSync(await readFile(target)).toString()
  expect(text).toContain('"version":1')
  expect(text).not.toContain('"projects"')
})

// Growing gives 5001 bytes and shrinking 10, which the size tells. The last row keeps all 5000
// bytes in number and alters only their values, so a comparison of sizes alone would let it
// through.
test.each<[string, (file: ShowExportMedia) => Promise<unknown>]>([
  ['grows', ({ path }) => appendFile(path, 'x')],
  ['shrinks', ({ path }) => truncate(path, 10)],
  ['changes', ({ path, size }) => writeFile(path, Buffer.alloc(size, 1))],
])('a file that %s during the export leaves the package that stood there', async (_, change) => {
  const file = await storedFile(folder, 'a.mp3', randomBytes(5000))
  await writeFile(target, 'the package of yesterday')
  // Size and identifier were taken before this, so the export is given a description that no
  // longer fits the file.
  await change(file)
  const failed = exportShowPackage(target, [showOf([file])], [file])
  await expect(failed).rejects.toMatchObject({ code: 'source_changed' })
  expect(await readFile(target, 'utf8')).toBe('the package of yesterday')
  // A failed export must also take its unfinished file away, not just spare the old package.
  expect((await readdir(folder)).filter((name) => name.endsWith('.tmp'))).toEqual([])
})

test('places that can’t be written to are told in words', async () => {
  await writeFile(join(folder, 'file'), '')
  const write = (...names: string[]) => exportShowPackage(join(folder, ...names), [showOf([])], [])
  await expect(write('file', 'a.ombrix')).rejects.toThrow('导出目标路径不是文件夹')
  await mkdir(join(folder, 'taken.ombrix'))
  // A folder stands where the package should go. Only the refusal is checked here, not its words.
  await expect(write('taken.ombrix')).rejects.toThrow()
  // Folders that don't exist yet are made on the way, so this must succeed.
  await write('new', 'folders', 'a.ombrix')
  // Root may write regardless of the permission bits, so the refusal below would never come.
  // Platforms without `getuid` go on.
  if (process.getuid?.() === 0) return
  await mkdir(join(folder, 'closed'))
  await chmod(join(folder, 'closed'), 0o500)
  await expect(write('closed', 'a.ombrix')).rejects.toThrow('没有权限写入所选导出位置')
})

const song1 = { name: 'media/0001.mp3', bytes: Buffer.from('sound') }

/** A sound package with one song, for the tests that spoil it. */
async function soundFiles(): Promise<ArchiveFile[]> {
  // Only the identifier is taken from the stored file; the archive gets its bytes from `song1`,
  // and both must agree.
  const { mediaId } = await storedFile(folder, 'a.mp3', song1.bytes)
  const media = [{ mediaId, entry: song1.name, fileName: 'a.mp3', size: song1.bytes.length }]
  return [manifestFile({ projects: [showOf([{ mediaId }])], media }), song1]
}
const named = (name: string): ArchiveFile => ({ name, bytes: Buffer.alloc(0) })
const typed = (type: string): ArchiveFile => ({
  ...named('media/x'),
  // Byte 156 of a tar header is the type flag: `2` is a symbolic link, `5` a folder and `L` a long
  // name of GNU tar.
  header: (header) => header.write(type, 156),
})

// Each row turns the sound pair of manifest and song into a spoiled archive. Offset 345 is the
// prefix field, which would be put before the name, and 124 the size field. Eleven sevens in octal
// claim 8 GiB less one byte for an entry that has no content. The shorter song has 1 byte where
// the manifest says 5.
test.each<[string, (files: ArchiveFile[]) => ArchiveFile[], string]>([
  ['a foreign file', (files) => [...files, named('media/0002.mp3')], '未登记的内容或缺少文件'],
  ['a missing file', ([manifest]) => [manifest!], '未登记的内容或缺少文件'],
  ['a file twice', (files) => [...files, song1], '重复文件'],
  ['no manifest', ([, song]) => [song!], '缺少项目设置'],
  ['a manifest that is no text', ([, song]) => [named('manifest.json'), song!], '项目设置已损坏'],
  ['a shorter song', ([manifest]) => [manifest!, { ...song1, bytes: Buffer.from('s') }], '与清单不一致'],
  ['a way out', (files) => [...files, named('../../evil.mp3')], '无效路径'],
  ['a hidden way out', (files) => [...files, named('media/../../evil')], '无效路径'],
  ['an absolute path', (files) => [...files, named('/etc/passwd')], '无效路径'],
  ['a link', (files) => [...files, typed('2')], '结构无效'],
  ['a folder', (files) => [...files, typed('5')], '结构无效'],
  ['a long name', (files) => [...files, typed('L')], '结构无效'],
  [
    'a prefix',
    (files) => [...files, { ...named('media/x'), header: (header) => header.write('up', 345) }],
    '无效路径',
  ],
  [
    'a file beyond its end',
    (files) => [...files, { ...named('media/x'), header: (header) => header.write('77777777777', 124) }],
    '内容不完整',
  ],
])('an archive with %s is refused and leaves nothing', async (_, spoil, message) => {
  await craftPackage(target, spoil(await soundFiles()))
  await expect(prepareShowPackage(target, options)).rejects.toThrow(message)
  expect(await scratchFolders()).toEqual([])
})

test('what stands behind the end of an archive must be nothing', async () => {
  const files = await soundFiles()
  // No end at all, a single zero block and a long run of zeros are all accepted; each round frees
  // its scratch folder before the next.
  for (const end of [0, 512, 10_240]) {
    await craftPackage(target, files, Buffer.alloc(end))
    await (await prepareShowPackage(target, options)).cleanup()
  }
  // The bytes that aren't zero start 69,696 bytes into this end, so looking only at its first
  // blocks would miss them.
  await craftPackage(target, files, Buffer.concat([Buffer.alloc(70_000 - 304), Buffer.alloc(512, 1)]))
  await expect(prepareShowPackage(target, options)).rejects.toThrow('演出压缩包')
})

test('cut, changed and endless packages are refused in words', async () => {
  await craftPackage(target, await soundFiles())
  const whole = await readFile(target)
  // The trailer of gzip has 8 bytes, so cutting 20 also takes the last of the packed data.
  await writeFile(target, whole.subarray(0, -20))
  await expect(prepareShowPackage(target, options)).rejects.toThrow('演出包不完整或已损坏')
  const changed = Buffer.from(whole)
  // The last 8 bytes hold the checksum and then the size, four bytes each. The sixth from the end
  // lies in the checksum, so the data unpacks well and only the comparison fails.
  changed[whole.length - 6]! ^= 1
  await writeFile(target, changed)
  await expect(prepareShowPackage(target, options)).rejects.toThrow('演出包不完整或已损坏')
  await writeFile(target, 'no package')
  await expect(prepareShowPackage(target, options)).rejects.toThrow('演出包不完整或已损坏')
  if (process.platform === 'linux') {
    // It can't be read, as a file on a disk that was pulled out.
    await expect(prepareShowPackage('/proc/self/mem', options)).rejects.toThrow('无法读取演出包')
  }

  // The header claims one byte more than a manifest may have, while just 512 bytes follow. The
  // message must name the limit, so the claimed size is judged before the lack of content is
  // noticed.
  const long = tarHeader('manifest.json', 50 * 1024 ** 2 + 1)
  await writeFile(target, gzipSync(Buffer.concat([long, Buffer.alloc(512)])))
  await expect(prepareShowPackage(target, options)).rejects.toThrow('演出设置数据超过导入上限')
  // Zeros pack so well that the file stays tiny; only counting the bytes as they are unpacked can
  // stop it at 1 MiB.
  await writeFile(target, gzipSync(Buffer.alloc(20 * 1024 * 1024)))
  const bounded = prepareShowPackage(target, { ...options, maxUncompressedBytes: 1024 * 1024 })
  await expect(bounded).rejects.toThrow('解压大小超过导入上限')
  expect(await scratchFolders()).toEqual([])
})

test('a cancelled import leaves nothing', async () => {
  const file = await storedFile(folder, 'a.mp3', randomBytes(4 * 1024 * 1024))
  await exportShowPackage(target, [showOf([file])], [file])
  for (const phase of ['unpacking', 'checking', 'extracting']) {
    const cancel = new AbortController()
    // Aborts from within the report that opens a phase, so each round stops the import at a
    // different stage. The report of `extracting` arrives here too, because the extraction falls
    // back on the callback given for preparing.
    const onProgress = (step: StepProgress) => {
      if (step.phase === phase) cancel.abort()
    }
    await expect(
      importShowPackage(target, { ...options, signal: cancel.signal, onProgress }),
    ).rejects.toThrow()
    expect(await scratchFolders()).toEqual([])
  }
})

/**
 * Has the form of a SHA-256 in hex, but no file stands behind it; the manifest is checked without
 * looking at any bytes.
 */
const mediaId = 'a'.repeat(64)
const media = [{ mediaId, entry: 'media/0001.mp3', fileName: 'a.mp3', size: 1 }]
/**
 * Patches the first card only. The cast lets a patch hold values that the types forbid, such as a
 * number given as text.
 */
const withCard = (patch: object) => {
  const project = showOf([{ mediaId }])
  const [card, ...others] = project.tracks
  return { ...project, tracks: [{ ...card, ...patch }, ...others] } as Project
}
const base = showOf([{ mediaId }])

// A patch replaces whole fields of the sound manifest, so a row with `projects` or `media` gives
// the full list. The repeated show has no tracks, so that its repeated identifier alone is at
// fault, and the repeated card sits in a show with another identifier. The last row repeats one
// entry 10,001 times and still must be told the count, so that is checked before repetition.
test.each<[string, object]>([
  ['不是受支持的', { format: 'zip' }],
  ['请更新软件', { version: 3 }],
  ['1000 个字符', { projects: [withCard({ note: 'x'.repeat(1001) })] }],
  ['1000 个字符', { projects: [{ ...base, name: 'x'.repeat(1001) }] }],
  ['1000 个字符', { projects: [{ ...base, categories: [{ id: 'c', name: 'x'.repeat(1001) }] }] }],
  ['项目清单无效', { project: base }],
  ['项目清单无效', { projects: [] }],
  ['项目设置不完整', { projects: [{ ...base, tracks: {} }] }],
  ['项目标识无效', { projects: [{ ...base, id: '' }] }],
  ['重复的演出项目', { projects: [base, { ...base, tracks: [] }] }],
  ['重复的音乐曲目', { projects: [base, { ...base, id: 'other' }] }],
  ['重复的音乐分类', { projects: [{ ...base, categories: [...base.categories, ...base.categories] }] }],
  ['顺序播放分类无效', { projects: [{ ...base, sequentialCategoryId: 'gone' }] }],
  ['卡片类型无效', { projects: [withCard({ kind: 'video' })] }],
  ['卡片颜色无效', { projects: [withCard({ cardColor: 'red' })] }],
  ['台助自动发送设置无效', { projects: [withCard({ stageAssistantAutoSend: true })] }],
  ['候场目标分类无效', { projects: [withCard({ standbyCategoryId: 'opening' })] }],
  ['曲目设置无效', { projects: [withCard({ mediaId: 'A'.repeat(64) })] }],
  ['单曲音频参数无效', { projects: [withCard({ playbackRate: 2.1 })] }],
  ['响度测量无效', { projects: [withCard({ loudnessLufs: '-14' })] }],
  ['提示卡设置无效', { projects: [withCard({ kind: 'note' })] }],
  ['音乐索引无效', { media: [{ ...media[0], entry: 'media/../x.mp3' }] }],
  ['音乐索引无效', { media: [{ ...media[0], fileName: '.mp3' }] }],
  ['重复的音乐索引', { media: [...media, ...media] }],
  ['音乐总大小超过', { media: [{ ...media[0], size: 100 * 1024 ** 3 + 1 }] }],
  ['未引用的音乐素材', { media: [...media, { ...media[0], mediaId: 'b'.repeat(64), entry: 'media/2.mp3' }] }],
  ['缺少曲目引用', { projects: [withCard({ originalMediaId: 'b'.repeat(64) })] }],
  ['10000 份', { media: new Array(10_001).fill(media[0]) }],
])('a manifest is refused with “%s”', (message, patch) => {
  const sound = { format: PACKAGE_FORMAT, version: BUNDLE_VERSION, projects: [base], media }
  // The unpatched manifest passes, which proves that each refusal below comes from the patch.
  expect(validateManifest(sound)).toEqual([base])
  expect(() => validateManifest({ ...sound, ...patch })).toThrow(message)
})

test('a song of 8 GiB is refused before anything is written, one byte less is not', async () => {
  const file = {
    mediaId,
    fileName: 'a.wav',
    extension: '.wav',
    path: join(folder, 'none'),
    size: 8 * 1024 ** 3,
  }
  const shows = [showOf([file])]
  // The file doesn't exist, so a message about the size shows that it was refused before any
  // attempt to read. With 8,589,934,591 bytes, the most that eleven octal digits hold, the limit
  // lets it pass and the absent file is reported as changed.
  await expect(exportShowPackage(target, shows, [file])).rejects.toThrow('8 GiB')
  await expect(exportShowPackage(target, shows, [{ ...file, size: file.size - 1 }])).rejects.toThrow('已变化')
})
