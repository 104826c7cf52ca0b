/*
 * Tries the phrase store on real files in a temporary folder. Every call of `open` makes a new
 * store over the same folder, so what it returns can only come from the disk.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { DEFAULT_STATE } from '#shared/editing/quick-phrases'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { createCueQuickPhraseStore } from './quick-phrases'

let folder: string
let file: string
beforeEach(async () => {
  folder = await temporaryFolder()
  file = join(folder, 'cue-quick-phrases-v1.json')
})

/** As after a new start of the program. */
const open = () => {
  const log = () => {}
  return createCueQuickPhraseStore({ folder, storage: new StateStorage({ platform: 'linux', log }), log })
}
const own = { phrases: [{ id: 'a', text: '追光', kind: 'resource' }] }

test('the library is the defaults until it is changed, and outlives a restart; changes add up', async () => {
  expect(await open().get()).toEqual(DEFAULT_STATE)
  const store = open()
  // Both saves start before either is done. Each one reads, merges and writes, so if they
  // overlapped, the second could miss the phrases of the first.
  const [, second] = await Promise.all([store.save(own), store.save({ collapsed: true })])
  const state = { ...own, collapsed: true }
  expect(second).toEqual({ ok: true, state })
  expect(await open().get()).toEqual(state)
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ version: 1, ...state })
})

test('a damaged file counts as its last good version', async () => {
  await open().save(own)
  // The second save leaves the state of the first as the backup. That is why `collapsed` is
  // expected to be false again below.
  await open().save({ collapsed: true })
  // Cut off in the middle, so it can be read but not parsed.
  await writeFile(file, '{"version":1,"phr')
  expect(await open().get()).toEqual({ ...own, collapsed: false })
})

test('a file that is there and cannot be read refuses to be read or replaced', async () => {
  await open().save(own)
  await open().save({ collapsed: true })
  await rm(file)
  // A folder in the place of the file makes reading fail with something other than "not found",
  // whatever rights the user of the test has.
  await mkdir(file)
  await expect(open().get()).rejects.toThrow('本机词库读取失败，请重试。')
  expect(await open().save({ collapsed: false })).toEqual({
    ok: false,
    error: '保存失败，请检查本机存储空间或权限后重试。',
  })
})
