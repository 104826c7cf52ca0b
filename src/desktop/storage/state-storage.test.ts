/*
 * Runs the storage on real files in a fresh folder for each test and disturbs it at chosen file
 * operations. `watched` wraps the file functions so that a step can count, throw or hang before an
 * operation, and `open` builds a storage on them. Each `open()` starts without any record of
 * versions or clean-ups, as a restarted program would. The saved number then shows which version
 * ended up in the file, in its backup or in a refused copy.
 */
import { type FileHandle, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { temporaryFolder } from '../testing/folder'
import { type Files, nodeFiles } from './files'
import { refusedVersions } from './refused-versions'
import { StateStorage } from './state-storage'

let folder: string
let file: string
beforeEach(async () => {
  folder = await temporaryFolder()
  file = join(folder, 'state.json')
})
/** What a stopped write left open. */
const opened: FileHandle[] = []
afterEach(async () => {
  for (const handle of opened.splice(0)) await handle.close().catch(() => {})
})

type Saved = { save: number }
const isSaved = (value: unknown): value is Saved => typeof (value as Saved | null)?.save === 'number'
/**
 * The `wait` resolves at once, so the pauses between repeated reads cost the tests no time.
 */
const open = (files: Files = nodeFiles, platform = 'linux') =>
  new StateStorage({ platform, log: () => {}, files, wait: async () => {} })

/** Lets `step` decide over every operation, those on open files included. */
function watched(step: (name: string) => Promise<void>): Files {
  const watch = <T extends object>(target: T): T =>
    new Proxy(target, {
      get(_, name) {
        const operation = Reflect.get(target, name)
        if (typeof operation !== 'function') return operation
        return async (...args: unknown[]) => {
          await step(String(name))
          const result = await operation.apply(target, args)
          if (name !== 'open') return result
          opened.push(result)
          // The handle is wrapped as well, so a step on an open file, such as `sync`, can be
          // stopped or broken too.
          return watch(result)
        }
      },
    })
  return watch({ ...nodeFiles })
}

const failure = (code: string) => Object.assign(new Error(code), { code })

test('a save that stops after any operation leaves the old or the new version, and no left-overs', async () => {
  // The second round refuses `link`, as a file system without hard links would.
  for (const links of [true, false]) {
    let stopAfter = 0
    // Stops before the first operation, then after one, after two and so on, until a save gets
    // through. Each pass first restores version 2 in the file and 1 in the backup.
    for (let finished = false; !finished; stopAfter += 1) {
      await open().atomicWriteJson(file, { save: 1 })
      await open().atomicWriteJson(file, { save: 2 })
      let done = 0
      await new Promise<void>((stopped) => {
        const dying = open(
          watched(async (name) => {
            if (done === stopAfter) {
              stopped()
              // Never settles, so no `catch` or `finally` of the save runs, much as if the process
              // had been killed. `done` stays at `stopAfter`, so any further operation hangs as
              // well.
              await new Promise(() => {})
            }
            done += 1
            if (name === 'link' && !links) throw failure('EPERM')
          }),
        )
        dying.atomicWriteJson(file, { save: 3 }).then(() => {
          finished = true
          stopped()
        })
      })

      // The new storage clears left-overs before it reads, which is why the folder holds just two
      // files below.
      const next = await open().readJson(file, isSaved)
      expect(next).toMatchObject({ state: 'valid', newest: 'read' })
      expect([2, 3]).toContain(next.state === 'valid' && next.value.save)
      expect((await readdir(folder)).sort()).toEqual(['state.json', 'state.json.backup'])
    }
    // The pass that finishes has `stopAfter` equal to the number of operations, and the loop adds
    // one more. Above 8 therefore means at least 8 stopping points were tried.
    expect(stopAfter).toBeGreaterThan(8)
  }
})

test('a save that fails at any operation before the new text is in place changes nothing', async () => {
  const storage = open()
  await storage.atomicWriteJson(file, { save: 1 })
  await storage.atomicWriteJson(file, { save: 2 })
  for (const broken of ['open', 'writeFile', 'sync', 'rename']) {
    const full = open(
      watched(async (name) => {
        if (name === broken) throw failure('ENOSPC')
      }),
    )
    // The `ENOSPC` code comes back as the text for a full disk, which `writeFailure` puts in place
    // of the original message.
    await expect(full.atomicWriteJson(file, { save: 3 })).rejects.toThrow('磁盘空间不足')
    expect(await readFile(file, 'utf8')).toBe('{"save":2}')
    expect(await readFile(`${file}.backup`, 'utf8')).toBe('{"save":1}')
    expect(await readdir(folder)).toHaveLength(2)
  }
})

describe('a damaged file', () => {
  test.each([
    ['cut off', '{"save":'],
    ['of another form', '{"save":"two"}'],
  ])('%s gives way to its backup, is kept, and never becomes the backup', async (_, damaged) => {
    await writeFile(`${file}.backup`, '{"save":1}')
    await writeFile(file, damaged)
    const storage = open()
    // This read marks the version as refused. Without it the second case would pass as good,
    // because a write on its own checks only that the text parses, not its form.
    expect(await storage.readJson(file, isSaved)).toEqual({
      state: 'valid',
      value: { save: 1 },
      newest: 'unusable',
    })
    await storage.atomicWriteJson(file, { save: 2 })
    expect(await readFile(`${file}.backup`, 'utf8')).toBe('{"save":1}')
    await storage.atomicWriteJson(file, { save: 3 })
    // The first write began a new record, so its version 2 counts as good and the next write may
    // make it the backup.
    expect(await readFile(`${file}.backup`, 'utf8')).toBe('{"save":2}')
    const [kept, ...others] = await refusedVersions(file)
    expect([await readFile(kept!, 'utf8'), others]).toEqual([damaged, []])
  })

  test('that only can’t be read for a while outlives the next write as well', async () => {
    await open().atomicWriteJson(file, { save: 1 })
    await open().atomicWriteJson(file, { save: 2 })
    const locked = open(
      watched(async (name) => {
        if (name === 'readFile') throw failure('EACCES')
      }),
    )
    // Both copies stay unreadable through all tries, and without `isLost` the fallback is returned
    // instead of an error.
    expect(await locked.loadJson(file, null, isSaved)).toBeNull()
    // The failed read counts against version 2 although its text is good, so it is kept beside the
    // file and the backup stays at 1.
    await locked.atomicWriteJson(file, { save: 3 })
    expect(await readFile((await refusedVersions(file))[0]!, 'utf8')).toBe('{"save":2}')
    expect(await readFile(`${file}.backup`, 'utf8')).toBe('{"save":1}')
  })

  test('that was never read is no backup either', async () => {
    await writeFile(`${file}.backup`, '{"save":1}')
    await writeFile(file, '{"save":')
    // With no earlier read to go by, the write reads the file itself and finds that it does not
    // parse.
    await open().atomicWriteJson(file, { save: 2 })
    expect(await readFile(`${file}.backup`, 'utf8')).toBe('{"save":1}')
  })

  test('is told from a missing one, and gives the fallback to who only wants a value', async () => {
    const storage = open()
    expect(await storage.readJson(file, isSaved)).toEqual({ state: 'missing' })
    await writeFile(file, '[]')
    await writeFile(`${file}.backup`, '{"save":1}')
    // `[]` is valid JSON but has no `save`, so it is refused; with `backup: false` the good backup
    // is neither used nor listed.
    expect(await storage.readJson(file, isSaved, { backup: false })).toMatchObject({
      state: 'unusable',
      copies: [{ path: file, reason: 'refused' }],
    })
    const unreadable = open(
      watched(async (name) => {
        if (name === 'readFile') throw failure('EIO')
      }),
    )
    expect(await unreadable.readJson(file, isSaved)).toMatchObject({
      state: 'unusable',
      copies: [{ reason: 'unreadable' }, { reason: 'unreadable' }],
    })
    expect(await unreadable.loadJson(file, null, isSaved)).toBeNull()
  })
})

test('who insists gets the newest version, or is told that it can not be read', async () => {
  const storage = open()
  await storage.atomicWriteJson(file, { save: 1 })
  await storage.atomicWriteJson(file, { save: 2 })
  // Four pauses allow five tries for a copy, so three failures still end in version 2.
  let failures = 3
  const flaky = open(
    watched(async (name) => {
      if (name === 'readFile' && failures-- > 0) throw failure('EIO')
    }),
  )
  const read = () => flaky.readJson(file, isSaved, { insist: true })
  expect(await read()).toEqual({ state: 'valid', value: { save: 2 }, newest: 'read' })
  // Five failures use up the tries for the file, and `insist` ends the read there. Otherwise the
  // backup would fail once and then deliver the older version 1.
  failures = 6
  expect(await read()).toMatchObject({ state: 'unusable', copies: [{ path: file, reason: 'unreadable' }] })
})

test('on Windows a file held by a scanner is tried again, for a limited time', async () => {
  let held = 3
  const files = watched(async (name) => {
    if (name === 'rename' && held-- > 0) throw failure('EPERM')
  })
  await open(files, 'win32').atomicWriteJson(file, { save: 1 })
  expect(await readFile(file, 'utf8')).toBe('{"save":1}')
  // Counting down from infinity leaves infinity, so the rename never succeeds and the write has to
  // give up. The error still carries `EPERM`, since `writeFailure` copies the code.
  held = Number.POSITIVE_INFINITY
  await expect(open(files, 'win32').atomicWriteJson(file, { save: 2 })).rejects.toMatchObject({
    code: 'EPERM',
  })
})
