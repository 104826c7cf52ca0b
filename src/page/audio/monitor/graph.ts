/*
 * Builds the chain of the monitor bus: input and fader as the two ends of the effects rack, then
 * ducking, output protection, the gate and the destination. What has to be taken down again is
 * noted in one undo list, which serves both a failed build and the regular disposal. Once
 * disposed, the graph ignores new settings.
 */
import type { OutputFx } from '#shared/audio/output-fx'
import { recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import type { AudioHost, PageEnv } from '../../env'
import { createDuckingControl } from '../effects/ducking'
import { createOutputProtection } from '../effects/output-protection'
import { createEffectsRack } from '../effects/rack'
import { disconnectAll } from '../graph'
import { audioNow, glideParam, setParam } from '../params'

const FADER_SECONDS = 0.015
const OPEN_SECONDS = 0.02

export interface MonitorLevels {
  /** 0 to 100. */
  volume: number
  fx: OutputFx
  ducking: { active: boolean; percent: number }
}

export interface MonitorAudioGraph {
  readonly input: GainNode
  /** Completes, and never fails, when the output protection has settled. */
  readonly ready: Promise<void>
  setFx(settings: OutputFx): void
  setVolume(value: number, immediate?: boolean): void
  setDucking(active: boolean, percent: number): void
  /** Closes the gate at once. */
  mute(): void
  /** Opens the gate, from silence. */
  open(): void
  dispose(): void
}

/** The monitor bus up to its device. It ends in a gate, which is closed until somebody opens it. */
export function createMonitorAudioGraph(
  host: { audio: AudioHost; env: PageEnv },
  context: AudioContext,
  destination: AudioNode,
  initial: MonitorLevels,
): MonitorAudioGraph {
  // Filled as stages are made; the first undo step reads it only when it runs, so it also covers
  // stages made later.
  const stages: GainNode[] = []
  const gain = (value: number) => {
    const stage = context.createGain()
    stage.gain.value = value
    stages.push(stage)
    return stage
  }
  const undo: (() => void)[] = [() => disconnectAll(stages)]
  try {
    const input = gain(1)
    const fader = gain(initial.volume / 100)
    const duckingStage = gain(1)
    const gate = gain(0)
    const ducking = createDuckingControl()
    ducking.set(initial.ducking.active, initial.ducking.percent)
    ducking.bind(duckingStage)
    const effects = createEffectsRack(host.env, context, input, fader, initial.fx)
    undo.push(effects.dispose)
    const protection = createOutputProtection(context, {
      ...host,
      onState: (state, reason) =>
        recordPlaybackDiagnostic(
          'audio.output-protection',
          { state, reason, source: 'monitor' },
          reason !== undefined,
        ),
      onBrokenSamples: effects.renew,
    })
    undo.push(protection.dispose)
    // Volume and ducking act before the protection, which thus gets the level as it will be heard.
    // The gate comes after it, so closing the gate also silences whatever the protection still
    // puts out.
    fader.connect(duckingStage).connect(protection.input)
    protection.output.connect(gate).connect(destination)

    let disposed = false
    const mute = () => setParam(gate.gain, 0, context.currentTime)
    return {
      input,
      ready: protection.ready,
      setFx(settings) {
        if (!disposed) effects.set(settings)
      },
      // A value of 50 becomes a gain of 0.5. The immediate form suits a closed gate, where nobody
      // hears the jump; otherwise the fader glides.
      setVolume(value, immediate = false) {
        if (disposed) return
        if (immediate) setParam(fader.gain, value / 100, context.currentTime)
        else glideParam(fader.gain, value / 100, audioNow(context), FADER_SECONDS)
      },
      setDucking(active, percent) {
        if (!disposed) ducking.set(active, percent)
      },
      mute,
      open() {
        if (disposed) return
        const now = audioNow(context)
        // A linear ramp starts from the event before it, so this zero fixes both where and when
        // the fade begins. Without it the ramp would reach back to an older event.
        setParam(gate.gain, 0, now)
        gate.gain.linearRampToValueAtTime(1, now + OPEN_SECONDS)
      },
      // Silence comes first, then the parts go in reverse order of their making: protection,
      // effects, and last the gain stages.
      dispose() {
        if (disposed) return
        mute()
        disposed = true
        ducking.bind(null)
        for (const step of undo.reverse()) step()
      },
    }
  } catch (error) {
    // Holds only the steps noted before the failure, so a half-built chain is taken down as far as
    // it got.
    for (const step of undo.reverse()) step()
    throw error
  }
}
