import { describe, expect, it, vi } from 'vitest'
import { type TestAudioContext, TestGain, type TestNode } from '../../testing/audio-graph'
import { createTestAudio } from '../../testing/audio-host'
import type { TestParam } from '../../testing/audio-param'
import { createTestEnv } from '../../testing/env'
import { createDuckingControl } from './ducking'
import { createOutputFxGraph } from './graph'
import { createOutputProtection } from './output-protection'
import { tubeTransfer } from './tube'

function setUp() {
  const env = createTestEnv()
  const audio = createTestAudio(env.clock)
  const context = audio.newContext({ latencyHint: 'playback' })
  const stages = context as unknown as TestAudioContext
  /** The stages that sound can still pass, from this one on. */
  const reachable = (from: AudioNode) => {
    const found = new Set<TestNode>()
    const walk = (node: TestNode) => {
      if (found.has(node)) return
      found.add(node)
      for (const { to } of node.outputs) walk(to)
    }
    walk(from as unknown as TestNode)
    return found
  }
  return { env, audio, context, stages, reachable }
}

describe('effects graph', () => {
  async function graph() {
    const set = setUp()
    await set.env.advance(0.1)
    const [input, output] = [set.context.createGain(), set.context.createGain()]
    const fx = createOutputFxGraph(set.context, input, output, {}, set.env.timer)
    const filters = () => [...set.reachable(input)].filter((node) => 'Q' in node).length
    return { ...set, fx, filters, input }
  }
  const eq = (patch: object) => ({ enabled: true, eq: patch })
  const highpass = { bands: { low: { type: 'highpass' } } }

  it('glides its filters, and crossfades to a second bank only for another filter type', async () => {
    const { env, fx, filters } = await graph()
    expect(filters()).toBe(0)
    fx.set(eq({ low: 3 }))
    fx.set(eq({ low: 6, bands: { low: { frequency: 200 } } }))
    expect(filters()).toBe(4)
    fx.set(eq(highpass))
    expect(filters()).toBe(8)
    fx.set(eq({ bands: { low: { type: 'lowpass' } } }))
    fx.set(eq({ low: 1 }))
    expect(filters()).toBe(8)
    await env.advance(0.16)
    expect(filters()).toBe(8)
    await env.advance(0.2)
    expect(filters()).toBe(4)
  })

  it('forgets a waiting type change when the equaliser goes off', async () => {
    const { env, fx, filters } = await graph()
    fx.set(eq({}))
    fx.set(eq(highpass))
    fx.set(eq({}))
    fx.set({ enabled: false })
    await env.advance(0.5)
    expect(filters()).toBe(0)
  })

  it('removes stages only after audio has played', async () => {
    const { env, fx, filters, stages } = await graph()
    fx.set(eq({}))
    fx.set({})
    stages.become('suspended')
    await env.advance(5)
    expect(filters()).toBe(4)
    stages.become('running')
    await env.advance(0.2)
    expect(filters()).toBe(0)
  })

  it('builds the tube stage on first use and keeps it through a short switch-off', async () => {
    const { env, fx, stages, filters } = await graph()
    const tube = (patch: object) => fx.set({ enabled: true, eq: { enabled: false }, tube: patch })
    tube({ enabled: true, drive: 0 })
    expect(filters()).toBe(0)
    tube({ enabled: true })
    const built = stages.nodes.length
    await env.advance(0.1)
    tube({ enabled: false })
    await env.advance(0.1)
    tube({ enabled: true })
    await env.advance(0.2)
    expect([filters(), stages.nodes.length]).toEqual([6, built])
    tube({ enabled: false })
    await env.advance(0.2)
    expect(filters()).toBe(0)
  })

  it('changes no compressor that is heard, and none works while it is off', async () => {
    const { env, fx, reachable, input } = await graph()
    const compressors = () =>
      [...reachable(input)].flatMap((node) =>
        'threshold' in node ? [[(node.threshold as TestParam).value, node.outputs[0]!.to.through > 0]] : [],
      )
    const turn = (threshold: number) => fx.set({ enabled: true, compressor: { enabled: true, threshold } })
    turn(-20)
    await env.advance(0.1)
    expect(compressors()).toEqual([[-20, true]])
    for (const threshold of [-30, -40, -50]) turn(threshold)
    expect(compressors()).toContainEqual([-20, true])
    await env.advance(0.2)
    expect(compressors()).toContainEqual([-50, true])
    fx.set({})
    await env.advance(0.1)
    expect(compressors()).toEqual([])
  })

  it('lets go of everything at its end', async () => {
    const { env, fx, input, reachable } = await graph()
    fx.set({ enabled: true, tube: { enabled: true }, compressor: { enabled: true } })
    fx.set(eq(highpass))
    fx.dispose()
    expect(reachable(input).size).toBe(1)
    expect(env.clock.waiting).toBe(0)
  })

  it('colours with even harmonics only', () => {
    expect(tubeTransfer(-0.7)).toBe(tubeTransfer(0.7))
    expect(tubeTransfer(1)).toBeCloseTo(0.667, 3)
    expect(tubeTransfer(1000)).toBeLessThanOrEqual(2)
  })
})

describe('ducking', () => {
  it('goes down, and comes back from where it stands', async () => {
    const { env, context } = setUp()
    await env.advance(0.1)
    const stage = context.createGain()
    const ducking = createDuckingControl()
    ducking.bind(stage)
    ducking.set(true, 25)
    await env.advance(0.06)
    expect(stage.gain.value).toBeCloseTo(0.625)
    ducking.set(false, 25)
    await env.advance(0.09)
    expect(stage.gain.value).toBeCloseTo(0.8125)
    await env.advance(0.1)
    expect(stage.gain.value).toBe(1)
  })

  it('takes a new output to the present level at once', () => {
    const { context } = setUp()
    const ducking = createDuckingControl()
    ducking.set(true, Number.NaN)
    const stage = context.createGain()
    ducking.bind(stage)
    expect(stage.gain.value).toBe(0.25)
  })
})

describe('output protection', () => {
  function protect(prepare: (set: ReturnType<typeof setUp>) => void = () => {}) {
    const set = setUp()
    prepare(set)
    const onState = vi.fn()
    const create = () => createOutputProtection(set.context, { audio: set.audio, env: set.env, onState })
    const protection = create()
    const paths = () =>
      set.stages.nodes
        .filter((node) => node instanceof TestGain)
        .filter((node) => node.outputs[0]?.to === (protection.output as unknown))
        .map((node) => node.through)
    return { ...set, protection, onState, create, paths }
  }

  /** The limiter has begun to work on the audio thread. */
  async function run({ env, stages }: ReturnType<typeof protect>) {
    stages.worklets[0]!.port.onmessage?.({ data: { type: 'running' } })
    await env.advance(0.1)
  }

  it('hands over from the emergency path to the limiter as soon as that gives sound', async () => {
    const set = protect()
    const { env, protection, onState, paths } = set
    expect([protection.getState(), protection.isReady, paths()]).toEqual(['loading', false, [1, 0]])
    await env.advance(0.1)
    expect([protection.isReady, paths()]).toEqual([true, [1, 0]])
    await run(set)
    expect([protection.getState(), paths()]).toEqual(['ready', [0, 1]])
    expect(onState.mock.calls).toEqual([['ready', undefined]])
    expect(protection.latencyFrames).toBe(240)
  })

  it('stays on the emergency path when the module does not load, for every bus of the context', async () => {
    const { env, onState, create } = protect(({ stages }) => {
      stages.refuseModule = new DOMException('gone', 'AbortError')
    })
    await env.advance(0.1)
    const second = create()
    await second.ready
    expect(onState.mock.calls).toEqual([
      ['fallback', 'AbortError'],
      ['fallback', 'AbortError'],
    ])
  })

  it('holds no start up for longer than 1.5 s, and hands over to a limiter that comes later', async () => {
    const set = protect(({ stages, env }) => {
      const { addModule } = stages.audioWorklet
      stages.audioWorklet.addModule = (address) =>
        new Promise((resolve) => void env.timer(2000, () => resolve(addModule(address))))
    })
    const { env, protection, onState, paths } = set
    await env.advance(1.6)
    expect(protection.isReady).toBe(true)
    expect(onState.mock.calls).toEqual([['fallback', 'initialization-timeout']])
    await env.advance(1)
    await run(set)
    expect(onState).toHaveBeenLastCalledWith('ready', 'late')
    expect(paths()).toEqual([0, 1])
  })

  it('takes over at once when the processor fails', async () => {
    const set = protect()
    const { env, stages, onState, paths } = set
    await env.advance(0.1)
    await run(set)
    stages.worklets[0]!.onprocessorerror?.()
    expect(paths()).toEqual([1, 0])
    expect(onState).toHaveBeenLastCalledWith('fallback', 'processor-error')
  })
})
