/*
 * Exercises the list of remembered keys against a real file: order, duplicates, limits and what a
 * bad file leads to. A fresh instance stands for the next run of the program, since each one loads
 * the file once and then keeps the result.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { StateStorage } from '../../storage/state-storage'
import { temporaryFolder } from '../../testing/folder'
import { OnlineLyricsHistory } from './history'

/**
 * Gives a valid key of 64 hex digits: key(10) is 63 zeros and an "a".
 */
const key = (number: number) => number.toString(16).padStart(64, '0')
const keys = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => key(from + at))

let file: string
beforeEach(async () => {
  file = join(await temporaryFolder(), 'history.json')
})
const open = () =>
  new OnlineLyricsHistory({ file, storage: new StateStorage({ platform: 'linux', log: () => {} }) })

test('keys are remembered in their order, each once, and in the next run too', async () => {
  const history = open()
  // Both adds start without waiting, so the second must build on the first's result; the read
  // waits for both.
  const adding = [history.add([key(2), key(1)]), history.add([key(1), key(3)])]
  expect(await history.read()).toEqual([key(2), key(1), key(3)])
  expect(await Promise.all(adding)).toEqual([true, true])
  expect(await readFile(file, 'utf8')).toBe(`{"version":1,"keys":["${key(2)}","${key(1)}","${key(3)}"]}\n`)
  expect(await open().read()).toEqual([key(2), key(1), key(3)])
  // One more than a single add takes.
  await expect(history.add(keys(0, 65))).rejects.toThrow('歌词匹配记录无效')
  await expect(history.add(['A'.repeat(64)])).rejects.toThrow('歌词匹配记录无效')
})

test('the newest 20,000 stay; a damaged or swollen file begins anew, an unreadable one is left alone', async () => {
  // The "x" is dropped on loading, which leaves exactly 20,000 keys. One more pushes out key(0),
  // so key(1) becomes the oldest.
  await writeFile(file, JSON.stringify({ version: 1, keys: [...keys(0, 20_000), 'x'] }))
  const full = open()
  await full.add([key(30_000)])
  expect([(await full.read()).length, (await full.read())[0]]).toEqual([20_000, key(1)])
  // The last content is one byte over the 20,000 × 70 that are read at all.
  for (const content of ['{"version":1,', '{"version":2,"keys":[]}', ' '.repeat(1_400_001)]) {
    await writeFile(file, content)
    const history = open()
    expect(await history.read()).toEqual([])
    await history.add([key(1)])
    expect(await open().read()).toEqual([key(1)])
  }
  // A folder in the file's place has a stat but can't be read as text. That is not the same as
  // missing, so the add fails before it writes, and the kept failure meets the later read too.
  file = join(file, '..', 'folder')
  await mkdir(file)
  const history = open()
  await expect(history.add([key(1)])).rejects.toThrow()
  await expect(history.read()).rejects.toThrow()
})
