import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readdir, readFile, rmdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder } from '../../../testing/folder'
import { prepareProfile, profileReleased } from './profile'

let folder: string
beforeEach(async () => {
  folder = await temporaryFolder()
})

const lockFor = async (id: number | undefined) => {
  await symlink(`former-name-${id}`, join(folder, 'SingletonLock'))
  await symlink('/gone/SingletonSocket', join(folder, 'SingletonSocket'))
  await symlink('123', join(folder, 'SingletonCookie'))
}

test('a lock that names another program by now is removed', async () => {
  await lockFor(process.pid)
  await profileReleased(folder)
  expect(await readdir(folder)).toEqual([])
})

test('a browser of this profile that still runs is waited for', async () => {
  const browser = spawn('sh', ['-c', 'echo; read line', 'sh', `--user-data-dir=${folder}`])
  await once(browser.stdout, 'data')
  await lockFor(browser.pid)
  let ending = false
  setTimeout(() => {
    ending = true
    browser.stdin.end()
  }, 100)
  await profileReleased(folder)
  expect(ending).toBe(true)
})

test('one that hangs doesn’t keep the player out', async () => {
  const browser = spawn('sh', ['-c', 'echo; read line', 'sh', `--user-data-dir=${folder}`])
  const ended = once(browser, 'exit')
  await once(browser.stdout, 'data')
  await lockFor(browser.pid)
  await profileReleased(folder, 100)
  expect(await ended).toEqual([null, 'SIGKILL'])
})

test('where only the lock tells of the browser, its end is waited for', async () => {
  const lock = join(folder, 'lockfile')
  // Like an open file on Windows, it can't be removed as a file.
  await mkdir(lock)
  setTimeout(() => void rmdir(lock), 100)
  await profileReleased(folder)
  expect(await readdir(folder)).toEqual([])
  await mkdir(lock)
  await expect(profileReleased(folder, -2_000)).rejects.toThrow('Another browser')
})

test('settings that are damaged are given anew, and others are the browser’s own', async () => {
  const file = join(folder, 'Default', 'Preferences')
  await mkdir(join(folder, 'Default'))
  const after = async (text: string) => {
    await writeFile(file, text)
    prepareProfile(folder)
    return readFile(file, 'utf8')
  }
  expect(JSON.parse(await after(''))).toMatchObject({ translate: { enabled: false } })
  expect(await after('{"own":1}')).toBe('{"own":1}')
})
