import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { nodeFiles } from '../storage/files'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { SyncPreferences } from './preferences'

async function load(file: string, isLocked = false): Promise<SyncPreferences> {
  const log = () => {}
  const readFile = async (...asked: Parameters<typeof nodeFiles.readFile>) => {
    if (isLocked) throw Object.assign(new Error('locked'), { code: 'EBUSY' })
    return nodeFiles.readFile(...asked)
  }
  const files = { ...nodeFiles, readFile: readFile as typeof nodeFiles.readFile }
  const storage = new StateStorage({ platform: 'linux', log, files, wait: async () => {} })
  const preferences = new SyncPreferences({ file, storage, log })
  await preferences.load()
  return preferences
}

test('a computer keeps its identity for good, whatever happens to its file for a moment', async () => {
  const file = join(await temporaryFolder(), 'preferences.json')
  const first = await load(file)
  await first.rename('Console')
  const stored = await readFile(file, 'utf8')
  expect(JSON.parse(stored)).toEqual({ deviceName: 'Console', originId: first.originId })

  const locked = await load(file, true)
  expect(locked.originId).not.toBe(first.originId)
  await locked.rename('Other')
  expect([locked.deviceName, await readFile(file, 'utf8')]).toEqual(['Other', stored])
  expect(await load(file)).toMatchObject({ deviceName: 'Console', originId: first.originId })
})

test('a file of no use gives way to a new identity', async () => {
  const file = join(await temporaryFolder(), 'preferences.json')
  await writeFile(file, JSON.stringify({ deviceName: 'x'.repeat(81), originId: 'ABC' }))
  const { deviceName, originId } = await load(file)
  expect(deviceName).toBeUndefined()
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ originId })
})
