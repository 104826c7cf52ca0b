import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RemoteActionDispatch } from '#shared/remote/bridge'
import { EXPIRED } from '#shared/remote/expired'
import { Commands } from './commands'
import { HandOver } from './hand-over'
import { Published } from './published'
import { published } from './testing/service'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const always = { isCurrent: () => true }
const next = { id: 'phone-0001', type: 'next', projectId: 'show' }

/** Commands on their way to a page that a test plays. */
function setUp() {
  const told = new Published(Date.now)
  told.takeState(published())
  const dispatches: RemoteActionDispatch[] = []
  const state = { page: 1 as number | null, moving: false }
  const handOver = new HandOver({
    page: () => state.page,
    isMoving: () => state.moving,
    send: (dispatch) => void dispatches.push(dispatch),
  })
  const commands = new Commands({
    published: told,
    now: Date.now,
    onAction: (action, context) => handOver.send(action, context),
  })
  const send = (command: object = next, road = always) => commands.execute(command, 'control', road)
  const arrived = async () => {
    await vi.advanceTimersByTimeAsync(0)
    return dispatches.at(-1)!.dispatchId
  }
  return { told, state, handOver, commands, dispatches, send, arrived }
}

test('a command acts once, and everybody who sent it hears how it ended', async () => {
  const { handOver, dispatches, send, arrived } = setUp()
  const answers = [send(), send()]
  const id = await arrived()
  expect(handOver.acknowledge(1, id, { ok: true })).toBe(false)
  expect(handOver.claim(2, id)).toBe(false)
  expect(handOver.claim(1, id)).toBe(true)
  expect(handOver.claim(1, id)).toBe(false)
  expect(handOver.acknowledge(1, id, { ok: true })).toBe(true)
  expect(await Promise.all([...answers, send()])).toEqual(new Array(3).fill({ ok: true, id: 'phone-0001' }))
  expect(dispatches).toHaveLength(1)
})

test('what failed may be tried again', async () => {
  const { handOver, dispatches, send, arrived } = setUp()
  const answer = send()
  const id = await arrived()
  handOver.claim(1, id)
  handOver.acknowledge(1, id, { ok: false, message: 'x'.repeat(300) })
  expect(await answer).toEqual({ ok: false, error: 'x'.repeat(256) })
  void send()
  await arrived()
  expect(dispatches).toHaveLength(2)
})

test.each<[string, (scene: ReturnType<typeof setUp>) => unknown]>([
  ['its time is over', () => vi.setSystemTime(Date.now() + 2500)],
  ['another show is open', ({ told }) => told.takeState(published({ projectId: 'other' }))],
])('a command that waits never acts once %s', async (_, happen) => {
  const scene = setUp()
  const answer = scene.send()
  const id = await scene.arrived()
  happen(scene)
  expect(scene.handOver.claim(1, id)).toBe(false)
  expect(await answer).toEqual({ ok: false, error: EXPIRED })
})

test.each([
  { what: 'was tapped long before it arrived', seconds: 2.5, type: 'stop', acts: false },
  { what: 'was tapped a moment ago', seconds: 2.4, type: 'next', acts: true },
  { what: 'is a long text', seconds: 9, type: 'editTextCue', acts: true },
  { what: 'comes from a phone whose clock runs ahead', seconds: -9, type: 'next', acts: true },
])('a command that $what acts: $acts', async ({ seconds, type, acts }) => {
  const { send, dispatches } = setUp()
  const text = { trackId: 'sheet', text: 'Later', baseText: 'Opening' }
  void send({ ...next, ...text, type, issuedAt: Date.now() - seconds * 1000 })
  await vi.advanceTimersByTimeAsync(0)
  expect(dispatches.length).toBe(Number(acts))
  if (acts) expect(dispatches[0]!.expiresAt).toBeLessThanOrEqual(Date.now() + 2500)
})

test('a switch of show stops the cards of the old one, and no volume', async () => {
  const { told, send, handOver, arrived } = setUp()
  const late = send()
  const volume = send({ id: 'phone-0002', type: 'volume', value: 1 })
  told.takeState(published({ projectId: 'other' }))
  const id = await arrived()
  expect(await late).toEqual({ ok: false, error: EXPIRED })
  handOver.claim(1, id)
  handOver.acknowledge(1, id, { ok: true })
  expect(await volume).toMatchObject({ ok: true })
})

test.each([
  ['电脑播放器未打开', { page: null }],
  ['正在准备迁移，请稍候', { moving: true }],
])('a phone hears "%s"', async (error, happened) => {
  const { send, state } = setUp()
  Object.assign(state, happened)
  expect(await send({ id: 'phone-0001', type: 'stop' })).toEqual({ ok: false, error })
})

test('a page that never answers is given up, and so is everything at the end of the program', async () => {
  const { told, handOver, send, arrived } = setUp()
  const answer = send()
  const id = await arrived()
  handOver.claim(1, id)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await answer).toEqual({ ok: false, error: '电脑播放器未确认指令，请检查播放状态' })
  expect(handOver.acknowledge(1, id, { ok: true })).toBe(false)
  told.takeState(published())
  const last = send()
  await arrived()
  handOver.end()
  expect(await last).toEqual({ ok: false, error: '播放器已退出' })
})

test('there is room for so many commands, and again once they have ended', async () => {
  const { commands, told } = setUp()
  const send = (at: number) =>
    commands.execute({ id: `phone-${1000 + at}`, type: 'notice-clear' }, 'monitor', always)
  const running = Array.from({ length: 128 }, (_, at) => send(at))
  await expect(send(128)).rejects.toThrow('控制指令过多，请稍后重试')
  await vi.advanceTimersByTimeAsync(5000)
  await Promise.all(running)
  told.takeState(published())
  const last = send(128)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await last).toMatchObject({ ok: false })
})
