import { mkdir, readdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { SecretSeal } from '../storage/sealed'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { loadRemoteCredentials, saveRemoteCredentials } from './credentials'
import { createSecret } from './keys'

const links = { token: createSecret(), port: 20_000, relaySecret: createSecret() }

async function setUp() {
  const folder = await temporaryFolder()
  const log = vi.fn()
  const storage = new StateStorage({ platform: process.platform, log })
  const file = join(folder, 'pro-remote', 'credentials.json')
  /** A new start of the program. */
  const place = () => ({ file, storage, seal: new SecretSeal(folder, storage) })
  await mkdir(dirname(file))
  return { folder, file, place, log }
}

test('links outlive the program, and no file shows them', async () => {
  const { folder, file, place } = await setUp()
  expect(await loadRemoteCredentials(place())).toBeNull()
  await saveRemoteCredentials(place(), links)
  expect(await loadRemoteCredentials(place())).toEqual(links)
  const text = await readFile(file, 'utf8')
  expect(text).not.toContain(links.token)
  expect(text).not.toContain(links.relaySecret)
  expect((await stat(join(folder, 'secrets.key'))).mode & 0o777).toBe(0o600)
  expect(await readdir(dirname(file))).toEqual(['credentials.json'])

  // Somebody else has the project's folder, and not the key.
  await rename(join(folder, 'secrets.key'), join(folder, 'elsewhere'))
  await expect(loadRemoteCredentials(place())).rejects.toThrow('遥控连接记录无效')
  await saveRemoteCredentials(place(), links)
  expect(await loadRemoteCredentials(place())).toEqual(links)
})

test('a record of an older version is read as it is', async () => {
  const { file, place } = await setUp()
  await writeFile(file, JSON.stringify(links))
  expect(await loadRemoteCredentials(place())).toEqual(links)
})

test.each([
  ['no JSON', `{"token":"${links.token}`],
  ['a port of the system', JSON.stringify({ ...links, port: 80 })],
  ['a short token', JSON.stringify({ ...links, token: 'short' })],
  ['a changed seal', JSON.stringify({ ...links, token: 'sealed:AAAA' })],
])('%s is refused, and told without what was in it', async (_, text) => {
  const { file, place, log } = await setUp()
  await writeFile(file, text)
  const error = await loadRemoteCredentials(place()).catch((reason) => reason)
  expect(error).toEqual(new Error('遥控连接记录无效，请新建链接后重试。'))
  expect(error.cause).toBeUndefined()
  expect(log).not.toHaveBeenCalled()
})

test('an old backup never takes the place of the record', async () => {
  const { file, place } = await setUp()
  await writeFile(`${file}.backup`, JSON.stringify(links))
  await expect(loadRemoteCredentials(place())).rejects.toThrow('遥控连接记录缺失')
})
