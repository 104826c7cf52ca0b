import { describe, expect, it, vi } from 'vitest'
import type { AudioHost, OutputRecord } from '../../env'
import { createLatestValueWriter } from '../../latest-value-writer'
import { createTestAudio } from '../../testing/audio-host'
import { createTestEnv } from '../../testing/env'
import { createOutputDevices, listWithDevice, normalizeOutputDevices } from './devices'
import { createProgramOutputHandoff, type ProgramOutputHandoffOptions } from './handoff'
import { openOutputContext } from './open-context'
import { isSystemDefaultOutput } from './system-volume'

const output = (deviceId: string, label = deviceId, groupId = deviceId): OutputRecord => ({
  kind: 'audiooutput',
  deviceId,
  groupId,
  label,
})

it('a headset for calls at the start leaves no dull music to the hall', async () => {
  const env = createTestEnv()
  const audio = createTestAudio(env.clock)
  const newContext: AudioHost['newContext'] = (options) =>
    Object.assign(audio.newContext(options), { sampleRate: options.sampleRate ?? 16_000 })
  const context = openOutputContext({ env, audio: { ...audio, newContext } })
  expect(context.sampleRate).toBe(48_000)
  expect(audio.contexts.filter(({ state }) => state !== 'closed')).toEqual([context])
})

describe('list of outputs', () => {
  it('names each device once', () => {
    const records = [
      output('default', 'Default - Desk', 'g1'),
      output('communications', 'Communications - Desk', 'g1'),
      output('desk', 'Desk', 'G1'),
      output('hall', ' Hall '),
      output('nameless', ''),
    ]
    const list = normalizeOutputDevices(records, 'linux')
    expect(list).toEqual([
      { deviceId: 'default', label: 'Desk（系统默认）' },
      { deviceId: 'hall', label: 'Hall' },
    ])
    expect(listWithDevice(list, records, 'desk')).toContainEqual({ deviceId: 'desk', label: 'Desk' })
    expect(listWithDevice(list, records, 'gone')).toBe(list)
  })

  it.each([
    ['darwin', 'Mac 扬声器（系统默认）'],
    ['win32', '系统默认输出'],
    ['linux', '系统默认输出'],
  ])('is never empty on %s', (platform, label) => {
    const expected = [{ deviceId: 'default', label }]
    expect(normalizeOutputDevices([output('default', 'Default')], platform)).toEqual(expected)
    expect(normalizeOutputDevices([], platform)).toEqual(expected)
    expect(normalizeOutputDevices([output('default', '')], platform)).toEqual(expected)
  })

  function watch(current: string, platform = 'linux') {
    const env = createTestEnv()
    const audio = createTestAudio(env.clock)
    audio.plug({ deviceId: 'hall' })
    // The programme takes a while to move.
    const onFallback = vi.fn(() => new Promise<void>((resolve) => void env.timer(700, resolve)))
    const devices = createOutputDevices({ audio, env, platform, current, onFallback })
    return { env, audio, devices, onFallback }
  }

  it('offers the default output when the chosen one is gone, and not when it only became the default', async () => {
    const { env, audio, onFallback } = watch('hall')
    await env.advance(0.1)
    audio.devices[0] = output('default', 'Default - Hall', 'hall')
    audio.plug({ deviceId: 'projector' })
    await env.advance(0.1)
    expect(onFallback).not.toHaveBeenCalled()
    audio.unplug('hall')
    await env.advance(0.1)
    expect(onFallback.mock.calls).toEqual([['default', 'hall']])
  })

  it('concludes nothing from records without identifiers', async () => {
    const { env, audio, onFallback } = watch('hall')
    audio.devices.splice(0, 9, output('', ''))
    await env.advance(0.1)
    expect(onFallback).not.toHaveBeenCalled()
  })

  it('finds a loss that nobody reports, while a card sounds on Linux', async () => {
    const { env, audio, devices, onFallback } = watch('hall')
    const stopLooking = devices.lookEvery(500)
    await env.advance(1)
    audio.devices.pop()
    await env.advance(1.2)
    expect(onFallback).toHaveBeenCalledTimes(1)
    stopLooking()
    await env.advance(1)
    expect(env.clock.waiting).toBe(0)
  })

  it('uses only the newest answer', async () => {
    const { env, audio, devices } = watch('hall')
    await env.advance(0.1)
    const answers: (() => void)[] = []
    const { outputs } = audio
    audio.outputs = async () => {
      const now = await outputs!()
      return new Promise((resolve) => answers.push(() => resolve(now)))
    }
    audio.plug({ deviceId: 'first' })
    await env.advance(0.1)
    audio.plug({ deviceId: 'second' })
    await env.advance(0.1)
    answers[1]!()
    answers[0]!()
    await env.advance(0.1)
    expect(devices.list.get().map((entry) => entry.deviceId)).toContain('second')
  })
})

describe('system volume', () => {
  it('belongs to the default output and to what shares its device', () => {
    const records = [output('default', '', 'g1'), output('a', '', 'g1'), output('b', '', ''), output('c')]
    const answers = ['', 'default', 'a', 'b', 'c'].map((id) => isSystemDefaultOutput(id, records))
    expect(answers).toEqual([true, true, true, false, false])
  })

  it('is written one value at a time, the newest last, and older answers are dropped', async () => {
    const env = createTestEnv()
    const written: [number, number][] = []
    const onResult = vi.fn()
    const writer = createLatestValueWriter({
      ...env,
      write: async (value: number) => {
        written.push([value, Math.round(env.now())])
        await new Promise<void>((resolve) => void env.timer(30, resolve))
        return value
      },
      onResult,
      onError: vi.fn(),
    })
    const start = Math.round(env.now())
    for (let value = 1; value <= 10; value++) writer.enqueue(value)
    await env.advance(1)
    expect(written).toEqual([
      [1, start],
      [10, start + 120],
    ])
    expect(onResult.mock.calls).toEqual([[10]])
    writer.enqueue(11)
    writer.dispose()
    await env.advance(1)
    expect(onResult).toHaveBeenCalledTimes(1)
  })
})

describe('hand-off of the programme output', () => {
  function handoff(patch: Partial<ProgramOutputHandoffOptions> = {}) {
    const log: string[] = []
    const state = { device: 'old', volume: 60, revision: 0 }
    const options: ProgramOutputHandoffOptions = {
      currentDevice: () => state.device,
      currentUsesSystemVolume: () => false,
      volume: () => state.volume,
      volumeRevision: () => state.revision,
      systemTarget: () => false,
      readSystem: async () => ({ supported: true, volume: 30 }),
      writeSystem: async (value) => {
        log.push(`write ${value}`)
        return { supported: true, volume: value }
      },
      applySystemResult: ({ volume }, apply) => log.push(`system ${volume}${apply ? '' : ' kept'}`),
      start: async () => {},
      setGain: (value, usesSystem) => log.push(`gain ${value}${usesSystem ? ' system' : ''}`),
      route: async (device) => {
        log.push(`route ${device}`)
        return device !== 'broken'
      },
      commit: (device) => {
        state.device = device
        log.push(`commit ${device}`)
      },
      finish: (known) => log.push(`finish ${known}`),
      ...patch,
    }
    return { handoff: createProgramOutputHandoff(options), log, state }
  }

  it('mutes, routes, commits and restores the volume', async () => {
    const { handoff: output, log } = handoff()
    expect(await output.change('new')).toEqual({ applied: true, ok: true, rollbackFailed: false })
    expect(log).toEqual(['gain 0', 'route new', 'commit new', 'gain 60', 'finish true'])
  })

  it('goes back when the device fails, and stays mute when that fails too', async () => {
    const { handoff: output, log, state } = handoff()
    expect(await output.change('broken')).toEqual({ applied: false, ok: false, rollbackFailed: false })
    expect(log.splice(0)).toEqual(['gain 0', 'route broken', 'route old', 'gain 60', 'finish true'])
    state.device = 'broken'
    expect(await output.change('broken')).toEqual({ applied: false, ok: false, rollbackFailed: true })
    expect(log).toEqual(['gain 0', 'route broken', 'route broken', 'finish false'])
  })

  it('takes over the volume of a device that the system scales, unless the slider moved meanwhile', async () => {
    const { handoff: output, log, state } = handoff({ systemTarget: () => true })
    await output.change('new')
    expect(log.splice(0)).toEqual([
      'gain 0',
      'route new',
      'system 30',
      'commit new',
      'gain 100 system',
      'finish true',
    ])
    const changing = output.change('next')
    state.revision += 1
    await changing
    expect(log).toEqual([
      'gain 0',
      'route next',
      'write 60',
      'system 60',
      'commit next',
      'gain 100 system',
      'finish true',
    ])
  })

  it('lets only the newest change commit, and every start wait for it', async () => {
    const { handoff: output, log } = handoff()
    const changes = [output.change('first'), output.change('second')]
    const start = output.preparePlayback()
    expect((await Promise.all(changes)).map((change) => change.applied)).toEqual([false, true])
    expect(await start).toBe(true)
    expect(log.filter((line) => !line.startsWith('gain'))).toEqual([
      'route second',
      'commit second',
      'finish true',
      'route second',
    ])
    output.dispose()
    expect(await output.preparePlayback()).toBe(false)
  })
})
