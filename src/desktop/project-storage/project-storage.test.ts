/*
 * Runs ProjectStorage on real temporary folders, where each start() plays one launch of the
 * program with a fresh instance. Launches share only the disk, so a wish that prepare() records in
 * one is carried out by initialize() in the next. The cases take a project to the folder beside
 * the program and back, then disturb the move, its records or its store.
 */
import { mkdir, readdir, readFile, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, test } from 'vitest'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import type { MoveProgress } from './move'
import { ProjectStorage } from './project-storage'

let user: string
let program: string
let place: string
beforeEach(async () => {
  place = await temporaryFolder()
  user = join(place, 'User')
  program = join(place, 'Player')
  await mkdir(join(user, 'media'), { recursive: true })
  await mkdir(program)
  await writeFile(join(user, 'state.json'), '{"version":1,"data":{"projects":[]}}')
  await writeFile(join(user, 'media', 'song.mp3'), 'music')
  await writeFile(join(user, 'desktop.log'), 'not of the project')
})

interface Run {
  room?: number
  onProgress?: (progress: MoveProgress, storage: ProjectStorage) => void
}

/** One run of the program, up to where it reads the project. */
async function start({ room = 2 ** 40, onProgress }: Run = {}) {
  const project: ProjectStorage = new ProjectStorage({
    storage: new StateStorage({ platform: 'linux', log: () => {} }),
    userFolder: user,
    installFolder: program,
    available: true,
    // With a block size of 1, room is simply a number of bytes.
    freeSpace: async () => ({ bavail: BigInt(room), bsize: 1n }),
    onProgress: (progress) => onProgress?.(progress, project),
  })
  await project.initialize()
  return project
}
const read = (...names: string[]) => readFile(join(...names), 'utf8')
const whole = async () => {
  const project = await start()
  expect(await read(project.root, 'media', 'song.mp3')).toBe('music')
  return project
}

/**
 * The first start only records the wish, the second does the move. The old copy still lies in the
 * user's folder afterwards.
 */
async function moved() {
  await (await start()).prepare('install')
  return start()
}

it('moves at the next start, leaves no copy behind, and comes back', async () => {
  await mkdir(join(user, 'loop-sounds'))
  await writeFile(join(user, 'loop-sounds', 'song.wav'), 'made again when it is wanted')
  const project = await moved()
  expect(project.root.startsWith(join(program, '工程文件', 'pro'))).toBe(true)
  expect(project.status()).toMatchObject({ enabled: true, pending: false, lastError: null })
  expect(await read(project.root, 'media', 'song.mp3')).toBe('music')

  // The new file no longer matches its digest in the journal, so the old state.json is kept, while
  // song.mp3, alike on both sides, is removed with its emptied folder.
  await writeFile(join(project.root, 'state.json'), '{"version":1,"data":{"projects":[1]}}')
  expect(await project.retireOldCopy(() => true)).toBe(true)
  // What has changed since stays where it was, and so does what never belonged to the project.
  expect((await readdir(user)).filter((name) => !name.startsWith('project-storage'))).toEqual([
    'desktop.log',
    'state.json',
  ])

  await project.prepare('default')
  const back = await start()
  expect(back.status().enabled).toBe(false)
  expect(await read(back.root, 'state.json')).toContain('[1]')
  await back.retireOldCopy(() => true)
  await expect(read(project.root, 'media', 'song.mp3')).rejects.toThrow()
})

it('goes on with the removal of the old copy where it was interrupted', async () => {
  const project = await moved()
  let asked = 0
  // True three times, then false: the first answer is spent before the journal is read, the others
  // once the removal has begun.
  expect(await project.retireOldCopy(() => ++asked < 4)).toBe(false)
  const next = await start()
  expect(await next.retireOldCopy(() => true)).toBe(true)
  expect(next.hasOldCopy).toBe(false)
})

describe('keeps the project where it was', () => {
  // Each row holds a name, the expected lastError and what disturbs the second start. A cancelled
  // move is withdrawn without an error, hence its null.
  test.each<[string, string | null, Run & { spoil?: () => Promise<unknown> }]>([
    ['on a full disk', '目标磁盘空间不足，原工程未移动，请释放空间后重试', { room: 64 * 1024 * 1024 }],
    [
      'when it is cancelled',
      null,
      { onProgress: ({ phase }, storage) => phase === 'verify' && storage.cancelMove() },
    ],
    [
      'when a link lies in it',
      '工程中含有链接文件，请先恢复为普通文件后再迁移',
      { spoil: () => symlink(join(user, 'desktop.log'), join(user, 'media', 'link.mp3')) },
    ],
  ])('%s', async (_, told, { spoil, ...run }) => {
    await (await start()).prepare('install')
    // Comes after prepare(), which looks for links only in the target container, so it is the move
    // that meets this one.
    await spoil?.()
    const project = await start(run)
    expect(project.root).toBe(user)
    expect(project.status()).toMatchObject({ pending: false, lastError: told })
    // prepare() has created this folder; empty, it holds neither a stage, a store nor the write
    // probe.
    const copies = await readdir(join(program, '工程文件', 'pro'))
    expect(copies).toEqual([])
  })
})

test('a move that is interrupted at any point is carried out by the next start', async () => {
  const phases = ['preparing', 'copy', 'verify', 'committing'] as const
  for (const phase of phases) {
    await (await start()).prepare('install')
    // The program ends in the middle: nothing behind this line is cleaned up.
    const died = new Promise<void>((resolve) => {
      const storage = new StateStorage({ platform: 'linux', log: () => {} })
      const stop = (progress: MoveProgress) => {
        if (progress.phase !== phase) return
        resolve()
        // Promises that never settle freeze the run at its next write through this storage. A
        // rejection would instead start the error handling, which a program that has died never
        // reaches.
        storage.atomicWriteJson = () => new Promise(() => {})
        storage.writeAtomic = () => new Promise(() => {})
      }
      const project = new ProjectStorage({
        storage,
        userFolder: user,
        installFolder: program,
        available: true,
        freeSpace: async () => ({ bavail: 2n ** 40n, bsize: 1n }),
        onProgress: stop,
      })
      void project.initialize()
    })
    await died
    // Lets work already under way come to rest before the next start uses the same folders.
    await new Promise((resolve) => setTimeout(resolve, 50))
    // One start does both: recovery clears any leftovers, then the wish, still pending, is carried
    // out.
    const project = await whole()
    expect(project.status().enabled).toBe(true)
    expect(await readdir(join(program, '工程文件', 'pro'))).toHaveLength(1)
    // Back to the default place for the next phase. The original files are still in the user's
    // folder, since no old copy was retired.
    await rm(join(program, '工程文件'), { recursive: true })
    for (const name of await readdir(user)) {
      if (name.startsWith('project-storage')) await rm(join(user, name))
    }
  }
})

test('a store that is gone ends the start, instead of opening an empty library', async () => {
  const project = await moved()
  await rm(project.root, { recursive: true })
  await expect(start()).rejects.toThrow('找不到工程文件夹')
})

test('a record that a stranger has changed removes nothing outside the project', async () => {
  await moved()
  const file = join(user, 'project-storage-migration.json')
  const journal = JSON.parse(await read(file))
  // join() turns this into ../Player/x, which is already normalized and leads from the user's
  // folder to the file below. Its first part, .., is not an owned name, so the record is refused
  // before a file is touched.
  journal.files = [{ ...journal.files[0], relative: join('media', '..', '..', 'Player', 'x') }]
  await writeFile(file, JSON.stringify(journal))
  await writeFile(join(program, 'x'), 'of somebody else')
  await utimes(join(program, 'x'), 1, 1)
  await expect((await start()).retireOldCopy(() => true)).rejects.toThrow('旧工程清理记录无效，已停止清理')
})
