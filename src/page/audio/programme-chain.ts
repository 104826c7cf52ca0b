import type { OutputFx } from '#shared/audio/output-fx'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import { loadRise } from './decks/media-source'
import type { DuckingControl } from './effects/ducking'
import { createOutputProtection } from './effects/output-protection'
import { createEffectsRack } from './effects/rack'
import { attempt } from './graph'
import type { StereoAnalysers } from './meters/analysis-store'
import { canChangeSink, changeSink, isNowhere, reopenSink, sinkIdOf } from './outputs/change-sink'
import { type EngineHost, openOutputContext } from './outputs/open-context'
import { audioNow, glideParam, setParam } from './params'

const FADER_SECONDS = 0.015
/** A device that has failed is tried again this often. */
const REOPEN_MS = 500
/** A card that is started meanwhile waits so long for it: the system's sound service starts anew in less. */
const RETURN_LIMIT_MS = 3000
const LOOK_MS = 20

/** Left and right of a stage. */
function createMeterTap(context: AudioContext, source: AudioNode): StereoAnalysers {
  const stereo = context.createGain()
  stereo.channelCount = 2
  stereo.channelCountMode = 'explicit'
  stereo.channelInterpretation = 'speakers'
  const splitter = context.createChannelSplitter(2)
  source.connect(stereo).connect(splitter)
  const analyser = (channel: number) => {
    const node = context.createAnalyser()
    node.fftSize = 4096
    node.smoothingTimeConstant = 0
    splitter.connect(node, channel)
    return node
  }
  return { left: analyser(0), right: analyser(1) }
}

/** The page's output context, with everything between the decks and the loudspeakers. */
export function createProgrammeChain(
  host: EngineHost,
  options: { volume: number; fx: OutputFx; ducking: DuckingControl },
) {
  const context = openOutputContext(host)
  recordPlaybackDiagnostic('audio.context-created', {
    state: context.state,
    sampleRate: context.sampleRate,
    baseLatency: context.baseLatency,
    outputLatency: context.outputLatency,
  })
  loadRise(context)
  const master = context.createGain()
  const fader = context.createGain()
  fader.gain.value = options.volume / 100
  const duckingStage = context.createGain()
  options.ducking.bind(duckingStage)
  const effects = createEffectsRack(host.env, context, master, fader, options.fx)
  const protection = createOutputProtection(context, {
    ...host,
    onState: (state, reason) =>
      recordPlaybackDiagnostic(
        'audio.output-protection',
        { state, reason, source: 'main' },
        state === 'fallback',
      ),
    onBrokenSamples: effects.renew,
  })
  fader.connect(duckingStage).connect(protection.input)

  const selectable = canChangeSink(context) ? context : null
  let element: HTMLAudioElement | null = null
  if (selectable) {
    protection.output.connect(context.destination)
  } else {
    const destination = context.createMediaStreamDestination()
    protection.output.connect(destination)
    element = host.audio.newMedia()
    element.srcObject = destination.stream
    element.play().catch(() => {})
  }

  /** Ends when the context plays on its newest output. */
  let moved: Promise<unknown> = Promise.resolve()
  const inTurn = (move: () => Promise<void>) => {
    const moving = moved.then(move)
    moved = moving.catch(() => {})
    return moving
  }
  let device = 'default'
  let reopening = false
  async function reopen(): Promise<void> {
    if (!selectable || reopening || context.state === 'closed') return
    reopening = true
    const opened = await inTurn(async () => {
      await host.outputLost?.()
      await reopenSink(selectable, device, host.env.timer)
    })
      .then(wake)
      .then(
        () => true,
        () => false,
      )
    reopening = false
    // It may have failed once more meanwhile.
    if (opened && !isNowhere(selectable)) return
    host.env.timer(REOPEN_MS, () => {
      if (isNowhere(selectable)) void reopen()
    })
  }
  context.addEventListener('error', () => void reopen())

  async function deviceReturned(): Promise<void> {
    for (let waited = 0; selectable && isNowhere(selectable) && waited < RETURN_LIMIT_MS; waited += LOOK_MS) {
      await new Promise<void>((resolve) => void host.env.timer(LOOK_MS, resolve))
    }
  }

  /** Starts a context that was suspended by the page, or interrupted by the system. */
  async function wake(): Promise<void> {
    for (let last: unknown; last !== moved; ) {
      last = moved
      await last
    }
    if (context.state !== 'running') await context.resume()
  }

  return {
    context,
    master,
    protection,
    // In front of the limiter, which lets no over through: a lit lamp says that it is at work.
    analysers: createMeterTap(context, protection.input),
    setFx: effects.set,
    getReduction: effects.getReduction,
    setVolume(value: number, immediate: boolean): void {
      const now = audioNow(context)
      if (immediate) setParam(fader.gain, value / 100, now)
      else glideParam(fader.gain, value / 100, now, FADER_SECONDS)
    },
    wake,
    /** All that a card needs, so that it doesn't start in silence. */
    async resume(): Promise<void> {
      await deviceReturned()
      await wake()
      if (!protection.isReady) await protection.ready
      if (element?.paused) element.play().catch(() => {})
    },
    /** True when the programme now plays on that device. */
    async route(deviceId: string): Promise<boolean> {
      if (selectable) {
        await inTurn(() => changeSink(selectable, deviceId, host.env.timer))
        device = deviceId
        return true
      }
      if (!element || !('setSinkId' in element)) return deviceId === 'default'
      await element.setSinkId(sinkIdOf(deviceId))
      return true
    },
    routeKind: selectable ? 'context' : 'media-bridge',
    dispose(): void {
      options.ducking.bind(null)
      effects.dispose()
      protection.dispose()
      if (element) {
        const stream = element.srcObject as MediaStream | null
        attempt(() => element?.pause())
        element.srcObject = null
        for (const track of stream?.getTracks() ?? []) track.stop()
      }
      context.onstatechange = null
      if (context.state !== 'closed') context.close().catch(() => {})
    },
  }
}

export type ProgrammeChain = ReturnType<typeof createProgrammeChain>
