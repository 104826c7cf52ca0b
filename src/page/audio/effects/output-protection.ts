import type { AudioHost, PageEnv } from '../../env'
import { attempt, disconnectAll } from '../graph'
import { setParam } from '../params'
import { loadWorklet } from '../worklets'

const OUTPUT_PROTECTION_PROCESSOR = 'ombrix-output-protection'
const MODULE_ADDRESS = '/audio/output-protection-worklet.js'
const INITIALISATION_LIMIT_MS = 1500
const HANDOVER_SECONDS = 0.05
const PROCESSOR_CHANNELS = 32
/** How far over full scale the emergency clipper's curve reaches. */
const CLIPPER_DOMAIN = 16

export type OutputProtectionState = 'loading' | 'ready' | 'fallback'

export interface OutputProtection {
  readonly input: AudioNode
  readonly output: AudioNode
  /** Completes, and never fails, once it is settled which path carries the sound. */
  readonly ready: Promise<void>
  readonly isReady: boolean
  /** Both paths delay the sound by as much. */
  readonly latencyFrames: number
  getState(): OutputProtectionState
  dispose(): void
}

export interface OutputProtectionOptions {
  audio: Pick<AudioHost, 'newWorklet'>
  env: Pick<PageEnv, 'timer'>
  /** The limiter took over, or the emergency path did. A reason tells what went wrong. */
  onState?(state: 'ready' | 'fallback', reason?: string): void
  /** Samples that are no numbers came in: a filter that has met one gives nothing else any more. */
  onBrokenSamples?(): void
}

function outputProtectionLatencyFrames(sampleRate: number): number {
  return Math.ceil(0.005 * sampleRate)
}

export function errorName(error: unknown, fallback = 'Error'): string {
  return (error as Error | null)?.name || fallback
}

/**
 * The last stage of a bus: nothing over full scale reaches the device. The limiter runs on the audio
 * thread; a delayed hard clipper of plain stages carries the sound until it runs, and for good when it fails.
 */
export function createOutputProtection(
  context: BaseAudioContext,
  options: OutputProtectionOptions,
): OutputProtection {
  const latencyFrames = outputProtectionLatencyFrames(context.sampleRate)
  const input = context.createGain()
  const delay = context.createDelay(0.1)
  delay.delayTime.value = latencyFrames / context.sampleRate
  const scale = context.createGain()
  scale.gain.value = 1 / CLIPPER_DOMAIN
  const clipper = context.createWaveShaper()
  clipper.curve = Float32Array.from({ length: 2 * CLIPPER_DOMAIN + 1 }, (_, point) =>
    Math.min(1, Math.max(-1, point - CLIPPER_DOMAIN)),
  )
  const emergency = context.createGain()
  const processed = context.createGain()
  processed.gain.value = 0
  const output = context.createGain()
  input.connect(delay).connect(scale).connect(clipper).connect(emergency).connect(output)
  processed.connect(output)

  let state: OutputProtectionState = 'loading'
  let disposed = false
  let settled = false
  let processor: AudioWorkletNode | null = null
  let complete = () => {}
  const ready = new Promise<void>((resolve) => {
    complete = resolve
  })

  const report = (next: 'ready' | 'fallback', reason?: string) => {
    state = next
    attempt(() => options.onState?.(next, reason))
  }
  const settle = () => {
    if (settled) return
    settled = true
    stopTimer()
    complete()
  }
  const fallBack = (reason: string) => {
    if (disposed || state === 'fallback') return
    const now = context.currentTime
    setParam(processed.gain, 0, now)
    setParam(emergency.gain, 1, now)
    if (processor) {
      processor.onprocessorerror = null
      processor.port.onmessage = null
      disconnectAll([processor])
    }
    report('fallback', reason)
  }
  const takeOver = () => {
    // A moment ahead, so that the audio thread finds both changes in time: music may be playing.
    const soon = context.currentTime + HANDOVER_SECONDS
    setParam(emergency.gain, 0, soon)
    setParam(processed.gain, 1, soon)
    report('ready', state === 'fallback' ? 'late' : undefined)
  }
  const startLimiter = () => {
    processor = options.audio.newWorklet(context, OUTPUT_PROTECTION_PROCESSOR, {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      channelCountMode: 'max',
      channelInterpretation: 'speakers',
      processorOptions: { channelCount: PROCESSOR_CHANNELS },
    })
    processor.onprocessorerror = () => fallBack('processor-error')
    processor.port.onmessage = ({ data }) => {
      if (disposed) return
      // Until then it gives silence.
      if (data?.type === 'running') takeOver()
      if (data?.type === 'broken-samples') options.onBrokenSamples?.()
    }
    input.connect(processor).connect(processed)
  }

  const stopTimer = options.env.timer(INITIALISATION_LIMIT_MS, () => {
    fallBack('initialization-timeout')
    settle()
  })
  loadWorklet(context, MODULE_ADDRESS)
    .then(() => {
      // On a busy computer it may come late, and is needed all the same.
      if (!disposed) startLimiter()
    })
    .catch((error) => fallBack(errorName(error, 'initialization-failed')))
    .finally(settle)

  return {
    input,
    output,
    ready,
    get isReady() {
      return settled
    },
    latencyFrames,
    getState: () => state,
    dispose() {
      if (disposed) return
      disposed = true
      settle()
      const leaving = processor
      if (leaving) {
        leaving.onprocessorerror = null
        attempt(() => leaving.port.postMessage({ type: 'dispose' }))
        attempt(() => leaving.port.close())
        disconnectAll([leaving])
      }
      disconnectAll([input, delay, scale, clipper, emergency, processed, output])
    },
  }
}
