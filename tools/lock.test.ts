import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { access, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { withLock } from './lock.mjs'

let folder: string
let lock: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'lock-'))
  lock = join(folder, '.lock')
})
afterEach(() => rm(folder, { recursive: true, force: true }))

const minutesAgo = (minutes: number) => Date.now() / 1000 - minutes * 60

test('a lock that an interrupted build has left is passed over', async () => {
  const other = spawn('sleep', ['60'])
  const leftOvers: [string, number][] = [
    ['', 1],
    ['999999999', 0],
    [`${other.pid}`, 0],
    // The number is this test's by now, and the lock is older.
    [`${process.pid}`, 600],
  ]
  for (const [text, minutes] of leftOvers) {
    await writeFile(lock, text)
    await utimes(lock, minutesAgo(minutes), minutesAgo(minutes))
    expect(await withLock(lock, () => 'built')).toBe('built')
    await expect(access(lock)).rejects.toThrow()
  }
  other.kill()
})

test('a build that runs is waited for, and named when that takes long', async () => {
  const other = spawn(process.execPath, ['-e', 'process.stdin.resume(); console.log()'])
  await once(other.stdout, 'data')
  await writeFile(lock, `${other.pid}`)
  const told = vi.fn()
  const waiting = withLock(lock, () => 'built', told)
  await vi.waitFor(
    () => expect(told).toHaveBeenCalledWith(expect.stringContaining(`process ${other.pid}`)),
    10_000,
  )
  other.stdin.end()
  expect(await waiting).toBe('built')
})

test('where the system tells nothing of a process, only a fresh lock is believed', async () => {
  const platform = Object.getOwnPropertyDescriptor(process, 'platform')!
  Object.defineProperty(process, 'platform', { ...platform, value: 'win32' })
  try {
    await writeFile(lock, `${process.pid}`)
    const built = withLock(lock, () => 'built')
    expect(await Promise.race([built, setTimeout(300, 'waits')])).toBe('waits')
    await utimes(lock, minutesAgo(11), minutesAgo(11))
    expect(await built).toBe('built')
  } finally {
    Object.defineProperty(process, 'platform', platform)
  }
})
