import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { readLastPort, rememberPort } from './last-port'

test('the newest port outlives its damaged record', async () => {
  const folder = await temporaryFolder()
  const storage = new StateStorage({ platform: 'linux', log() {} })
  for (const port of [20_000, 30_000]) await rememberPort(storage, folder, port)
  await writeFile(join(folder, 'local-server.json'), '')
  expect(await readLastPort(storage, folder)).toBe(30_000)
})
