import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { ShowTempCleanup } from './scratch-folders'

let folder: string
let root: string
const onError = vi.fn()
const idle = { isBusy: () => false, onError }

beforeEach(async () => {
  folder = await temporaryFolder()
  root = join(folder, 'temp')
  onError.mockClear()
})
afterEach(async () => {
  vi.useRealTimers()
})

test('what earlier runs have left is removed, and what this one uses stays', async () => {
  const cleanup = new ShowTempCleanup(root)
  await cleanup.recover(idle)
  const used = await cleanup.allocate({ onError })
  await mkdir(join(root, 'package-old'))
  await writeFile(join(root, 'package-old', 'song.mp3'), 'music')
  await cleanup.recover(idle)
  expect(await readdir(root)).toEqual([used.directory.slice(root.length + 1)])
  cleanup.disposeSync()
  expect(await readdir(root)).toEqual([])
  expect(onError).not.toHaveBeenCalled()
})

test('left-overs wait while something else needs the disk', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await mkdir(join(root, 'package-old'), { recursive: true })
  let busy = true
  const cleanup = new ShowTempCleanup(root)
  await cleanup.recover({ isBusy: () => busy, onError })
  expect(await readdir(root)).toHaveLength(1)
  busy = false
  vi.advanceTimersByTime(30_000)
  await vi.waitFor(async () => expect(await readdir(root)).toEqual([]), 10_000)
})

test("a link in the folder's place empties nothing elsewhere", async () => {
  const elsewhere = join(folder, 'shows')
  await mkdir(join(elsewhere, 'evening'), { recursive: true })
  await symlink(elsewhere, root, 'dir')
  const cleanup = new ShowTempCleanup(root)
  await cleanup.recover(idle)
  await expect(cleanup.allocate({ onError })).rejects.toThrow('演出包临时目录无效')
  expect(await readdir(elsewhere)).toEqual(['evening'])
  expect(onError).toHaveBeenCalledOnce()
})
