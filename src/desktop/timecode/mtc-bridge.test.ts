import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { NativeMtcBridge } from './mtc-bridge'

const OUTPUT = 'coremidi:-7'
const SETTINGS = { outputId: OUTPUT, fps: 25, offset: 3600 }
const SNAPSHOT = { trackId: 'a', position: 1, playing: true }

/** A program that answers as it is told. */
class FakeProgram extends EventEmitter {
  readonly stdin = new PassThrough()
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  readonly pid = 1
  readonly heard: Record<string, unknown>[] = []
  readonly signals: string[] = []
  answers = true
  /** Goes when it is told to. */
  obeys = true

  constructor() {
    super()
    this.stdin.setEncoding('utf8').on('data', (text: string) => {
      for (const line of text.trim().split('\n')) this.#hear(JSON.parse(line))
    })
  }

  #hear(message: Record<string, unknown>): void {
    this.heard.push(message)
    const outputs = [{ id: OUTPUT, name: 'Desk' }, { id: 'winmm:1', name: 'Foreign' }, null, { id: OUTPUT }]
    if (this.answers && message.id) this.say({ id: message.id, ok: true, outputs })
  }

  say(message: unknown): void {
    this.stdout.write(typeof message === 'string' ? message : `${JSON.stringify(message)}\n`)
  }

  kill(signal = 'SIGTERM'): boolean {
    this.signals.push(signal)
    if (this.obeys) this.emit('exit', null, signal)
    return true
  }
}

function open() {
  const programs: FakeProgram[] = []
  const onError = vi.fn()
  const bridge = new NativeMtcBridge({
    platform: 'darwin',
    requestTimeoutMs: 50,
    onError,
    launch() {
      programs.push(new FakeProgram())
      return programs.at(-1) as unknown as ChildProcess
    },
  })
  return { bridge, programs, onError }
}

it('lets one program serve one session after the other', async () => {
  const { bridge, programs, onError } = open()
  expect(await bridge.list()).toEqual({ outputs: [{ id: OUTPUT, name: 'Desk' }] })
  const { session } = await bridge.start(SETTINGS)
  expect(bridge.transport(session, { ...SNAPSHOT, path: '/etc' }, Date.now())).toBe(true)
  await bridge.stop(session)
  const next = await bridge.start(SETTINGS)
  expect(bridge.transport(session, SNAPSHOT, Date.now())).toBe(false)
  await bridge.stop(session)
  expect(bridge.transport(next.session, SNAPSHOT, Date.now())).toBe(true)
  await delay(1)
  const full = { playbackRate: 1, locate: false, outputLatencySeconds: 0, sentAtUnixMs: expect.any(Number) }
  expect(programs.map(({ heard }) => heard)).toEqual([
    [
      { id: 1, command: 'list' },
      { id: 2, command: 'start', ...SETTINGS },
      { command: 'transport', ...SNAPSHOT, ...full },
      { id: 3, command: 'stop' },
      { id: 4, command: 'start', ...SETTINGS },
      { command: 'transport', ...SNAPSHOT, ...full },
    ],
  ])
  expect(onError).not.toHaveBeenCalled()
})

it.each<[string, RegExp, (program: FakeProgram, bridge: NativeMtcBridge, session: string) => unknown]>([
  ['a line without an end', /响应异常/, (program) => program.say('x'.repeat(70_000))],
  ['nonsense', /响应异常/, (program) => program.say('[1]\n')],
  ['a lost device', /^断开$/, (program) => program.say({ event: 'error', error: '断开' })],
  ['a crash', /已退出/, (program) => program.emit('exit', 1)],
  ['a closed pipe', /连接已中断/, (program) => program.stdout.end()],
  [
    'a program that answers no more',
    /超时/,
    (program, bridge) => {
      program.answers = false
      bridge.list().catch(() => {})
    },
  ],
  [
    'a program that reads no more',
    /阻塞/,
    (program, bridge, session) => {
      program.stdin.pause()
      while (bridge.transport(session, SNAPSHOT, Date.now()));
    },
  ],
  [
    'an old position',
    /已过期/,
    (_, bridge, session) => bridge.transport(session, SNAPSHOT, Date.now() - 300),
  ],
  ['another clock', /已过期/, (_, bridge, session) => bridge.transport(session, SNAPSHOT, Date.now() + 1500)],
  [
    'a broken position',
    /位置无效/,
    (_, bridge, session) => bridge.transport(session, { ...SNAPSHOT, position: Number.NaN }, Date.now()),
  ],
])('ends the output in words after %s, and starts again', async (_, words, spoil) => {
  const { bridge, programs, onError } = open()
  const { session } = await bridge.start(SETTINGS)
  spoil(programs[0]!, bridge, session)
  await vi.waitFor(() => expect(onError).toHaveBeenCalled())
  expect(onError.mock.calls).toEqual([[{ session, error: expect.stringMatching(words) }]])
  expect(programs[0]!.stdin.writableEnded).toBe(true)
  expect(bridge.transport(session, SNAPSHOT, Date.now())).toBe(false)
  await bridge.start(SETTINGS)
  expect(programs).toHaveLength(2)
})

it('lets old positions go after a hold-up, and goes on with the present', async () => {
  const { bridge, programs, onError } = open()
  const { session } = await bridge.start(SETTINGS)
  expect(bridge.transport(session, SNAPSHOT, Date.now() - 900)).toBe(false)
  expect(bridge.transport(session, SNAPSHOT, Date.now())).toBe(true)
  await delay(300)
  expect(programs[0]!.heard.filter(({ command }) => command === 'transport')).toHaveLength(1)
  expect(onError).not.toHaveBeenCalled()
})

it('never runs two clocks: a start waits for the old program, and is refused while that stays', async () => {
  const { bridge, programs } = open()
  await bridge.start(SETTINGS)
  const old = programs[0]!
  old.obeys = false
  bridge.stopAll()
  await expect(bridge.start(SETTINGS)).rejects.toThrow('仍在关闭')
  expect(old.signals).toEqual(['SIGTERM', 'SIGKILL'])
  const waiting = bridge.start(SETTINGS)
  await expect(waiting).rejects.toThrow('仍在关闭')
  expect(programs).toHaveLength(1)
  old.emit('exit', 0)
  await delay(1)
  await bridge.start(SETTINGS)
  expect(programs).toHaveLength(2)
})

it('starts nothing with settings that fit no output, or once it is closed', async () => {
  const { bridge, programs } = open()
  const settings = [{ offset: 86400 }, { fps: 29.976 }, { outputId: 'coremidi:0' }, { outputId: '/bin/sh' }]
  for (const wrong of settings) {
    await expect(bridge.start({ ...SETTINGS, ...wrong })).rejects.toThrow('设置无效')
  }
  bridge.dispose()
  await expect(bridge.list()).rejects.toThrow('已关闭')
  await expect(bridge.start(SETTINGS)).rejects.toThrow('已关闭')
  expect(programs).toEqual([])
})
