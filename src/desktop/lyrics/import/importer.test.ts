/*
 * Runs LyricsImporter on real files in a temporary folder, with a fake host and the file work done
 * in this process. Most tests begin a picker through `open`, which binds its page and token to
 * list and read. A read that is accepted ends the picker, so a test that reads again needs a new
 * one, while a refused read leaves it usable.
 */
import { chmod, mkdir, rm, symlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { LyricsImportBegin, LyricsImportResult } from '#shared/lyrics/import'
import type { ForeignFiles } from '../../foreign/foreign-files'
import { inThisProcess } from '../../foreign/testing'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { HostWindow } from '../../host/host'
import { temporaryFolder } from '../../testing/folder'
import { LyricsImporter, type LyricsImporterOptions } from './importer'

let folder: string
beforeEach(async () => {
  folder = await temporaryFolder()
})

/** Files by their path in the folder. */
async function put(files: Record<string, string | Uint8Array>): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), content)
  }
}
const song = (text = 'la') => `[00:01]${text}`

/**
 * The importer looks at nothing but the page of a window; the dialog gets the window as it is.
 */
const page = (number: number) => ({ page: number }) as HostWindow
const WINDOW = page(1)

function create(
  options: Partial<LyricsImporterOptions> = {},
  facts: Parameters<typeof createFakeHost>[0] = {},
) {
  const fake: FakeHost = createFakeHost(facts)
  // The music folder is the one standard folder that exists. The others point into a folder that
  // is never made, so they drop out of the places and the first listing is that of the test's own
  // folder.
  fake.host.path = (kind) => (kind === 'music' ? folder : join(folder, 'nowhere', kind))
  return { fake, importer: new LyricsImporter({ host: fake.host, foreign: inThisProcess, ...options }) }
}
type Browse = Extract<LyricsImportBegin, { mode: 'browse' }>

async function open(importer: LyricsImporter, window = WINDOW) {
  const { token, directory, locations } = (await importer.begin(window)) as Browse
  return {
    token,
    directory,
    locations,
    list: (path: string) => importer.list(window.page, token, path),
    read: (...paths: string[]) => importer.read(window.page, token, paths),
  }
}
const namesOf = ({ entries }: LyricsImportResult) => entries.map(({ fileName }) => fileName)
/**
 * A failure without a name concerns the import as a whole and shows its message alone.
 */
const linesOf = ({ failures }: LyricsImportResult) =>
  failures.map(({ name, message }) => (name ? `${name}: ${message}` : message))

test('a folder shows its folders and lyrics files in the order of people', async () => {
  await put({ '10.lrc': '', '2.LRC': '', 'b/x.lrc': '', 'a.mp3': '', '.hidden.lrc': '' })
  await symlink(join(folder, 'b'), join(folder, 'link'))
  const { importer } = create()
  const { directory, locations, list } = await open(importer)
  expect(directory).toMatchObject({ path: folder, parent: dirname(folder), truncated: false })
  // Folders come first and numbers count by value, so 2 stands before 10. The hidden file, the
  // link and the other kind of file are left out.
  expect(directory.items.map(({ name }) => name)).toEqual(['b', '2.LRC', '10.lrc'])
  expect(locations).toEqual([
    { name: '音乐', path: folder },
    { name: '磁盘根目录', path: '/' },
  ])
  // A slash at the end makes the system follow a link, so the refusal has to hold for this
  // spelling as well.
  await expect(list(`${folder}/link/`)).rejects.toThrow('不支持快捷方式或符号链接')
  await expect(list(join(folder, 'gone'))).rejects.toThrow('文件已移动或不存在')
  await expect(list('b')).rejects.toThrow('请选择有效的文件夹位置')
})

test('on Windows, every other drive is a place as well', async () => {
  await put({ 'a.lrc': '' })
  // Replaces the search for drives and leaves the other jobs as they are. The root '/' is among
  // the answers to show that a place already named isn't listed twice.
  const foreign: ForeignFiles = {
    run: async (job, ...work) =>
      (job === 'findDrives' ? ['/', 'D:\\'] : await inThisProcess.run(job, ...work)) as never,
  }
  const { importer } = create({ foreign }, { platform: 'win32' })
  expect((await open(importer)).locations).toEqual([
    { name: '音乐', path: folder },
    { name: '磁盘根目录', path: '/' },
    { name: 'D:\\', path: 'D:\\' },
  ])
})

test('each file that can’t be used says why, and all others are read', async () => {
  // Seventeen folders inside each other below 'all'; the innermost is refused by its own name,
  // '17'.
  let deep = ''
  for (let level = 1; level <= 17; level++) deep += `${level}/`
  // The exact file has 9 bytes of song, a line break and 2 ** 20 - 10 more, which makes 2 ** 20,
  // the most that is allowed. The huge one has a single byte more.
  await put({
    'all/good.lrc': song(),
    'all/exact.lrc': `${song()}\n${'x'.repeat(2 ** 20 - 10)}`,
    'all/huge.lrc': 'x'.repeat(2 ** 20 + 1),
    'all/empty.lrc': '',
    'all/plain.lrc': 'no stamps',
    'all/cover.jpg': '',
    'all/.hidden/x.lrc': song(),
    'all/copy/good.lrc': song(),
    [`all/${deep}x.lrc`]: song(),
    'all/1/ok.lrc': song(),
    'picture.png': '',
  })
  await symlink(join(folder, 'all/good.lrc'), join(folder, 'all/link.lrc'))
  const { importer } = create()
  const { list, read, directory } = await open(importer)
  // Showing this folder allows its files to be read by name, good.lrc among them.
  await list(join(folder, 'all'))
  // The refusal comes before the read starts, so the same picker can still be used below.
  await expect(read(join(folder, 'picture.png'))).rejects.toThrow('所选文件不属于当前选择窗口')
  // Gone after it was listed: it is still allowed, and fails when it is read. The good.lrc among
  // the entries is the one in 'copy'.
  await rm(join(folder, 'all/good.lrc'))
  const result = await read(join(folder, 'all/good.lrc'), ...directory.items.map(({ path }) => path))
  expect(namesOf(result).sort()).toEqual(['exact.lrc', 'good.lrc', 'ok.lrc'])
  // The link, the picture and the hidden folder are missing here: what a walk through a folder
  // merely comes across is passed over without a word.
  expect(linesOf(result).sort()).toEqual([
    '17: 文件夹层级过深，请单独选择此文件夹',
    'empty.lrc: 歌词文件为空',
    'good.lrc: 文件已移动或不存在',
    'huge.lrc: 文件超过 1 MB，已跳过',
    'plain.lrc: 未找到带时间标记的歌词，请导入有效的 LRC 文件',
  ])
  expect(result.failed).toBe(5)
  await expect(read(folder)).rejects.toThrow('歌词选择窗口已失效')
})

test('what is chosen by name is refused by name: links, other files and folders without permission', async () => {
  await put({ 'a.lrc': song(), 'closed/b.lrc': song() })
  const { importer } = create()
  const { directory, read } = await open(importer)
  const paths = directory.items.map(({ path }) => path)
  // The file turns into a link after the listing, so the read has to look at its kind again.
  await rm(join(folder, 'a.lrc'))
  await symlink(join(folder, 'closed/b.lrc'), join(folder, 'a.lrc'))
  await chmod(join(folder, 'closed'), 0)
  const lines = linesOf(await read(...paths))
  // Without its permissions back, the folder's content couldn't be listed or deleted later.
  await chmod(join(folder, 'closed'), 0o700)
  // The administrator may read everything.
  const closed = process.getuid?.() === 0 ? [] : ['closed: 没有读取权限']
  expect(lines).toEqual([...closed, 'a.lrc: 已跳过符号链接'])
})

test('a read that goes too far keeps what it has; the reason comes first, and the failures are counted', async () => {
  const files = Object.fromEntries(Array.from({ length: 60 }, (_, at) => [`bad/${at}.lrc`, 'x']))
  await put({ ...files, 'good/a.lrc': song('a'), 'good/b.lrc': song('b'), 'good/c.lrc': song('c') })
  // Each call makes its own importer, because limits are fixed when it is created.
  const read = async (limits: LyricsImporterOptions['limits'], ...names: string[]) => {
    const session = await open(create({ limits }).importer)
    return session.read(...names.map((name) => join(folder, name)))
  }
  // The 60 bad files and two good ones use up the 62, so the third good one stops the read. The 52
  // failures are the reason, 50 files by name and a line for the other 10.
  const many = await read({ files: 62 }, 'bad', 'good')
  expect([many.entries.length, many.failed, many.failures.length]).toEqual([2, 60, 52])
  expect(linesOf(many)[0]).toBe('本次导入: 单次最多读取 5000 份歌词，请分批导入')
  expect(linesOf(many).at(-1)).toBe('另有 10 项未导入，请检查歌词文件')
  // Each limit lets two of the three files through. A file has 8 bytes, for example, so two make
  // 16 and a third would make 24, more than 20. The reason for stopping isn't counted as a failed
  // file.
  for (const [limits, message] of [
    [{ visited: 3 }, '文件夹内容过多'],
    [{ bytes: 20 }, '本次歌词文件总量过大'],
    [{ text: 2 }, '歌词文字总量超过上限'],
    [{ serialized: 350 }, '本次歌词总容量已达上限'],
  ] as const) {
    const result = await read(limits, 'good')
    expect([result.entries.length, result.failed, linesOf(result).join().includes(message)]).toEqual([
      2,
      0,
      true,
    ])
  }
  await put({ 'other/a.mp3': '' })
  expect(await read({}, 'other')).toMatchObject({
    failures: [{ message: '所选内容中没有 LRC 歌词文件' }],
    failed: 0,
  })
})

test('a long listing is cut, and the folder itself can still be read', async () => {
  await put(Object.fromEntries(Array.from({ length: 5 }, (_, at) => [`${at}.lrc`, song(String(at))])))
  const { directory, read } = await open(create({ limits: { visible: 3 } }).importer)
  expect([directory.items.length, directory.truncated]).toEqual([3, true])
  // The folder is allowed along with its items, and reading it also finds the two files that the
  // listing cut off.
  expect((await read(folder)).entries).toHaveLength(5)
  const brief = await open(create({ limits: { visited: 4 } }).importer)
  expect([brief.directory.items.length, brief.directory.truncated]).toEqual([4, true])
})

test('a picker ends with its page, with the next one and after half an hour', async () => {
  await put({ 'a.lrc': song() })
  let now = 0
  const { importer } = create({ now: () => now })
  const first = await open(importer)
  // The same page begins again, which ends its first picker.
  const second = await open(importer)
  await expect(first.list(folder)).rejects.toThrow('歌词选择窗口已失效')
  // Exactly half an hour is still in time, and using the picker starts the time anew. One
  // millisecond more is too late.
  now += 1_800_000
  await second.list(folder)
  now += 1_800_001
  await expect(second.list(folder)).rejects.toThrow('歌词选择窗口已失效')
  // The picker of page 1 has run out, so pages 2 to 9 hold eight; page 10 would make a ninth.
  for (let number = 2; number <= 9; number++) await open(importer, page(number))
  await expect(importer.begin(page(10))).rejects.toThrow('打开的歌词选择窗口过多')
  // Without a token, whatever picker the page has ends, which frees a place.
  importer.cancel(5)
  await open(importer, page(10))
})

test('a picker that closes while it reads gets nothing, and nobody reads meanwhile', async () => {
  await put({ 'a.lrc': song(), 'b.lrc': song() })
  const { importer } = create()
  const [one, other] = [await open(importer), await open(importer, page(2))]
  // Not awaited on purpose: read marks the importer as busy before it first waits, so the calls
  // below meet it at work.
  const reading = one.read(folder)
  await expect(other.read(folder)).rejects.toThrow('正在读取歌词，请稍候')
  await expect(importer.begin(page(3))).rejects.toThrow('正在读取歌词，请稍候')
  // The read resolves as canceled instead of rejecting, and the other page can read afterwards.
  importer.cancel(WINDOW.page, one.token)
  expect(await reading).toMatchObject({ canceled: true, entries: [], failures: [] })
  expect(namesOf(await other.read(folder)).sort()).toEqual(['a.lrc', 'b.lrc'])
})

test('files and folders are chosen in the system’s own dialog where it has one for both', async () => {
  await put({ 'a.lrc': song(), 'b/c.lrc': song('c') })
  const { fake, importer } = create({}, { features: { choosesBoth: true } })
  // No choice is prepared in the fake, which stands for a dialog that was closed.
  expect(await importer.begin(WINDOW)).toMatchObject({ mode: 'native', canceled: true })
  fake.choices.push([join(folder, 'a.lrc'), join(folder, 'b')])
  const result = (await importer.begin(WINDOW)) as LyricsImportResult
  expect([result.canceled, namesOf(result)]).toEqual([false, ['a.lrc', 'c.lrc']])
  await importer.begin(WINDOW)
  // The downloads folder of this host lies elsewhere, so this path shows that the folder of the
  // last choice is remembered.
  expect(fake.calls.at(-1)).toMatchObject(['open', { defaultPath: folder, kind: 'both', several: true }])
})
