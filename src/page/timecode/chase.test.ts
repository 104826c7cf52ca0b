import { describe, expect, it } from 'vitest'
import type { ProControlConfig } from '#shared/control/config'
import { parseTimecodeOffset } from '#shared/timecode/frames'
import { ltcBitsAt } from '#shared/timecode/ltc'
import { mtcFullFrameAt, mtcQuarterFramesAt } from '#shared/timecode/mtc'
import { exactTimecodeRate, type TimecodeRate } from '#shared/timecode/rates'
import type { LtcInputReport } from '#shared/timecode/worklets'
import { go, type TestCard } from '../testing/player'

const CARDS: TestCard[] = [
  { name: 'song', cueIn: 10, cueOut: 30, slot: 0 },
  { name: 'other', slot: 1 },
  { name: 'loop', loop: true },
  { name: 'out', timecode: { mode: 'off' } },
  { name: 'ears', monitorOutput: true },
]
const QUARTER = 0.01

async function start(settings: Partial<ProControlConfig> = {}) {
  const player = await go({ cards: CARDS })
  const { midi, control, timecode } = player
  midi.plug('desk')
  await player.advance(0.1)
  control.change({ timecodeEnabled: true, offset: '01:00:00:00', ...settings })
  const arm = async (name = 'song') => {
    player.select(name)
    void timecode.chase.arm()
    await player.advance(0.05)
  }
  /** Timecode runs for so long, from this time since the start timecode on. */
  const roll = async (seconds: number, from: number, reverse = false) => {
    const begin = player.env.now()
    while (player.env.now() - begin < seconds * 1000 - 1) {
      const frame = 3600 + from + (reverse ? begin - player.env.now() : player.env.now() - begin) / 1000
      const pieces = mtcQuarterFramesAt(frame, 25)
      for (const piece of reverse ? pieces.toReversed() : pieces) {
        await player.advance(QUARTER)
        midi.send('desk', ...piece)
      }
    }
  }
  const locate = (at: number) => midi.send('desk', ...mtcFullFrameAt(3600 + at, 25))
  const deck = (name = 'song') => player.ops.readDecks().find(({ id }) => id === name)
  const signal = () => timecode.chase.signal.get()
  return { player, control, chase: timecode.chase, midi, arm, roll, locate, deck, signal }
}

describe('an armed card', () => {
  it('starts with the second coherent frame, at its place, and goes along with jumps', async () => {
    const { player, arm, roll, deck, signal, chase } = await start()
    await arm()
    // Also long before the show.
    await player.advance(3)
    expect([chase.state.get(), chase.trackId.get(), signal()]).toEqual(['armed', 'song', '等待时间码信号'])
    await roll(0.08, 3)
    expect([deck()?.phase ?? 'silent', signal()]).toEqual(['silent', '正在识别连续时间码…'])
    await roll(1.92, 3.08)
    expect([player.heard(), signal(), chase.label.get()]).toEqual([
      { song: 1 },
      '已锁定 · 正在跟随',
      expect.stringMatching(/^01:00:04:/),
    ])
    const lag = () => 10 + 5 - deck()!.position
    expect(Math.abs(lag())).toBeLessThan(0.06)

    await roll(1, 12)
    expect(deck()!.position).toBeGreaterThan(22.8)
    await roll(1, 1)
    expect(deck()!.position).toBeCloseTo(12, 0)
  })

  it('waits before its start, and rests after its end without playing the last moment twice', async () => {
    const { player, arm, roll, deck, signal } = await start()
    await arm()
    await roll(1, -1.5)
    expect([deck()?.phase ?? 'silent', signal()]).toEqual(['silent', '等待起始时间码'])
    const begun: string[] = []
    player.moments.on('starting', ({ id }) => begun.push(id))
    await roll(3, 18)
    expect([deck()!.phase, begun]).toEqual(['silent', ['song']])
    expect(deck()!.position).toBeCloseTo(10, 3)
    const revision = player.store.get().transportRevision
    await roll(1, 22)
    expect([player.store.get().transportRevision, signal()]).toEqual([
      revision,
      '时间码已过曲目终点 · 请核对起始时间码',
    ])
    await roll(1, 2)
    expect(player.heard()).toEqual({ song: 1 })
  })

  it('is parked by a full frame, and shown there', async () => {
    const { player, arm, roll, locate, deck } = await start()
    await arm()
    await roll(1, 0)
    locate(7)
    await player.advance(0.05)
    expect([deck()!.phase, deck()!.position, player.store.get().playingId]).toEqual(['silent', 17, 'song'])
    expect(player.derived.transport()).toMatchObject({ stoppedPreview: false, playing: false })
    await roll(1, 7)
    expect(deck()!.position).toBeCloseTo(18, 0)
  })

  it.each([
    ['stop', 'silent', 10],
    ['pause', 'silent', 14],
    ['continue', 'sounding', 15],
  ] as const)(
    'does what was chosen when signal or device are gone: %s',
    async (lossBehavior, phase, position) => {
      const { player, midi, control, arm, roll, deck, signal } = await start()
      await arm()
      control.change({ lossBehavior })
      await roll(3, 0)
      await player.advance(2)
      expect([deck()!.phase, signal()]).toEqual([phase, expect.stringMatching(/^时间码丢失/)])
      expect(deck()!.position).toBeCloseTo(position, 0)
      await roll(1, 8)
      expect([deck()!.phase, signal()]).toEqual(['sounding', '已锁定 · 正在跟随'])
      expect(deck()!.position).toBeCloseTo(19, 0)
      midi.unplug('desk')
      await player.advance(0.1)
      expect([deck()!.phase, signal()]).toEqual([phase, 'MIDI 设备已断开'])
    },
  )

  it('stops for timecode that runs backwards, and for a lost device, until they are right again', async () => {
    const { player, midi, arm, roll, deck, signal } = await start()
    await arm()
    await roll(1, 5)
    await roll(0.5, 5, true)
    expect([deck()!.phase, signal()]).toEqual(['silent', '反向时间码：已停止跟随'])
    await roll(1, 5)
    midi.unplug('desk')
    await player.advance(0.1)
    expect([deck()!.phase, signal()]).toEqual(['silent', 'MIDI 设备已断开'])
    midi.plug('desk')
    await roll(1, 5)
    expect(deck()!.phase).toBe('sounding')
  })

  it('hears after a hold-up of the page where the timecode is now', async () => {
    const { player, arm, roll, deck } = await start()
    await arm()
    await roll(1, 0)
    const { midi, env } = player
    const moved: number[] = []
    player.moments.on('moved', ({ position }) => moved.push(position))
    const waiting = Array.from({ length: 5 }, (_, set) => ({
      at: env.now() + set * 80,
      from: 1 + set * 0.08,
    }))
    await player.advance(0.4)
    for (const { at, from } of waiting) {
      mtcQuarterFramesAt(3600 + from, 25).forEach((piece, quarter) => {
        midi.now = () => at + (quarter + 1) * 10
        midi.send('desk', ...piece)
      })
    }
    midi.now = env.now
    await roll(1, 1.4)
    expect([deck()!.phase, moved]).toEqual(['sounding', []])
  })
})

describe('a person who takes over', () => {
  it.each<[string, (player: Awaited<ReturnType<typeof go>>) => unknown, Record<string, number>]>([
    ['another card', (player) => player.open('other'), { other: 1 }],
    ['the next card', (player) => void player.ops.navigateTrack(1), { other: 1 }],
    ['the card itself', (player) => player.open('song'), { song: 1 }],
    ['a stop of everything', (player) => player.ops.stopAll(), {}],
    ['a fade of everything', (player) => player.ops.fadeStopAll(1), {}],
    ['a pause', (player) => player.press('Space'), {}],
    ['a stop', (player) => player.ops.stopSelectedDecks(['song'], 'rewind'), {}],
    ['a seek', (player) => player.ops.seekTo(0.1), { song: 1 }],
  ])('ends it with %s, and nothing comes back by itself', async (_, act, heard) => {
    const { player, chase, arm, roll } = await start()
    await arm()
    await roll(2, 0)
    await act(player)
    expect(chase.state.get()).toBe('off')
    await roll(2, 2)
    expect(player.heard()).toEqual(heard)
  })

  it('fades a card out for good', async () => {
    const { player, chase, arm, roll } = await start()
    player.env.preferences.set({ postFadeOut: true })
    await arm()
    await roll(2, 0)
    await player.press('Enter')
    await roll(2, 2)
    expect([chase.state.get(), player.heard()]).toEqual(['off', {}])
  })
})

it('keeps everybody else away, and lets cards be arranged', async () => {
  const { player, arm, control } = await start()
  const { guards } = player
  await arm()
  const song = player.card('song')
  expect(guards.start(song, 'request', 'schedule')).toEqual({ message: '时间码正在跟随' })
  expect(guards.start(song, 'request', 'sequence')).toEqual({})
  expect(guards.start(song, 'request', 'operator')).toBeNull()
  expect(['play', 'stop', 'volume'].map((action) => guards.remote(action, 'midi') === null)).toEqual([
    ...[false, true, true],
  ])
  expect(['play', 'stop', 'volume'].map((action) => guards.remote(action, 'phone') === null)).toEqual([
    ...[false, true, true],
  ])
  expect([guards.sound(), guards.edits(), guards.lead()?.message]).toEqual([true, false, expect.any(String)])
  control.change({ timecodeEnabled: false })
  expect([player.timecode.chase.state.get(), guards.sound()]).toEqual(['off', false])
})

it.each<[string, Partial<ProControlConfig>, RegExp | '', RegExp | null]>([
  ['song', { timecodeEnabled: false }, /总开关/, null],
  ['song', { direction: 'send' }, /接收模式/, null],
  ['out', {}, /不参与时间码/, null],
  ['song', { offset: '01:00:00:30' }, /起点与当前帧率/, null],
  ['song', { midiInputId: 'gone' }, /未找到所选 MIDI 输入/, null],
  ['loop', {}, '', /READY/],
])('%s is not armed with %j', async (name, settings, error, notice) => {
  const { player, control, chase, arm } = await start(settings)
  await arm(name)
  const { errorNotice } = player.store.get()
  expect([chase.state.get(), control.error.get()]).toEqual(['off', error && expect.stringMatching(error)])
  expect(errorNotice).toEqual(notice && expect.stringMatching(notice))
})

it('lets its card go to a key for the next one that meets its start', async () => {
  const { player, chase, arm, roll } = await start()
  await arm()
  await roll(0.2, 3)
  await player.press('PageDown')
  await roll(1, 12)
  expect([chase.state.get(), player.heard()]).toEqual(['off', { song: 1 }])
})

it('isn’t armed any more when everything was stopped while its input opened', async () => {
  const { player, chase, roll } = await start()
  player.select('song')
  void chase.arm()
  player.ops.requestEscapeStopAll()
  await player.advance(0.1)
  await roll(1, 3)
  expect([chase.state.get(), player.heard()]).toEqual(['off', {}])
})

/** A card that follows LTC, and the signal that comes in. */
async function hearLtc(settings: Partial<ProControlConfig> = {}) {
  const started = await start({ source: 'ltc', ...settings })
  const { player, arm } = started
  await arm()
  const context = player.audio.contexts.at(-1)!
  const worklet = context.worklets[0]!
  const say = (data: LtcInputReport) => worklet.port.onmessage!({ data })
  /** `from`: since the start timecode. Each frame has been on its way for 0.2 s. */
  const line = async (seconds: number, from: number, fps: TimecodeRate) => {
    const rate = exactTimecodeRate(fps)
    const first = parseTimecodeOffset(started.control.settings.get().value.offset, fps)! + from
    for (let frame = 0; frame < seconds * rate; frame++) {
      await player.advance(1 / rate)
      const contextTime = context.currentTime - 0.2
      say({ bits: ltcBitsAt(first + frame / rate, fps), peak: 0.5, contextTime })
    }
  }
  return { ...started, context, worklet, say, line }
}

it('follows LTC of a sound input, aged by the time on its way, and says when that is gone', async () => {
  const { player, deck, chase, signal, context, worklet, say, line } = await hearLtc({
    audioChannel: 1,
    lossBehavior: 'continue',
  })
  expect(worklet.options).toMatchObject({ processorOptions: { fps: 25, channel: 1 } })
  say({ rateMismatch: true, detectedFps: 30 })
  expect(signal()).toBe('LTC 帧率不匹配：输入约 30.00 fps')
  await line(2, 5, 25)
  expect([deck()!.phase, chase.level.get()]).toEqual(['sounding', 0.5])
  expect(deck()!.position).toBeCloseTo(10 + 5 + 2 + 0.2, 1)
  const [track] = player.audio.captures.at(-1)!.getTracks()
  track!.dispatchEvent(new Event('ended'))
  expect([chase.state.get(), context.state, track!.readyState]).toEqual(['off', 'closed', 'ended'])
  expect([player.store.get().errorNotice, player.heard()]).toEqual(['LTC 音频输入已断开。', { song: 1 }])
})

it.each<[TimecodeRate, TimecodeRate, string]>([
  [29.97, 29.97, '已锁定 · 正在跟随'],
  [29.97, 30, 'LTC 帧率不匹配：输入约 30.00 fps'],
  [30, 29.97, 'LTC 帧率不匹配：输入约 29.97 fps'],
])('at %d fps, a line of %d is "%s", over the edge of a minute too', async (fps, sent, words) => {
  const { player, line, signal, deck } = await hearLtc({ fps, offset: '01:00:55:00' })
  const moved: number[] = []
  player.moments.on('moved', ({ position }) => moved.push(position))
  await line(6, 2, sent)
  const phase = fps === sent ? 'sounding' : 'silent'
  expect([signal(), deck()?.phase ?? 'silent', moved]).toEqual([words, phase, []])
})
