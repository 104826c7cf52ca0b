import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost, type FakeHost, type FakeWindow } from '../host/fake'
import { SerialQueue } from '../storage/serial-queue'
import { CloseHandshake, type CloseSteps, exit } from './close-handshake'

const look = { title: '', width: 800, height: 600, minWidth: 0, minHeight: 0, background: '#000' }
const settle = () => new Promise((resolve) => setImmediate(resolve))

let fake: FakeHost
let window: FakeWindow
/** Identifiers of the saves that the page was asked for. */
let asked: string[]
let closing: boolean[]
let timers: (() => void)[]
let confirm: (answer: boolean) => void
let steps: CloseSteps
const log = vi.fn()
const queue = new SerialQueue()

function install(some: Partial<CloseSteps> = {}): CloseHandshake {
  steps = { endings: [], queues: [queue], busy: [], ...some }
  const handshake = new CloseHandshake({
    host: fake.host,
    log,
    steps: () => steps,
    reason: () => exit,
    confirm: () =>
      new Promise((resolve) => {
        confirm = resolve
      }),
    askPage: (_, requestId) => void asked.push(requestId),
    setClosing: (value) => void closing.push(value),
    mainWindow: () => window,
    timer: (_, run) => {
      timers.push(run)
      return () => {}
    },
  })
  handshake.installClosePersistence(window)
  window.events.emit('readyToShow', undefined)
  fake.app.on('beforeQuit', handshake.handleBeforeQuit)
  return handshake
}

const box = () => fake.calls.find(([name]) => name === 'message')?.[1]
const quits = () => fake.calls.filter(([name]) => name === 'quit').length
async function agree() {
  window.close()
  confirm(true)
  await settle()
}

beforeEach(() => {
  fake = createFakeHost()
  window = fake.open(look)
  asked = []
  closing = []
  timers = []
})

test('an ordinary close is one question and one save; a second request is swallowed', async () => {
  const handshake = install()
  window.close()
  window.close()
  expect([window.destroyed, asked]).toEqual([false, []])
  confirm(true)
  await settle()
  expect(asked).toHaveLength(1)
  expect(closing).toEqual([true])
  expect(handshake.acceptAnswer(window.page + 1, asked[0], { ok: true })).toEqual({ accepted: false })
  expect(handshake.acceptAnswer(window.page, 'unknown', { ok: true })).toEqual({ accepted: false })
  expect(handshake.acceptAnswer(window.page, asked[0], { ok: true })).toEqual({ accepted: true })
  await settle()
  expect(window.destroyed).toBe(true)
  expect(quits()).toBe(0)
})

test('staying forgets the quit that led here, and so does a window that goes away meanwhile', async () => {
  const handshake = install()
  const quit = { prevented: false, prevent: vi.fn() }
  for (const answer of [false, true]) {
    handshake.handleBeforeQuit(quit)
    if (answer) window.destroy()
    confirm(answer)
    await settle()
    expect(asked).toEqual([])
  }
  window = fake.open(look)
  handshake.installClosePersistence(window)
  window.events.emit('readyToShow', undefined)
  await agree()
  handshake.acceptAnswer(window.page, asked[0], { ok: true })
  await settle()
  expect([window.destroyed, quits()]).toEqual([true, 0])
})

test('a quit passes once everything is written', async () => {
  const handshake = install()
  const quit = { prevented: false, prevent: vi.fn() }
  handshake.handleBeforeQuit(quit)
  expect(quit.prevent).toHaveBeenCalledTimes(1)
  confirm(true)
  await settle()
  handshake.acceptAnswer(window.page, asked[0], { ok: true })
  await settle()
  expect(quits()).toBe(1)
  handshake.handleBeforeQuit(quit)
  expect(quit.prevent).toHaveBeenCalledTimes(1)
})

test('when the session ends everything is written without a question, even one that is open already', async () => {
  for (const isOpen of [false, true]) {
    asked = []
    window = fake.open(look)
    const handshake = install()
    const unasked = () => {}
    confirm = unasked
    if (isOpen) window.close()
    handshake.handleSessionEnd()
    handshake.handleBeforeQuit({ prevented: false, prevent() {} })
    await settle()
    expect(confirm === unasked).toBe(!isOpen)
    expect(asked).toHaveLength(1)
    handshake.acceptAnswer(window.page, asked[0], { ok: true })
    await settle()
  }
  expect(quits()).toBe(2)
})

test('what outlasts the page’s answer, or is written meanwhile, is followed by another save', async () => {
  let finishRecording = () => {}
  const recording = new Promise<void>((resolve) => {
    finishRecording = resolve
  })
  const handshake = install({ endings: [() => recording] })
  await agree()
  handshake.acceptAnswer(window.page, asked[0], { ok: true })
  await settle()
  expect(asked).toHaveLength(1)
  finishRecording()
  await settle()
  expect(asked).toHaveLength(2)
  let finishWrite = () => {}
  void queue.run(
    () =>
      new Promise<void>((resolve) => {
        finishWrite = resolve
      }),
  )
  handshake.acceptAnswer(window.page, asked[1], { ok: true })
  await settle()
  finishWrite()
  await settle()
  expect(asked).toHaveLength(3)
  handshake.acceptAnswer(window.page, asked[2], { ok: true })
  await settle()
  expect(window.destroyed).toBe(true)
})

test('the operator may leave without settings that can’t be saved; the end of the session asks nobody', async () => {
  const handshake = install()
  const answer = async (result: object) => {
    handshake.acceptAnswer(window.page, asked.at(-1), { ok: true, ...result })
    await settle()
  }
  for (const pressed of [0, 1]) {
    fake.choices.push(pressed)
    await agree()
    await answer({ lost: '定时计划保存失败' })
    expect(box()).toMatchObject({ detail: '定时计划保存失败', buttons: ['返回软件', '仍然退出'] })
    expect([asked.length, window.destroyed]).toEqual([pressed ? 3 : 1, false])
  }
  await answer({ lost: '定时计划保存失败' })
  expect(window.destroyed).toBe(true)

  fake.calls.length = 0
  window = fake.open(look)
  const next = install()
  next.handleSessionEnd()
  window.close()
  await settle()
  for (let round = 0; round < 2; round += 1) {
    next.acceptAnswer(window.page, asked.at(-1), { ok: true, lost: '定时计划保存失败' })
    await settle()
  }
  expect([window.destroyed, box()]).toEqual([true, undefined])
})

test('a page that dies is not waited for, before or after it is asked', async () => {
  install()
  window.events.emit('pageGone', { reason: 'crashed', exitCode: 1 })
  await agree()
  expect([window.destroyed, asked]).toEqual([true, []])

  window = fake.open(look)
  install()
  await agree()
  expect(window.destroyed).toBe(false)
  window.events.emit('pageGone', { reason: 'crashed', exitCode: 1 })
  await settle()
  expect(window.destroyed).toBe(true)
})

test('a page that has not come yet is not waited for', async () => {
  const handshake = install()
  window = fake.open(look)
  handshake.installClosePersistence(window)
  await agree()
  expect([window.destroyed, asked]).toEqual([true, []])
})

test('a show that never comes to rest stays open after eight saves', async () => {
  const handshake = install({ queues: [{ idle: false, drain: async () => {} }] })
  await agree()
  for (let round = 0; round < 8; round += 1) {
    handshake.acceptAnswer(window.page, asked[round], { ok: true })
    await settle()
  }
  expect(asked).toHaveLength(8)
  expect(box()).toMatchObject({ detail: '演出仍在更新，请稍后再关闭' })
})

test.each<[string, string, Partial<CloseSteps>, (handshake: CloseHandshake) => void]>([
  [
    'a page that can’t save',
    '磁盘已满',
    {},
    (h) => h.acceptAnswer(101, asked[0], { ok: false, message: '磁盘已满' }),
  ],
  ['a page that doesn’t answer', '等待项目保存超时，请稍后重新关闭软件', {}, () => timers[0]?.()],
  [
    'an ending that takes too long',
    '导入未能结束',
    { endings: [() => Promise.reject(new Error('导入未能结束'))] },
    () => {},
  ],
  [
    'unfinished work',
    '正在结束导入或导出，请稍后再关闭',
    { busy: [() => false, () => true] },
    (h) => h.acceptAnswer(101, asked[0], { ok: true }),
  ],
])('%s keeps the window open and says why; the next attempt works', async (_, detail, some, happen) => {
  const handshake = install(some)
  await agree()
  happen(handshake)
  await settle()
  expect(window.destroyed).toBe(false)
  expect(closing).toEqual([true, false])
  expect(box()).toMatchObject({
    parent: window,
    title: '项目尚未保存，已取消关闭',
    detail,
    buttons: ['返回软件'],
  })

  steps = { ...steps, endings: [], busy: [] }
  await agree()
  handshake.acceptAnswer(window.page, asked.at(-1), { ok: true })
  await settle()
  expect(window.destroyed).toBe(true)
})
