import { expect, it, vi } from 'vitest'
import type { ProControlConfig } from '#shared/control/config'
import { MtcDecoder } from '#shared/timecode/mtc'
import type { LtcTransport } from '#shared/timecode/worklets'
import { createControl } from '../../control/control'
import { createTestDesktop } from '../../testing/desktop'
import { createTestMidi } from '../../testing/midi'
import { go, type TestCard, testLibrary, testShow } from '../../testing/player'
import { createTimecodeOutput } from './output'

const MIDI_ID = `alsa:${'0'.repeat(64)}`
const LTC: Partial<ProControlConfig> = { sendSource: 'ltc', outputAudioId: 'ltc', outputChannel: 2 }
const CARDS: TestCard[] = [
  { name: 'song', cueIn: 10 },
  { name: 'own', timecode: { mode: 'custom', start: '02:00:00:00' } },
  { name: 'without', timecode: { mode: 'off' } },
  { name: 'fast', playbackRate: 1.5 },
]

interface Options {
  settings?: Partial<ProControlConfig>
  desktop?: ReturnType<typeof createTestDesktop>
  midi?: ReturnType<typeof createTestMidi>
}

async function open({ settings, desktop, midi = createTestMidi() }: Options = {}) {
  const library = testLibrary([testShow(CARDS)], { outputDeviceId: 'hall' })
  if (desktop) desktop.saved = library
  const player = await go({ library, devices: ['hall', 'ltc'], ...(desktop && { desktop: desktop.bridge }) })
  const control = createControl(player, { midi: midi.host, run: () => {} })
  const { audio, env } = player
  const output = createTimecodeOutput(player, { host: { audio, env }, control, isReceiving: () => false })
  await player.advance(0.1)
  control.change({ timecodeEnabled: true, direction: 'send', ...settings })
  return { player, control, output }
}

/** An output that sends LTC, and what the processor was told. */
async function sendLtc() {
  const opened = await open({ settings: LTC, desktop: createTestDesktop(null) })
  const { output, player } = opened
  const starting = output.start(true)
  await player.advance(0.2)
  await starting
  const context = player.audio.contexts.find(({ sinkId }) => sinkId === 'ltc')!
  const worklet = context.worklets[0]!
  const told = () => worklet.messages.at(-1) as LtcTransport
  return { ...opened, context, worklet, told }
}

it('sends where the leading card is, later by what its sound still has before it', async () => {
  const { player, output, worklet, told } = await sendLtc()
  expect(worklet.options).toMatchObject({
    outputChannelCount: [2],
    processorOptions: { fps: 25, channel: 2 },
  })
  expect(told()).toMatchObject({ playing: false, position: 3600 })
  expect(output.label.get()).toBe('01:00:00:00')

  await player.open('song')
  await player.advance(5)
  const { position, contextTime, playing, outputLatencySeconds } = told()
  expect(playing).toBe(true)
  expect(position - 3600).toBeCloseTo(player.ops.readDecks()[0]!.position - 10, 1)
  expect(outputLatencySeconds).toBeCloseTo(0.004 + 0.005 + 0.03, 1)
  expect(contextTime).toBeGreaterThan(5)
  expect(output.status.get()).toBe('LTC 输出中 · 跟随主播放曲目')

  const located = () => worklet.messages.filter((message) => (message as LtcTransport).locate).length
  const before = located()
  player.ops.seekTo(0.5)
  await player.advance(0.5)
  expect(told().position - 3600).toBeCloseTo(80.4, 0)
  expect(located()).toBeGreaterThan(before)

  await player.press('Space')
  await player.advance(0.1)
  expect(told().playing).toBe(false)
  await player.open('own')
  await player.advance(1)
  expect(told().position).toBeGreaterThan(7200.8)
  expect(output.status.get()).toBe('LTC 输出中 · 使用曲目独立起点')
  await player.open('without')
  await player.advance(1)
  expect([told().playing, output.label.get()]).toEqual([false, '--:--:--:--'])
  await player.open('fast')
  await player.advance(1)
  expect([output.state.get(), told().playing]).toEqual(['off', false])
})

it.each<[string, RegExp, (opened: Awaited<ReturnType<typeof sendLtc>>) => unknown]>([
  ['the interface is pulled out', /已断开/, ({ player }) => player.audio.unplug('ltc')],
  ['the programme moves', /主音频路由已变更/, ({ player }) => player.ops.changeOutput('speakers')],
  ['its context stands', /已中断/, ({ context }) => context.become('suspended')],
  [
    'the page was held up',
    /时钟更新中断/,
    ({ worklet }) => worklet.port.onmessage!({ data: { starved: true } }),
  ],
])('silences LTC when %s', async (_, words, happen) => {
  const opened = await sendLtc()
  const { player, output, control, context, told } = opened
  await player.open('song')
  happen(opened)
  await player.advance(0.3)
  expect([output.state.get(), context.state, told().playing]).toEqual(['off', 'closed', false])
  expect(control.error.get()).toMatch(words)
  expect(player.store.get().errorNotice).toMatch(words)
})

it('is told to have ended, also when the hall has lost its output at the same time', async () => {
  const { player } = await sendLtc()
  player.audio.unplug('hall')
  await player.advance(1)
  expect(player.store.get().errorNotice).toMatch('原音频输出已断开')
  await player.advance(8)
  expect(player.store.get().errorNotice).toMatch('LTC 输出已关闭')
})

it('finds a lost interface that nobody reports within a fifth of a second', async () => {
  const { player, output } = await sendLtc()
  const { devices } = player.audio
  devices.splice(
    devices.findIndex(({ deviceId }) => deviceId === 'ltc'),
    1,
  )
  await player.advance(0.21)
  expect(output.state.get()).toBe('off')
})

it.each<[Partial<ProControlConfig>, RegExp]>([
  [{ ...LTC, timecodeEnabled: false }, /总开关/],
  [{ ...LTC, direction: 'receive' }, /先停止时间码接收/],
  [{ ...LTC, outputOffset: '01:00:00:25' }, /有效的输出起始/],
  [{ ...LTC, outputChannel: 0 }, /独立 LTC 输出设备和通道/],
  [{ ...LTC, outputChannel: 3 }, /最多支持 2 个/],
  [{ ...LTC, outputAudioId: 'hall' }, /分离/],
  [{ outputMidiId: '' }, /请选择 MTC 输出设备/],
  [{ outputMidiId: MIDI_ID }, /已断开/],
])('refuses to start with %j', async (settings, words) => {
  const { player, output, control } = await open({ settings })
  void output.start(true)
  await player.advance(1)
  expect([output.state.get(), control.error.get()]).toEqual(['off', expect.stringMatching(words)])
})

it('gives each start timecode a session of its own, and sends nothing between them', async () => {
  const sessions: number[] = []
  const desktop = createTestDesktop(null, {
    'ombrixProMtc.list': () => ({ outputs: [] }),
    'ombrixProMtc.start': ({ offset }) => ({ session: String(sessions.push(offset)) }),
    'ombrixProMtc.stop': () => {},
  })
  const { player, output, control } = await open({ desktop, settings: { outputMidiId: MIDI_ID } })
  await output.start()
  const sent = () => desktop.asked.filter(([channel]) => channel === 'pro-mtc:transport')
  await player.open('song')
  await player.advance(1)
  expect(sent()[0]).toMatchObject({ 1: '1', 2: { locate: true, position: 0 } })
  expect(sent().at(-1)).toMatchObject({ 1: '1', 2: { trackId: 'song', playing: true, locate: false } })
  await player.open('own')
  await player.advance(1)
  expect(sessions).toEqual([3600, 7200])
  const order = desktop.asked.map(([channel, session]) => `${channel.replace('pro-mtc:', '')} ${session}`)
  expect(order.indexOf('stop 1')).toBeGreaterThan(order.lastIndexOf('transport 1'))
  expect(sent().find(([, session]) => session === '2')).toMatchObject({ 2: { locate: true } })
  await player.open('without')
  await player.advance(1)
  expect(desktop.asked.findLast(([channel]) => channel.startsWith('pro-mtc'))).toEqual(['pro-mtc:stop', '2'])
  expect(output.status.get()).toBe('当前曲目不参与时间码 · 输出待命')
  await player.open('song')
  await player.advance(1)
  desktop.emit('ombrixProMtc.onError', { session: '3', error: 'MTC 输出已中断。' })
  expect([output.state.get(), control.error.get()]).toEqual(['off', '时间码输出失败：MTC 输出已中断。'])
})

it('stops with the switch of timecode', async () => {
  const { output, control, context } = await sendLtc()
  control.change({ timecodeEnabled: false })
  expect([output.state.get(), context.state]).toEqual(['off', 'closed'])
})

it('gives a MIDI port of the web view its quarter frames a little ahead, and clears them at a jump', async () => {
  const sent: { bytes: number[]; at: number }[] = []
  const midi = createTestMidi()
  const port = {
    state: 'connected',
    open: async () => {},
    close: async () => {},
    clear: vi.fn(() => void sent.splice(0, sent.length, ...sent.filter(({ at }) => at <= player.env.now()))),
    send: (bytes: number[], at = player.env.now()) => void sent.push({ bytes, at }),
  }
  const access = await midi.host()
  ;(access.outputs as Map<string, unknown>).set('port', port)
  const host = async () => access
  const { player, output } = await open({ midi: { ...midi, host }, settings: { outputMidiId: 'port' } })
  await output.start()
  await player.open('song')
  await player.advance(2)
  player.ops.seekTo(0.5)
  await player.advance(2)
  const decoder = new MtcDecoder()
  const heard = sent.flatMap(({ bytes, at }) => {
    const frame = decoder.push(bytes)
    return frame?.running ? [frame.position - 3600 - at / 1000] : []
  })
  const now = player.env.now() / 1000
  const late = player.ops.readDecks()[0]!.position - 10 - now - heard.at(-1)!
  expect(heard.length).toBeGreaterThan(40)
  // By what the sound has before it, and at most by the frame that runs.
  expect(late).toBeGreaterThan(0.02)
  expect(late).toBeLessThan(0.08)
  expect(port.clear).toHaveBeenCalled()
})
