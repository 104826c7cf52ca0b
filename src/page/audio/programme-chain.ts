import type { OutputFx } from '#shared/audio/output-fx'
import { recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import { loadRise } from './decoders/media-source'
import type { DuckingControl } from './effects/ducking'
import { createOutputProtection } from './effects/output-protection'
import { createEffectsRack } from './effects/rack'
import type { StereoAnalysers } from './meters/analysis-store'
import { type EngineHost, openOutputContext } from './outputs/open-context'
import { createProgrammeDevice } from './outputs/programme-device'
import { audioNow, glideParam, setParam } from './params'

const FADER_SECONDS = 0.015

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
        reason !== undefined,
      ),
    onBrokenSamples: effects.renew,
  })
  fader.connect(duckingStage).connect(protection.input)
  const device = createProgrammeDevice(host, context, protection.output)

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
    wake: device.wake,
    /** All that a card needs, so that it doesn't start in silence. */
    async resume(): Promise<void> {
      await device.ready()
      if (!protection.isReady) await protection.ready
    },
    route: device.route,
    routeKind: device.kind,
    dispose(): void {
      options.ducking.bind(null)
      effects.dispose()
      protection.dispose()
      device.dispose()
      context.onstatechange = null
      if (context.state !== 'closed') context.close().catch(() => {})
    },
  }
}

export type ProgrammeChain = ReturnType<typeof createProgrammeChain>
