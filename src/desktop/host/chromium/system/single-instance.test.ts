import { mkdirSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { connect, createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../testing/folder'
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
  root = await temporaryFolder()
  // Longer than the path of a socket may be.
  folder = join(root, '演出'.repeat(20), '数据 '.repeat(20))
  mkdirSync(folder, { recursive: true })
})
afterEach(async () => {
  for (const instance of instances.splice(0)) instance.release()
})

test('the second start is refused, and the first one hears of it', async () => {
  const shown = vi.fn()
  expect(await create(shown).lock()).toBe(true)
  expect(await create().lock()).toBe(false)
  expect(shown).toHaveBeenCalledOnce()
})

test('whoever connects and says nothing does not hold the end of the program', async () => {
  const held = () => process.getActiveResourcesInfo().filter((name) => name === 'PipeWrap').length
  await create().lock()
  const before = held()
  const stranger = inFolder(() => connect('instance.sock')).unref()
  // Answered after the stranger was let in.
  expect(await create().lock()).toBe(false)
  expect(held()).toBe(before)
  stranger.destroy()
})

/** Sockets have short paths only. */
function inFolder<T>(use: () => T): T {
  const before = process.cwd()
  process.chdir(folder)
  try {
    return use()
  } finally {
    process.chdir(before)
  }
}

const listenInFolder = (serve: (socket: Socket) => void) =>
  inFolder(() => createServer(serve).listen('instance.sock'))

test('a start during the last writes of another waits until that one has gone', async () => {
  const sockets: Socket[] = []
  const ending = listenInFolder((socket) => {
    socket.write('ending')
    sockets.push(socket)
  })
  let locked = false
  const waiting = create(undefined, 20)
    .lock()
    .then((answer) => {
      locked = answer
    })
  await expect.poll(() => sockets.length).toBe(1)
  await new Promise((resolve) => setTimeout(resolve, 60))
  expect([sockets.length, locked]).toEqual([1, false])
  ending.close()
  await rm(join(folder, 'instance.sock'), { force: true })
  sockets[0]!.destroy()
  await waiting
  expect(locked).toBe(true)
})

test('of many starts that find the socket of a crashed run, one goes on', async () => {
  const file = join(folder, 'instance.sock')
  writeFileSync(file, '')
  const shown = vi.fn()
  const locked = await Promise.all([create(shown), create(shown), create(shown)].map((one) => one.lock()))
  expect(locked.filter(Boolean)).toHaveLength(1)
})

test('an instance that does not answer is named, not taken over', async () => {
  const silent = listenInFolder(() => {})
  await expect(create(undefined, 20).lock()).rejects.toThrow('没有响应')
  silent.close()
})
