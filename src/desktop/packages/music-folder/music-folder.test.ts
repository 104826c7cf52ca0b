import { randomBytes } from 'node:crypto'
import { readdirSync, rmSync } from 'node:fs'
import { type FileHandle, mkdir, open, readdir, readFile, stat, utimes, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { AudioTrack } from '#shared/show/records'
import { category, show, song } from '#shared/testing/cards'
import { inThisProcess } from '../../foreign/testing'
import { temporaryFolder } from '../../testing/folder'
import { setLocale } from '../../text/localization'
import { copyOut } from './copy-out'
import { FreeNames, portableName } from './names'
import { collectMusicExportRequests } from './plan'
import { placeMusicFolder, writeMusicFolder } from './write-folder'

const id = (letter: string) => letter.repeat(64)
/** Stored files by their first letter, whatever the cards call them. */
const files = Object.fromEntries(
  ['a', 'b', 'c', 'd'].map((letter) => [
    id(letter),
    { id: id(letter), storedName: `${id(letter)}.m4a`, sourceName: 'x' },
  ]),
) as never
const card = (letter: string, fileName: string, patch: Partial<AudioTrack> = {}) =>
  song(`${letter} ${fileName}`, { mediaId: id(letter), fileName, ...patch })

afterEach(() => setLocale('zh'))

test('music lies under its own names by category, and by show when there are several', async () => {
  const gala = show(
    [
      card('a', '开场.mp3', { categoryId: 'one' }),
      card('a', '开场 again.mp3', { categoryId: 'one' }),
      card('b', '开场.wav', { categoryId: 'one' }),
      // A pitched copy, and a copy that only plays better.
      card('c', 'Song.aiff', { categoryId: 'two', originalMediaId: id('b'), pitchSemitones: 2 }),
      card('d', 'Other.aiff', { categoryId: 'two', originalMediaId: id('a') }),
      card('a', '开场.mp3', { categoryId: 'gone' }),
    ],
    { name: 'Gala: 1/2', categories: [category('one', { name: '晚会' }), category('two', { name: '晚会' })] },
  )
  const paths = (...shows: (typeof gala)[]) =>
    collectMusicExportRequests(shows, files).map(
      ({ path, mediaId }) => `${mediaId[0]} ${path.replaceAll(sep, '/')}`,
    )
  expect(paths(gala)).toEqual([
    'a 晚会/开场.m4a',
    'b 晚会/开场 (2).m4a',
    'b 晚会 (2)/Song.m4a',
    'c 晚会 (2)/Song（升2半音）.m4a',
    'a 晚会 (2)/Other.m4a',
    'a 未分类/开场.m4a',
  ])
  await setLocale('en')
  const small = show([card('a', 'x.mp3', { originalMediaId: id('b'), pitchSemitones: -1 })], {
    name: 'gala- 1-2',
  })
  expect(paths(gala, small).slice(5)).toEqual([
    'a Gala- 1-2/Uncategorized/开场.m4a',
    'b gala- 1-2 (2)/Uncategorized/x.m4a',
    'a gala- 1-2 (2)/Uncategorized/x (-1 semitone).m4a',
  ])
  expect(() => paths(show([card('e', 'x.mp3', { title: 'Lost' })]))).toThrow('Lost')
})

test.each([
  ['a/b\\c:d', 'a-b-c-d'],
  ['...hidden. . ', 'hidden'],
  ['con', '_con'],
  ['COM1.live', '_COM1.live'],
  [' \n ', '-'],
  ['..', '未命名'],
  ['e\u0301', '\u00e9'],
])('%j becomes a name for every system: %j', (name, expected) => {
  expect(portableName(name)).toBe(expected)
})

test('long names keep their ending and whole characters, on disks that count bytes too', () => {
  for (const name of ['x'.repeat(300), '演'.repeat(300), '🎵'.repeat(300), `x${' '.repeat(1e6)}x`]) {
    const names = new FreeNames()
    names.take(name, '.m4a')
    const second = names.take(name.toUpperCase(), '.m4a')
    expect(second).toMatch(/ \(2\)\.m4a$/)
    expect(second.length).toBeLessThanOrEqual(120)
    expect(Buffer.byteLength(second)).toBeLessThanOrEqual(255)
    expect(Buffer.from(second).toString()).toBe(second)
  }
})

async function written(
  change: { cancelAt?: number; pulledAt?: number; taken?: string; leftOvers?: Record<string, Date> } = {},
) {
  const parent = await temporaryFolder()
  const store = await temporaryFolder()
  const sources = ['a', 'b'].map((name) => join(store, name))
  await Promise.all(sources.map((path) => writeFile(path, `sound of ${path}`)))
  if (change.taken) {
    await mkdir(join(parent, change.taken))
    await writeFile(join(parent, change.taken, 'mine'), '')
  }
  for (const [name, time] of Object.entries(change.leftOvers ?? {})) {
    await mkdir(join(parent, name, 'music'), { recursive: true })
    await utimes(join(parent, name), time, time)
  }
  const cancel = new AbortController()
  const writing = writeMusicFolder({
    foreign: inThisProcess,
    parent,
    folderName: 'Music',
    requests: ['a', 'b'].map((mediaId) => ({ mediaId, path: join('one', `${mediaId}.mp3`) })),
    resolve: (mediaId) => ({ path: join(store, mediaId) }),
    isPlaying: () => true,
    signal: cancel.signal,
    onProgress: ({ phase, done }) => {
      if (phase !== 'copying' || done === undefined) return
      if (done === change.cancelAt) cancel.abort()
      if (done !== change.pulledAt) return
      for (const name of readdirSync(parent)) rmSync(join(parent, name), { recursive: true })
    },
    onCommit() {},
  })
  const outcome = await writing.catch((error: Error) => error.message)
  return {
    outcome,
    names: (await readdir(parent, { recursive: true })).map((name) => name.replaceAll(sep, '/')).sort(),
  }
}

test('the folder appears whole, beside one that has its name', async () => {
  expect(await written()).toEqual({
    outcome: 2,
    names: ['Music', 'Music/one', 'Music/one/a.mp3', 'Music/one/b.mp3'],
  })
  const { names } = await written({ taken: 'Music' })
  expect(names).toEqual([
    'Music',
    'Music (2)',
    'Music (2)/one',
    'Music (2)/one/a.mp3',
    'Music (2)/one/b.mp3',
    'Music/mine',
  ])
  expect(await written({ cancelAt: 1 })).toEqual({ outcome: '任务已取消', names: [] })
  // Where the disk was, its empty folder stays.
  const gone = '导出位置已不存在或磁盘已断开，请重新选择保存位置'
  expect(await written({ pulledAt: 1 })).toEqual({ outcome: gone, names: [] })
})

test('a folder has reached the disk, with the names of all that is in it, before it appears', async () => {
  const parent = await temporaryFolder()
  const folder = join(parent, 'made')
  await mkdir(join(folder, 'one'), { recursive: true })
  const flushed: number[] = []
  const handle = await open(folder)
  const sync = vi.spyOn(Object.getPrototypeOf(handle), 'sync')
  sync.mockImplementation(async function (this: FileHandle) {
    flushed.push((await this.stat()).ino)
  })
  await handle.close()
  await placeMusicFolder({ folder, parent, folderName: 'Music' })
  sync.mockRestore()
  const placed = ['Music/one', 'Music'].map((name) => stat(join(parent, name)))
  expect(flushed).toEqual((await Promise.all(placed)).map(({ ino }) => ino))
})

test('a long file is copied range by range, and arrives whole', async () => {
  const folder = await temporaryFolder()
  const sound = randomBytes(33 * 1024 * 1024)
  await writeFile(join(folder, 'stored'), sound)
  const place = { from: join(folder, 'stored'), to: join(folder, 'copy'), staging: folder }
  const file = { ...place, size: sound.length, name: 'long' }
  const start = await copyOut({ ...file, start: 0, gently: false })
  expect(start).toBeLessThan(sound.length)
  expect(await copyOut({ ...file, start, gently: true })).toBe(sound.length)
  expect(sound.equals(await readFile(file.to))).toBe(true)
  if (process.platform === 'linux') {
    // It can't be written, as a file on a disk that was pulled out.
    const lost = copyOut({ ...file, to: '/proc/self/mem', start, gently: false })
    await expect(lost).rejects.toThrow('磁盘已断开')
  }
})

test('what a killed export has left is cleared away, and nothing else', async () => {
  const long = new Date(0)
  const others = { '.ombrix-export-d4E5f6': new Date(), '.ombrix-export-notes': long }
  const { names } = await written({ cancelAt: 1, leftOvers: { '.ombrix-export-a1B2c3': long, ...others } })
  expect(names.filter((name) => !name.includes('/'))).toEqual(Object.keys(others))
})
