/*
 * Drives a StorageSwitch with a real restart gate and close handshake on a fake host, while the
 * project storage is a stub with a mocked prepare(). open() wires them anew for each test, and
 * quit() then emits the host's beforeQuit. What happened is read from the saves counter, the told
 * list, the gate and the calls the fake host has noted.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost } from '../host/fake'
import { CloseHandshake, exit } from '../windows/close-handshake'
import type { ProjectStorage } from './project-storage'
import { ProjectRestartGate } from './restart-gate'
import { StorageSwitch } from './storage-switch'

const look = { title: '', width: 1, height: 1, minWidth: 0, minHeight: 0, background: '' }
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

let fake: FakeHost
let gate: ProjectRestartGate
let prepare: ReturnType<typeof vi.fn>
let saves: number
const told: unknown[] = []

function open(busy = false) {
  fake = createFakeHost()
  const window = fake.open(look)
  gate = new ProjectRestartGate()
  prepare = vi.fn(async () => {})
  // Has only these three members. With enabled false, request(true) asks for a real change.
  const storage = {
    status: () => ({ supported: true, enabled: false }),
    prepare,
    cancelPrepared: vi.fn(async () => {}),
  } as unknown as ProjectStorage
  const context = {
    host: fake.host,
    log: () => {},
    media: { busy: [() => busy] },
    // Adds two entries for each event, name and then value, so the last entry is the value of the
    // latest event.
    emit: (name: string, value: unknown) => told.push(name, value),
    mainWindow: window,
    displayBlocker: null,
    closing: false,
  }
  const storageSwitch = new StorageSwitch({ context: context as never, storage, gate })
  const handshake: CloseHandshake = new CloseHandshake({
    host: fake.host,
    log: () => {},
    steps: () => ({ endings: [], queues: [], busy: [] }),
    // The switch's own reason goes first; a plain exit applies only when it has none.
    reason: () => storageSwitch.closeReason() ?? exit,
    confirm: async () => false,
    // Answers within the call itself, so a save never keeps a test waiting.
    askPage: (own, id) => {
      saves += 1
      handshake.acceptAnswer(own.page, id, { ok: true })
    },
    setClosing: () => {},
    mainWindow: () => window,
  })
  handshake.installClosePersistence(window)
  window.events.emit('readyToShow', undefined)
  fake.app.on('beforeQuit', handshake.handleBeforeQuit)
  const quit = () => fake.app.emit('beforeQuit', { prevent: () => {} } as never)
  return { window, storageSwitch, quit }
}
const called = (name: string) => fake.calls.filter(([call]) => call === name).length

beforeEach(() => {
  saves = 0
  told.length = 0
})

test('saves before and after the wish is on disk, asks nobody, and starts again', async () => {
  const { storageSwitch, quit } = open()
  let finish = () => {}
  // Has to enter before the request, as the gate refuses it afterwards. Background work doesn't
  // count as critical, yet the wish is written only once it has ended.
  const running = gate.run('background', () => new Promise<void>((resolve) => (finish = resolve)))
  storageSwitch.request(true)
  expect(() => gate.run('work', () => 'import')).toThrow('正在准备迁移，请稍候')
  quit()
  await settle()
  expect(prepare).not.toHaveBeenCalled()
  finish()
  await running
  await settle()
  expect(prepare).toHaveBeenCalledWith('install')
  expect(saves).toBeGreaterThanOrEqual(2)
  expect(called('relaunchAfterQuit')).toBe(1)
})

test('a place that can not be written leaves the window open, with all work allowed again', async () => {
  const { window, storageSwitch, quit } = open()
  // Fails a single call; later ones would succeed again.
  prepare.mockRejectedValueOnce(new Error('read-only'))
  storageSwitch.request(true)
  quit()
  await settle()
  expect([window.destroyed, called('relaunchAfterQuit'), gate.active]).toEqual([false, 0, false])
  expect(told.at(-1)).toMatchObject({ stage: 'prepare', detail: 'read-only' })
  // With no reason left here, the next quit is an ordinary exit.
  expect(storageSwitch.closeReason()).toBeNull()
})

test('nothing is asked of a window in the middle of a show', () => {
  const { storageSwitch } = open(true)
  expect(() => storageSwitch.request(true)).toThrow('请先停止播放')
  // The refusal must not leave the gate closed, or work on the project would stay blocked with no
  // restart to come.
  expect(gate.active).toBe(false)
})
