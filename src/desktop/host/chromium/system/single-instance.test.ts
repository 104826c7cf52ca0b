import { mkdirSync, writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SingleInstance } from './single-instance'

let root: string
let folder: string
const instances: SingleInstance[] = []
const create = (onSecondStart = () => {}, answerLimitMs?: number) => {
  const instance = new SingleInstance(folder, onSecondStart, answerLimitMs)
  instances.push(instance)
  return instance
}

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'instance-'))
  // Longer than the path of a socket may be.
  folder = join(root, '演出'.repeat(20), '数据 '.repeat(20))
  mkdirSync(folder, { recursive: true })
})
afterEach(async () => {
  for (const instance of instances.splice(0)) instance.release()
  await rm(root, { recursive: true })
})

test('the second start is refused, and the first one hears of it', async () => {
  const shown = vi.fn()
  expect(await create(shown).lock()).toBe(true)
  expect(await create().lock()).toBe(false)
  expect(shown).toHaveBeenCalledOnce()
})

test('of many starts that find the socket of a crashed run, one goes on', async () => {
  const file = join(folder, 'instance.sock')
  writeFileSync(file, '')
  const shown = vi.fn()
  const locked = await Promise.all([create(shown), create(shown), create(shown)].map((one) => one.lock()))
  expect(locked.filter(Boolean)).toHaveLength(1)
})

test('an instance that does not answer is named, not taken over', async () => {
  const before = process.cwd()
  process.chdir(folder)
  const silent = createServer(() => {}).listen('instance.sock')
  process.chdir(before)
  await expect(create(undefined, 20).lock()).rejects.toThrow('没有响应')
  silent.close()
})
