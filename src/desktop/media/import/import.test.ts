/*
 * Tests the import from the search in folders to the timing log, mostly against a real library in
 * a temporary project. Faults are brought in from outside: files that change while they are read,
 * a renamed file held for a moment, a full disk, a page that goes away. Batches, drop handles and
 * progress are tested alone, with stub work or a clock that the test sets by hand. Tests that
 * replace functions of the file system put them back when they finish, since the module is shared.
 */
import fs, {
  appendFile,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AudioImportProgress } from '#shared/media/records'
import { temporaryFolder } from '../../testing/folder'
import { openLibrary } from '../testing/library'
import { fakeTool, ffmpegPath, makeTone, makeTones } from '../testing/tones'
import { AudioImportBatches } from './batches'
import { collectAudioInputPaths } from './discovery'
import { DropFileGrants } from './drop-grants'
import { queueMediaImport } from './import-paths'
import { endAbandonedImports } from './operations'
import { createAudioImportReporter } from './progress'
import { AudioImportTasks } from './sessions'

const inside = (folder: string, ...names: string[]) => names.map((name) => join(folder, name))
/**
 * Each file holds its own path as text, so no two have the same content and none is taken for a
 * duplicate.
 */
const touch = (paths: string[]) => Promise.all(paths.map((path) => writeFile(path, path)))

test('folders are searched in the order of names, and only what was chosen itself is complained about', async () => {
  const folder = await temporaryFolder()
  const outside = await temporaryFolder()
  await mkdir(join(folder, 'songs'))
  await mkdir(join(folder, 'empty'))
  const files = [
    'songs/Track 10.mp3',
    'songs/Track 2.MP3',
    'songs/._Track 2.MP3',
    'songs/notes.txt',
    'chosen.txt',
  ]
  await touch(inside(folder, ...files))
  await touch(inside(outside, 'linked.wav'))
  // The same outside file is linked twice: inside a searched folder, where the link is passed
  // over, and as a chosen item, where it is followed.
  await symlink(join(outside, 'linked.wav'), join(folder, 'songs/link.wav'))
  await symlink(join(outside, 'linked.wav'), join(folder, 'chosen link'))
  const chosen = inside(folder, 'songs', 'songs', 'chosen.txt', 'empty', 'gone.mp3', 'chosen link')
  // The relative path and the number are dropped without an error, and the folder named twice is
  // searched once.
  const { paths, errors } = await collectAudioInputPaths([...chosen, 'relative.mp3', 3], { log() {} })
  // Track 2 stands before Track 10 because numbers in names are compared as numbers. The chosen
  // link appears under the path of its target.
  expect(paths).toEqual([
    ...inside(folder, 'songs/Track 2.MP3', 'songs/Track 10.mp3'),
    join(outside, 'linked.wav'),
  ])
  // The text file inside the folder is not mentioned, but the chosen one is.
  expect(errors.map(({ fileName, code }) => [fileName, code])).toEqual([
    ['chosen.txt', 'unsupported_type'],
    ['empty', 'empty_directory'],
    ['gone.mp3', 'unreadable_path'],
  ])
})

test('exactly a thousand songs are no error; what is beyond is told once', async () => {
  const folder = await temporaryFolder()
  await touch(Array.from({ length: 1000 }, (_, at) => join(folder, `${at}.mp3`)))
  const search = () => collectAudioInputPaths([folder], { log() {} })
  expect((await search()).errors).toEqual([])
  // Two files beyond the limit, so that an error told for each of them would show as two.
  await touch(inside(folder, '1000.mp3', '1001.mp3'))
  const { paths, errors } = await search()
  expect(paths).toHaveLength(1000)
  expect(errors.map(({ code }) => code)).toEqual(['too_many_files'])
})

// Sameness is judged by content here: the file comes back under another name and must still lead
// to the same entry.
test('the same music again costs no space, and mends a stored file that was damaged', async () => {
  const folder = await temporaryFolder()
  const [one, again] = inside(folder, 'one.wav', 'again.wav') as [string, string]
  await makeTone(one)
  const { library, bringIn } = await openLibrary()
  const { id } = await bringIn(one)
  const { path } = library.resolve(id) as { path: string }
  await library.checks.inspectMediaAsset(id)
  const before = await stat(path)

  await rename(one, again)
  const { files } = await bringIn(again, again)
  expect(files.map((file) => [file.id, file.name])).toEqual([[id, 'again']])
  // An unchanged inode shows that the stored file was left in place and not written anew.
  expect((await stat(path)).ino).toBe(before.ino)
  expect(await readdir(library.store.folder)).toHaveLength(1)

  const whole = await readFile(path)
  // Zeroes 4096 bytes and keeps the length, so the damage cannot be told by the size. The fill
  // works on a copy, which leaves the expected bytes intact for the comparison.
  const loseSomeSamples = async () => {
    await writeFile(path, Buffer.from(whole).fill(0, 20_000, 24_096))
    // The clock of a file system can lag behind, and the damage would be older than the import.
    await utimes(path, new Date(), new Date(Date.now() + 1000))
    // The check runs again on the damaged file, so its record describes the damage before the
    // music is imported once more.
    await library.checks.inspectMediaAsset(id)
  }
  // Three kinds of harm, each starting from the file that the round before has mended: cut short,
  // altered inside, and gone.
  for (const harm of [() => truncate(path, 100), loseSomeSamples, () => rm(path)]) {
    await harm()
    await bringIn(again)
    expect((await readFile(path)).equals(whole)).toBe(true)
  }
})

test('a file that is still being written is refused, and the others are imported', async () => {
  const folder = await temporaryFolder()
  const [growing, whole] = inside(folder, 'growing.wav', 'whole.wav') as [string, string]
  // Several megabytes give the copying time to report bytes, and the first such report is what
  // sets off the change.
  await writeFile(growing, Buffer.alloc(3_000_000))
  await writeFile(whole, 'whole')
  const { library } = await openLibrary()
  const { files, errors } = await queueMediaImport(library.tools, [growing, whole], ({ bytes, fileName }) => {
    // Not awaited: the file has to grow while the import goes on reading it.
    if (bytes && fileName === 'growing.wav') void appendFile(growing, 'more')
  })
  expect(errors).toMatchObject([{ fileName: 'growing.wav', code: 'import_failed' }])
  expect(files.map(({ name }) => name)).toEqual(['whole'])
  // One file in the store means that the refused one left no partial copy there.
  expect(await readdir(library.store.folder)).toHaveLength(1)
})

test('on Windows, a virus scanner that holds a fresh file for a moment costs no song', async () => {
  const folder = await temporaryFolder()
  const [song, film] = inside(folder, 'song.wav', 'film.mov') as [string, string]
  await makeTones(folder, { 'song.wav': '', 'film.mov': '' })
  const platform = Object.getOwnPropertyDescriptor(process, 'platform')!
  // Remembers destinations, so the first rename to each one fails and the second goes through.
  const held = new Set<string>()
  const { rename: move } = fs
  // Registered before anything is replaced, so a failure further down cannot leave a changed
  // platform or rename to later tests.
  onTestFinished(() => {
    Object.defineProperty(process, 'platform', platform)
    fs.rename = move
    syncBuiltinESMExports()
  })
  Object.defineProperty(process, 'platform', { ...platform, value: 'win32' })
  fs.rename = async (from, to) => {
    if (held.has(String(to))) return move(from, to)
    held.add(String(to))
    throw Object.assign(new Error('EPERM'), { code: 'EPERM' })
  }
  // Named imports of a built-in module keep their old binding until the exports are synchronised;
  // without this the replaced rename would not be seen by them.
  syncBuiltinESMExports()
  const { bringIn } = await openLibrary()
  expect((await bringIn(song, film)).errors).toEqual([])
})

test('a full disk is named as the reason, whoever meets it first', async () => {
  const folder = await temporaryFolder()
  const [song, film] = inside(folder, 'song.wav', 'film.mov') as [string, string]
  await makeTones(folder, { 'song.wav': '', 'film.mov': '' })
  // The script prints the error and exits with status 0, so the full disk can be recognised only
  // by the text. Calls without that flag go to the real tool.
  const failsToWrite = `case "$*" in *faststart*) echo 'Error closing file: No space left on device' >&2; exit;; esac`
  const { bringIn } = await openLibrary({
    ffmpeg: await fakeTool(`${failsToWrite}; exec ${ffmpegPath} "$@"`),
  })
  // Node does not export the class of file handles, so one is opened only to reach its prototype
  // and replace the write method there.
  const handle = await open(song)
  await handle.close()
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  // Only the first write fails. It hits the song, which is imported first; the film then fails by
  // the tool's message.
  vi.spyOn(Object.getPrototypeOf(handle), 'write').mockRejectedValueOnce(full)
  const { errors } = await bringIn(song, film)
  const message = '磁盘空间不足，请清理后重试'
  expect(errors).toMatchObject([
    { fileName: 'song.wav', message },
    { fileName: 'film.mov', message },
  ])
})

test('an import leaves room on the disk for the next save', async () => {
  const folder = await temporaryFolder()
  // The -t options keep three files small, while the other two last the full 20 seconds and do not
  // fit.
  const kinds = {
    'short.wav': '-t 0.1',
    'song.wav': '',
    'song.aiff': '-t 1',
    'film.mov': '',
    'note.mp4': '-t 0.5',
  }
  const paths = await makeTones(folder, kinds, { seconds: 20 })
  const { library, folder: project, bringIn } = await openLibrary()
  const { statfs } = fs
  onTestFinished(() => {
    fs.statfs = statfs
    syncBuiltinESMExports()
  })
  const reserve = 64 * 1024 * 1024
  // The disk seems to have 67308864 bytes free: the reserve of 64 MiB and 200000 more. The figure
  // does not shrink, so each file meets the same room.
  fs.statfs = (async () => ({ bavail: BigInt(reserve + 200_000), bsize: 1n })) as never
  syncBuiltinESMExports()

  const { files, errors } = await bringIn(...paths)
  // A file that does not fit does not end the import: smaller ones after it are still taken.
  expect(files.map(({ fileName }) => fileName)).toEqual(['short.wav', 'song.aiff', 'note.m4a'])
  const message = '磁盘空间不足，请清理后重试'
  expect(errors).toMatchObject([
    { fileName: 'song.wav', message },
    { fileName: 'film.mov', message },
  ])
  // The AIFF was stored, but the copy for playing it needs room as well and is refused.
  await expect(library.copies.prepare(files[1]!.id)).rejects.toThrow('磁盘可用空间不足')
  for (const work of ['audio-extraction', 'audio-recovery']) {
    // Work folders may be emptied a little after the failure, so the test waits up to ten seconds.
    await vi.waitFor(async () => expect(await readdir(join(project, work))).toEqual([]), 10_000)
  }
})

test('a canceled import keeps the files that were done', async () => {
  const folder = await temporaryFolder()
  const paths = inside(folder, '1.wav', '2.wav', '3.wav')
  await touch(paths)
  const { library, folder: project } = await openLibrary()
  const canceling = new AbortController()
  // The count reaches 2 when the second file has ended, so the cancellation falls between two
  // files and the third is not begun.
  const importing = queueMediaImport(library.tools, paths, ({ done }) => done === 2 && canceling.abort(), {
    signal: canceling.signal,
  })
  await expect(importing).rejects.toMatchObject({ code: 'import_canceled' })
  // The project is opened a second time, so the two entries are read from what was saved and not
  // from memory.
  expect(Object.keys((await openLibrary({ project })).library.store.files)).toHaveLength(2)
})

test('batches are small at first, follow one another, and answer the same when asked twice', async () => {
  const paths = Array.from({ length: 45 }, (_, at) => `/${at}.mp3`)
  // One is too large for the batch that would end with it.
  const sizes = paths.map((_, at) => (at === 39 ? 600 * 2 ** 20 : 1))
  const batches = new AudioImportBatches({
    discover: async () => ({ paths, sizes, errors: [{ code: 'too_many_files', message: '' }] }),
    importBatch: async () => ({ canceled: false, files: [], errors: [] }),
  })
  const options = { importRequestId: 'session-1' }
  const first = await batches.start([], () => {}, options)
  const { planId } = first.batch as { planId: string }
  // The one error of the discovery comes with the first batch only; the next one has an empty
  // list.
  expect(first).toMatchObject({
    errors: [{}],
    batch: { batchIndex: 0, total: 45, processed: 8, done: false },
  })
  const ask = (batchIndex: number) => batches.next({ planId, batchIndex }, () => {}, options)
  // Files 8 to 38 make 31, one short of the limit of 32, because the large one would exceed the
  // bytes.
  expect(await ask(1)).toMatchObject({ errors: [], batch: { batchIndex: 1, processed: 39, done: false } })
  // Identity and not mere likeness: the second request must not start the work again.
  expect(await ask(1)).toBe(await ask(1))
  // Index 2 is due, so a jump to 3 is refused and does not disturb the plan.
  await expect(ask(3)).rejects.toThrow()
  // The large file goes alone, from 39 to 40; the five that remain form the last batch.
  expect(await ask(2)).toMatchObject({ batch: { processed: 40, done: false } })
  expect(await ask(3)).toMatchObject({ batch: { processed: 45, done: true } })
  batches.retire('session-1')
  // The same request was answered a moment ago, but the plan with its kept answer is gone.
  await expect(ask(3)).rejects.toMatchObject({ code: 'import_canceled' })
})

test('a session is over once its work is, and one that is not open blocks nothing', async () => {
  const sessions = new AudioImportTasks()
  expect(await sessions.cancel('never-begun')).toEqual({ safeToContinue: true })
  expect(sessions.finish('never-begun')).toEqual({ finished: true, canceled: false, pending: false })

  sessions.begin('session-1')
  let end = () => {}
  const working = sessions.run('session-1', (signal) => {
    const ended = new Promise<void>((resolve) => (end = resolve))
    // The work ends one turn after the abort, so a session that counted as over at the signal
    // itself would be caught.
    signal?.addEventListener('abort', () => setImmediate(end))
    return ended
  })
  // Finishing is refused while work is running, and the session stays open.
  expect(sessions.finish('session-1')).toMatchObject({ finished: false, pending: true })
  expect(await sessions.cancel('session-1')).toEqual({ safeToContinue: true })
  await working
  // After the cancellation no further work may begin, though the session has not been finished
  // yet.
  await expect(sessions.run('session-1', async () => {})).rejects.toMatchObject({ code: 'import_canceled' })
  expect(sessions.finish('session-1')).toEqual({ finished: true, canceled: true, pending: false })
  expect(sessions.active).toBe(false)
})

test('a page that went away leaves no import open, and no handle', async () => {
  const { library } = await openLibrary()
  const { sessions, grants, checks } = library
  sessions.begin('session-1')
  checks.indexWriter.beginBatch('session-1')
  // Of the calls in this test, only this one names both page 7 and the session.
  const [handle] = grants.issue(7, ['/a.mp3'], 'session-1')
  const working = sessions.run('session-1', (signal) => {
    return new Promise<void>((resolve) => signal?.addEventListener('abort', () => setImmediate(resolve)))
  })
  // Page 7 is gone: its session has to be aborted, the index batch closed and the handle forgotten
  // in one call.
  await endAbandonedImports(library, 7)
  await working
  expect([sessions.active, sessions.nativeActive]).toEqual([false, false])
  expect(() => grants.take(7, [handle], 'audio', 'session-1')).toThrow()
})

test('handles of dropped files work once, for their page, their kind and a minute', () => {
  let now = 0
  const grants = new DropFileGrants(() => now)
  const take =
    (handles: string[], owner = 1, session?: string) =>
    () =>
      grants.take(owner, handles, 'audio', session)
  const [song, packed] = grants.issue(1, ['/a.mp3', '/b.OMBRIX']) as [string, string]
  expect(take([song], 2)).toThrow('拖入文件已失效')
  // The package is refused among songs, whatever the case of its ending, and the song beside it
  // must stay usable.
  expect(take([song, packed])).toThrow('拖入文件已失效')
  expect(take([song, song])).toThrow('请重新拖入文件')
  // Works after three refused attempts, which shows that a refusal uses up nothing.
  expect(take([song])()).toEqual(['/a.mp3'])
  expect(take([song])).toThrow()

  const [late] = grants.issue(1, ['/a']) as [string]
  const [bound, other] = grants.issue(1, ['/c', '/d'], 'session-1') as [string, string]
  // The handle was made at 0 and expires at 60000, and the last moment no longer counts. The
  // handles bound to a session have no such end.
  now = 60_000
  expect(take([late])).toThrow()
  expect(take([bound], 1, 'session-2')).toThrow()
  expect(take([bound], 1, 'session-1')()).toEqual(['/c'])
  grants.release(1, 'session-1')
  expect(take([other], 1, 'session-1')).toThrow()

  // An empty list, a relative path, a zero character in a path, and one path more than the limit
  // of 1000.
  for (const paths of [[], ['relative'], ['/nul\0'], Array(1001).fill('/a')]) {
    expect(() => grants.issue(1, paths)).toThrow('无效的拖入文件')
  }
  // 2500 handles are open after this; 600 more would make 3100, above the limit of 3000. Older
  // ones with a time limit have expired and are cleared first.
  for (const count of [1000, 1000, 500]) grants.issue(1, Array(count).fill('/a'))
  expect(() => grants.issue(1, Array(600).fill('/a'))).toThrow()
})

test('progress goes out at once when it matters, and else only the newest of 100 ms', () => {
  let now = 0
  const sent: AudioImportProgress[] = []
  const report = createAudioImportReporter(
    (progress) => sent.push(progress),
    'session-1',
    () => now,
  )
  report({ phase: 'discovering' })
  report({ phase: 'copying', done: 0, total: 2 })
  // Held back, as no time has passed since the last report and nothing but the count has changed.
  // The newer one at 100 ms takes its place.
  report({ phase: 'copying', done: 1, total: 2 })
  now = 100
  report({ phase: 'copying', done: 1, total: 2, bytes: 5 })
  // The final count goes out at once, although no time has passed since the one before.
  report({ phase: 'copying', done: 2, total: 2 })
  expect(sent.map(({ phase, done, bytes }) => [phase, done, bytes])).toEqual([
    ['discovering', undefined, undefined],
    ['copying', 0, undefined],
    ['copying', 1, 5],
    ['copying', 2, undefined],
  ])
  expect(sent[0]?.importRequestId).toBe('session-1')
})

test('the timing log follows each file, without its path, and tells what the last run left', async () => {
  const source = join(await temporaryFolder(), 'song.mp3')
  // The four bytes of text are the size that the log must show further down.
  await writeFile(source, 'song')
  const { library, folder } = await openLibrary()
  const { timings } = library.tools
  expect(timings.empty).toBe(true)
  const { files } = await queueMediaImport(library.tools, [source], () => {})
  // This step is left open on purpose, so that the next run has something unfinished to tell of.
  timings.transition({ requestId: 'card-0001', kind: 'renderer', phase: 'probe' })
  const { records, active } = timings.snapshot()
  // Copying appears twice: it is the phase in which each file starts, and it comes again after the
  // hashing, when the bytes are really copied.
  expect(records.filter(({ requestId }) => requestId === files[0]?.diagnosticId)).toMatchObject([
    { phase: 'copying', status: 'ok' },
    { phase: 'hashing', fileName: 'song.mp3', size: 4, format: 'MP3', status: 'ok' },
    { phase: 'copying', status: 'ok' },
  ])
  expect(active).toMatchObject([{ phase: 'probe' }])
  expect(JSON.stringify(records)).not.toContain(source)
  await timings.flush()

  // A second library on the same project stands for the next start of the program; the open step
  // must move to the previous run and not count as active.
  const next = (await openLibrary({ project: folder })).library.tools.timings
  await next.ready()
  expect(next.snapshot()).toMatchObject({ previousRun: [{ phase: 'probe' }], active: [] })
})
