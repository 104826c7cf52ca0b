import type { AudioHost, OutputRecord } from '../env'
import { TestAudioContext, type TestNode, TestStream, TestWorklet } from './audio-graph'
import type { ManualClock } from './clock'
import { type TestFile, TestMedia } from './media'

/** Sound devices in a test: contexts and elements on the test's clock, outputs to plug and pull. */
export interface TestAudio extends AudioHost {
  readonly contexts: TestAudioContext[]
  /** Every media element that was made, the newest last. */
  readonly media: TestMedia[]
  /** What sound inputs were opened, the newest last. */
  readonly captures: TestStream[]
  /** By address; an address without an entry leads to a file of 180 s. */
  readonly files: Map<string, TestFile>
  /** The system's list. The first one is where "default" leads. */
  readonly devices: OutputRecord[]
  plug(device: { deviceId: string; groupId?: string; label?: string }): void
  unplug(deviceId: string): void
  /** The element that plays the address, the newest one. */
  playerOf(url: string): TestMedia | undefined
  /** What an output plays at this moment: gain by address of the file ("default" without a device). */
  heard(deviceId?: string): Record<string, number>
}

export function createTestAudio(clock: ManualClock): TestAudio {
  const contexts: TestAudioContext[] = []
  const media: TestMedia[] = []
  const captures: TestStream[] = []
  const files = new Map<string, TestFile>()
  const changed = new Set<() => void>()
  const devices: OutputRecord[] = [
    { deviceId: 'default', groupId: 'built-in', kind: 'audiooutput', label: 'Default - Speakers' },
    { deviceId: 'speakers', groupId: 'built-in', kind: 'audiooutput', label: 'Speakers' },
  ]
  /** The server repeats a part of a file for a day. */
  const fileAt = (url: string) =>
    url.includes('?loop=') ? { seconds: 86_400 } : (files.get(url.split('?')[0]!) ?? { seconds: 180 })
  const fileOf = (element: TestMedia) => element.src.split('?')[0]!
  const tellChanged = () => {
    for (const listener of changed) clock.timer(0, listener)
  }

  /** Like a browser: only a device that is there can be selected. */
  const selector = (owner: Pick<TestAudioContext, 'sinkId'>) => async (id: string) => {
    await new Promise<void>((resolve) => void clock.timer(0, resolve))
    if (!devices.some((device) => device.deviceId === (id || 'default'))) {
      throw new DOMException('no such device', 'NotFoundError')
    }
    owner.sinkId = id
  }
  /** A context stands while it moves to another device. */
  const mover = (context: TestAudioContext) => {
    const select = selector(context)
    return async (id: string | { type: 'none' }) => {
      const moves = context.sinkId !== id
      const stands = context.state === 'running' && moves
      if (typeof id === 'string') await select(id)
      else context.sinkId = id
      if (moves) context.failed = false
      if (!stands) return
      context.become('suspended')
      clock.timer(3, () => context.become('running'))
    }
  }
  /** The devices on which the end of a graph is heard, and how loud. */
  const deviceOf = ({ sinkId }: TestAudioContext) =>
    typeof sinkId === 'object' ? 'none' : sinkId || 'default'
  const heardOn = (end: TestNode): [device: string, level: number][] => {
    if (end === end.context.destination) return [[deviceOf(end.context), 1]]
    const stream = 'stream' in end ? (end.stream as TestStream) : null
    if (!stream) return []
    const elements = media.filter((one) => one.srcObject === stream && one.sounds)
    return [
      ...elements.map((one): [string, number] => [one.sinkId || 'default', 1]),
      ...contexts.map((one): [string, number] => [deviceOf(one), one.levelOf(stream)]),
    ]
  }

  return {
    contexts,
    media,
    captures,
    files,
    devices,
    newContext({ latencyHint }) {
      const context = new TestAudioContext(clock)
      if (latencyHint === 'playback') context.outputLatency = 0.05
      context.setSinkId = mover(context)
      contexts.push(context)
      return context as unknown as AudioContext
    },
    newMedia(src) {
      const element = new TestMedia(clock, fileAt)
      element.setSinkId = selector(element)
      media.push(element)
      if (src) element.src = src
      return element as unknown as HTMLAudioElement
    },
    newWorklet: (context, name, options) =>
      new TestWorklet(context as unknown as TestAudioContext, name, options) as unknown as AudioWorkletNode,
    async capture() {
      captures.push(new TestStream())
      return captures.at(-1) as unknown as MediaStream
    },
    outputs: async () => devices.map((device) => ({ ...device })),
    onOutputsChanged(listener) {
      changed.add(listener)
      return () => void changed.delete(listener)
    },
    plug({ deviceId, groupId = deviceId, label = deviceId }) {
      devices.push({ deviceId, groupId, kind: 'audiooutput', label })
      tellChanged()
    },
    unplug(deviceId) {
      const at = devices.findIndex((device) => device.deviceId === deviceId)
      if (at >= 0) devices.splice(at, 1)
      tellChanged()
    },
    playerOf: (url) => media.findLast((element) => fileOf(element) === url),
    heard(deviceId = 'default') {
      const levels: Record<string, number> = {}
      for (const context of contexts) {
        if (context.state !== 'running' || context.failed) continue
        for (const { media: element, end, level } of context.levels()) {
          for (const [device, share] of heardOn(end)) {
            if (device !== deviceId || share === 0) continue
            levels[fileOf(element)] = (levels[fileOf(element)] ?? 0) + level * share
          }
        }
      }
      return levels
    },
  }
}
