import { CHANNEL_MODES, type ChannelMode } from '#shared/show/records'
import { disconnectAll } from '../graph'
import { audioNow, holdParam } from '../params'

const TRANSITION_SECONDS = 0.02

/** Weights of the three ways through the router: the file as it is, its left and its right channel. */
type Mix = readonly [original: number, left: number, right: number]

const MIXES: Record<ChannelMode, Mix> = {
  original: [1, 0, 0],
  'left-to-both': [0, 1, 0],
  'right-to-both': [0, 0, 1],
}

function normalizeChannelMode(value: unknown): ChannelMode {
  return CHANNEL_MODES.find((mode) => mode === value) ?? 'original'
}

export interface TrackChannelRouter {
  readonly input: AudioNode
  readonly output: AudioNode
  /** Crossfades to the mode; the same mode again does nothing. */
  setMode(mode: unknown): void
  dispose(): void
}

/** Plays a file as it is, or one of its channels on both outputs. Throws when it cannot be wired. */
export function createTrackChannelRouter(
  context: BaseAudioContext,
  initialMode: unknown,
): TrackChannelRouter {
  const input = context.createGain()
  const output = context.createGain()
  const paths = [context.createGain(), context.createGain(), context.createGain()] as const
  const [original, left, right] = paths
  const stereo = context.createGain()
  stereo.channelCount = 2
  stereo.channelCountMode = 'explicit'
  stereo.channelInterpretation = 'speakers'
  const splitter = context.createChannelSplitter(2)
  const mergers = [context.createChannelMerger(2), context.createChannelMerger(2)] as const
  const stages = [input, output, ...paths, stereo, splitter, ...mergers]

  try {
    input.connect(original).connect(output)
    input.connect(stereo).connect(splitter)
    mergers.forEach((merger, channel) => {
      splitter.connect(merger, channel, 0)
      splitter.connect(merger, channel, 1)
    })
    mergers[0].connect(left).connect(output)
    mergers[1].connect(right).connect(output)
  } catch (error) {
    disconnectAll(stages)
    throw error
  }

  let mode = normalizeChannelMode(initialMode)
  let from: Mix = MIXES[mode]
  let to: Mix = from
  let start = context.currentTime
  let end = start
  let disposed = false
  paths.forEach((path, index) => {
    path.gain.value = to[index]!
  })

  return {
    input,
    output,
    setMode(value) {
      const next = normalizeChannelMode(value)
      if (disposed || next === mode) return
      const now = audioNow(context)
      const progress = end > start ? Math.min(1, Math.max(0, (now - start) / (end - start))) : 1
      const mix = from.map((weight, index) => weight + (to[index]! - weight) * progress)
      from = [mix[0]!, mix[1]!, mix[2]!]
      to = MIXES[next]
      mode = next
      start = now
      end = now + TRANSITION_SECONDS
      paths.forEach((path, index) => {
        holdParam(path.gain, now)
        path.gain.setValueAtTime(from[index]!, now)
        path.gain.linearRampToValueAtTime(to[index]!, end)
      })
    },
    dispose() {
      if (disposed) return
      disposed = true
      disconnectAll(stages)
    },
  }
}
