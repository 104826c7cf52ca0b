import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { MonitorDisplayStore } from './monitor-display'

let folder: string
beforeEach(async () => {
  folder = await temporaryFolder()
})

const sized = (scale: number) => ({ version: 1, monitors: { '1': { scale } } }) as const

async function open(file = join(folder, 'boards.json')) {
  const storage = new StateStorage({ platform: 'linux', log: () => {}, wait: async () => {} })
  const store = new MonitorDisplayStore({ file, storage, log: () => {} })
  await store.load()
  return store
}

test('what was set is back in the next run, from the backup when the file is damaged', async () => {
  const file = join(folder, 'boards.json')
  const store = await open()
  expect((await store.save(sized(120))).ok).toBe(true)
  await store.save(sized(150))
  expect((await open()).snapshot().monitors).toEqual(sized(150).monitors)
  await writeFile(file, '{"version":1,"monitors":{"99":{}}}')
  expect((await open()).snapshot().monitors).toEqual(sized(120).monitors)
})

test('a file that can not be used is left as it is', async () => {
  const file = join(folder, 'boards.json')
  await writeFile(file, 'damaged')
  const store = await open()
  const saved = await store.save(sized(120))
  expect(saved).toEqual({ ok: false, error: store.snapshot().error })
  expect(store.snapshot()).toMatchObject({ unavailable: true, monitors: {} })
  expect(store.idle).toBe(true)
  expect(await readFile(file, 'utf8')).toBe('damaged')
})

test('what the disk refuses is written later', async () => {
  const place = join(folder, 'away')
  const file = join(place, 'boards.json')
  const store = await open(file)
  await writeFile(place, 'a file in the place of the folder')
  expect((await store.save(sized(120))).ok).toBe(false)
  expect(store.idle).toBe(false)
  await expect(store.drain()).rejects.toThrow()
  await rm(place)
  await mkdir(place)
  await store.drain()
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual(sized(120))
  expect(store.snapshot().error).toBeUndefined()
})
