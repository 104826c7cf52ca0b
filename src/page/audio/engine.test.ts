/*
 * Exercises the engine against a test host whose devices, contexts and clock the tests drive
 * themselves. A test plays decks, changes a device or a context, moves the time on in seconds, and
 * then reads the level that arrives at a device. The monitor tests share a set-up in which one
 * deck already plays on the programme and headphones are plugged in.
 */
import { describe, expect, it, vi } from 'vitest'
import { createTestEngine } from './testing'

const PHONES = 'phones'

describe('audio engine', () => {
  it('builds one context, and lets go of everything at its end', async () => {
    const { engine, audio, env, play } = createTestEngine()
    expect([audio.contexts.length, env.clock.waiting]).toEqual([0, 0])
    const { deck } = await play('a')
    // A live context is handed back as it is; the 10 is only remembered and does not move the
    // existing fader.
    expect(engine.ensureAudioEngine(10)).toBe(audio.contexts[0])
    // The delay is rounded up to whole frames, so 5 ms comes out exactly at a rate such as 48000,
    // as 240 frames.
    expect(engine.getOutputProtectionLatencySeconds()).toBe(0.005)
    engine.teardown()
    await env.advance(1)
    expect([engine.isContextAlive(), engine.decks.size, deck.disposed]).toEqual([false, 0, true])
    expect([engine.getOutputProtectionLatencySeconds(), env.clock.waiting]).toEqual([0, 0])
    expect(() => engine.getMonitorInput()).toThrow('请先初始化音频输出，再启用监听。')
  })

  it('runs no timer while nothing plays', async () => {
    const { engine, env } = createTestEngine()
    const resumed = engine.resumeContext(84)
    // Two seconds go past the 1500 ms that the output protection allows for its start, so that
    // timer must be stopped or spent by now.
    await env.advance(2)
    await resumed
    expect(env.clock.waiting).toBe(0)
  })

  it('moves the fader with the volume, and keeps volume, ducking and effects for the next context', async () => {
    const { engine, audio, advance, play, level } = createTestEngine()
    await play('a')
    engine.setMasterVolume(50)
    engine.setDucking(true, 50)
    await advance(0.3)
    // Half from the volume times half from the ducking.
    expect(level('a')).toBeCloseTo(0.25)
    // A closed context no longer counts as alive, so the next request for a chain disposes the old
    // decks and builds a new chain with the same ducking control.
    audio.contexts[0]!.become('closed')
    await play('b')
    expect(level('b')).toBeCloseTo(0.5)
  })

  it('starts an output again that the system stopped under playing cards, and only then', async () => {
    const { engine, audio, advance, play } = createTestEngine()
    const interrupted = vi.fn()
    engine.onInterrupted(interrupted)
    const { deck } = await play('a')
    const context = audio.contexts[0]!
    context.become('suspended')
    await advance(0.1)
    expect(context.state).toBe('running')
    // With resuming refused, the wake attempt fails while a card still plays, which is the one
    // case that reaches the listeners.
    context.refuseResume = new Error('no device')
    context.become('interrupted')
    await advance(0.1)
    expect(interrupted).toHaveBeenCalledTimes(1)
    context.refuseResume = null
    context.become('running')
    // With its only deck paused, the engine returns before it tries to wake the context, so the
    // suspension stands.
    deck.audio.pause()
    context.become('suspended')
    await advance(1)
    expect(context.state).toBe('suspended')
  })

  it('routes the programme to a device that is there', async () => {
    const { engine, audio, advance, play, level } = createTestEngine()
    audio.plug({ deviceId: PHONES })
    await play('a')
    // Both requests are made before either is awaited, so the refused one must not spoil the one
    // after it.
    const answers = [engine.routeOutput('gone'), engine.routeOutput(PHONES)]
    await advance(0.1)
    expect(await Promise.all(answers)).toEqual([false, true])
    expect([level('a'), level('a', PHONES)]).toEqual([0, 1])
  })

  it('replaces effects that a broken sample has silenced, at most once a second', async () => {
    const { audio, env, play, level } = createTestEngine()
    await play('a')
    const context = audio.contexts[0]!
    const broken = () => context.worklets[0]!.port.onmessage?.({ data: { type: 'broken-samples' } })
    // Two compressors take turns in each rack.
    const built = () => context.nodes.filter((node) => 'threshold' in node).length / 2
    broken()
    broken()
    // The first message renews at once and the second falls within the same second. Disposed racks
    // stay in the count: the original plus one fresh rack gives 2.
    expect([built(), level('a')]).toEqual([2, 1])
    await env.advance(1.1)
    broken()
    expect(built()).toBe(3)
  })
})

describe('monitor bus', () => {
  async function withPhones() {
    const set = createTestEngine()
    set.audio.plug({ deviceId: PHONES })
    const unavailable = vi.fn()
    set.engine.onMonitorUnavailable(unavailable)
    await set.play('hall')
    const prepare = async (device = PHONES) => {
      // The promise is held while the clock moves, and awaited only afterwards, so that the
      // preparation can get on.
      const prepared = set.engine.prepareMonitorOutput(device)
      await set.advance(0.2)
      return prepared
    }
    const heard = () => [set.audio.heard(), set.audio.heard(PHONES)]
    return { ...set, unavailable, prepare, heard }
  }

  it('is heard on its device alone, and only once that is confirmed', async () => {
    const { play, prepare, heard, advance } = await withPhones()
    await play('ahead', {}, 'monitor')
    // The monitor deck plays already, but until its device is confirmed it must not leak into the
    // programme either.
    expect(heard()).toEqual([{ '/media/hall': 1 }, {}])
    expect(await prepare()).toBe(true)
    await advance(0.1)
    expect(heard()).toEqual([{ '/media/hall': 1 }, { '/media/ahead': 1 }])
  })

  it('falls silent when its device goes, and the programme plays on', async () => {
    const { play, prepare, heard, advance, audio, unavailable } = await withPhones()
    await play('ahead', {}, 'monitor')
    await prepare()
    audio.unplug(PHONES)
    await advance(0.1)
    expect(heard()).toEqual([{ '/media/hall': 1 }, {}])
    expect(unavailable.mock.calls).toEqual([['监听输出设备已断开，请重新连接并选择设备。']])
  })

  it('closes for the time of a device change that does not concern it', async () => {
    const { play, prepare, heard, advance, audio, unavailable } = await withPhones()
    await play('ahead', {}, 'monitor')
    await prepare()
    let answer = () => {}
    const { outputs } = audio
    // Holds the device list back until answer is called. The engine has to ask first, since answer
    // does nothing before that.
    audio.outputs = () => new Promise((resolve) => (answer = () => resolve(outputs!())))
    audio.plug({ deviceId: 'projector' })
    await advance(0.1)
    // While the list is outstanding, the headphones are not known to be still there, so the
    // monitor stays silent.
    expect(heard()[1]).toEqual({})
    answer()
    await advance(0.1)
    expect(heard()[1]).toEqual({ '/media/ahead': 1 })
    expect(unavailable).not.toHaveBeenCalled()
  })

  it('shares one preparation for a device, and ends it for another one', async () => {
    const { engine, advance, audio } = await withPhones()
    audio.plug({ deviceId: 'desk' })
    const answers = [PHONES, PHONES, 'desk'].map((device) => engine.prepareMonitorOutput(device))
    await advance(0.2)
    // The two calls for the headphones share one preparation, and the call for the desk ends it,
    // so both get false although that device is present.
    expect(await Promise.all(answers)).toEqual([false, false, true])
  })

  it.each([
    ['no device is chosen', '', '请先选择监听输出设备。'],
    ['the device is gone', 'gone', '监听输出设备已断开，请重新连接并选择设备。'],
  ])('says why when %s', async (_, device, message) => {
    const { prepare, unavailable } = await withPhones()
    expect(await prepare(device)).toBe(false)
    expect(unavailable.mock.calls).toEqual([[message]])
  })

  it('gives up after 8 s', async () => {
    const { engine, advance, audio, unavailable } = await withPhones()
    // A device list that never arrives leaves the time limit as the only way out.
    audio.outputs = () => new Promise(() => {})
    const prepared = engine.prepareMonitorOutput(PHONES)
    await advance(8.1)
    expect(await prepared).toBe(false)
    expect(unavailable.mock.calls).toEqual([['监听输出准备超时，请检查设备后重试。']])
  })

  it('leaves its fader open where the system volume scales the device already', async () => {
    const { engine, play, prepare, advance, level } = await withPhones()
    // No monitor exists yet, so the engine keeps the 40 and the system volume flag, and passes
    // them on when the monitor is created.
    engine.setMasterVolume(100, 40, true)
    await play('ahead', {}, 'monitor')
    await prepare('speakers')
    await advance(0.1)
    expect(level('ahead', 'speakers')).toBeCloseTo(1)
    await prepare(PHONES)
    await advance(0.1)
    // The system volume does not scale the headphones, so here the fader itself has to apply the
    // 40 percent.
    expect(level('ahead', PHONES)).toBeCloseTo(0.4)
  })
})
