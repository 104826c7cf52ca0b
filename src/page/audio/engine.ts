import { DEFAULT_OUTPUT_FX, normalizeOutputFx } from '#shared/audio/output-fx'
import { type Observable, observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import { diagnosticDeviceId, recordPlaybackDiagnostic } from '../diagnostics/diagnostics'
import type { Deck } from './decks/deck'
import { disposeDeck } from './decks/disposal'
import { createDuckingControl } from './effects/ducking'
import { errorName } from './effects/output-protection'
import { OutputSpectrumStore, type StereoAnalysers } from './meters/analysis-store'
import { analysisNow } from './meters/levels'
import { createMonitorOutput, type MonitorOutput } from './monitor/output'
import type { EngineHost } from './outputs/open-context'
import { createProgrammeChain, type ProgrammeChain } from './programme-chain'

/** Owns the page's one output context, the programme chain, the decks and the monitor bus. */
export interface AudioEngine {
  /** By card identifier, the most recently used deck last. */
  readonly decks: Map<string, Deck>
  /** None before the first build and after `teardown`. */
  readonly audioContext: AudioContext | null
  /** Where the envelopes of the main decks go. */
  readonly masterGain: GainNode | null
  /** What the programme plays; all views read it through `analysis`. */
  readonly stereoAnalysers: Observable<StereoAnalysers | null>
  readonly analysis: OutputSpectrumStore
  /** The start order for a deck that begins to sound: each call gives the next higher number. */
  nextPlayOrder(): number
  /** The system stopped the output during playback and it could not be resumed. */
  onInterrupted(run: () => void): Stop
  /** The monitor bus stopped; the message is for the operator. */
  onMonitorUnavailable(run: (message: string) => void): Stop

  /** Where the envelopes of the monitor decks go; throws while there is no live context. */
  getMonitorInput(): GainNode
  /** True when the monitor device plays; never fails. */
  prepareMonitorOutput(deviceId: string): Promise<boolean>
  disableMonitorOutput(): void

  /** The live output context, built if needed; the volume (0 to 100) sets only a new chain's fader. */
  ensureAudioEngine(volume: number): AudioContext
  /** True when the programme now plays on that device ("default" for the system's output); never fails. */
  routeOutput(deviceId: string): Promise<boolean>
  /** The running context, once the output protection is ready. */
  resumeContext(volume: number): Promise<AudioContext>
  setMasterVolume(value: number, monitorValue?: number, usesSystemVolume?: boolean, immediate?: boolean): void
  setDucking(active: boolean, percent: number): void
  /** Takes any value and repairs it. */
  setOutputFx(settings: unknown): void
  /** The compressor's present gain reduction in dB, 0 or negative. */
  getCompressionReduction(): number
  getOutputProtectionLatencySeconds(): number
  isContextAlive(): boolean
  teardown(): void
}

const INITIAL_VOLUME = 84

export function createAudioEngine(host: EngineHost): AudioEngine {
  const decks = new Map<string, Deck>()
  const analysis = new OutputSpectrumStore(host.env.timer, analysisNow)
  const stereoAnalysers = observable<StereoAnalysers | null>(null)
  const interruptedListeners = new Set<() => void>()
  const monitorListeners = new Set<(message: string) => void>()
  const ducking = createDuckingControl()
  const duckingWanted = { active: false, percent: 25 }
  let fx = DEFAULT_OUTPUT_FX
  let volume = INITIAL_VOLUME
  let monitorVolume: number | undefined
  let usesSystemVolume = false
  let playOrder = 0
  let chain: ProgrammeChain | null = null
  let monitor: MonitorOutput | null = null

  const alive = (one: ProgrammeChain | null) => one !== null && one.context.state !== 'closed'
  const anyPlaying = () => [...decks.values()].some((deck) => !deck.audio.paused)
  const tellMonitorUnavailable = (message: string) => {
    for (const listener of [...monitorListeners]) listener(message)
  }

  function disableMonitorOutput(): void {
    const leaving = monitor
    monitor = null
    leaving?.dispose()
  }

  function release(): void {
    for (const deck of decks.values()) disposeDeck(deck)
    decks.clear()
    disableMonitorOutput()
    analysis.bind(null)
    const leaving = chain
    chain = null
    leaving?.dispose()
  }

  /** A context that stands while cards sound is started again at once. */
  async function keepRunning(one: ProgrammeChain): Promise<void> {
    const { context } = one
    if (context.state === 'running' || context.state === 'closed' || !anyPlaying()) return
    try {
      await one.wake()
    } catch (error) {
      if (chain !== one) return
      const fields = { state: context.state, errorName: errorName(error), playing: true }
      recordPlaybackDiagnostic('audio.resume-failed', fields, true)
      for (const listener of [...interruptedListeners]) listener()
    }
  }

  function ensureChain(wantedVolume: number): ProgrammeChain {
    volume = wantedVolume
    monitorVolume ??= wantedVolume
    if (chain && alive(chain)) return chain
    release()
    const built = createProgrammeChain(host, { volume, fx, ducking })
    chain = built
    built.context.onstatechange = () => {
      recordPlaybackDiagnostic('audio.context-state', { state: built.context.state, count: decks.size })
      void keepRunning(built)
    }
    stereoAnalysers.set(built.analysers)
    analysis.bind(built.analysers)
    return built
  }

  function ensureMonitor(): MonitorOutput {
    if (!chain || !alive(chain)) throw new Error('请先初始化音频输出，再启用监听。')
    monitor ??= createMonitorOutput(host, chain.context, {
      systemVolumeActive: () => usesSystemVolume,
      onUnavailable: tellMonitorUnavailable,
      volume: monitorVolume ?? volume,
      fx,
      ducking: duckingWanted,
    })
    return monitor
  }

  return {
    decks,
    analysis,
    stereoAnalysers,
    get audioContext() {
      return chain?.context ?? null
    },
    get masterGain() {
      return chain?.master ?? null
    },
    nextPlayOrder: () => ++playOrder,
    onInterrupted(run) {
      interruptedListeners.add(run)
      return () => void interruptedListeners.delete(run)
    },
    onMonitorUnavailable(run) {
      monitorListeners.add(run)
      return () => void monitorListeners.delete(run)
    },

    getMonitorInput: () => ensureMonitor().input,
    async prepareMonitorOutput(deviceId) {
      try {
        return await ensureMonitor().prepare(deviceId)
      } catch (error) {
        disableMonitorOutput()
        tellMonitorUnavailable((error as Error | null)?.message || '无法打开监听输出，请检查设备。')
        return false
      }
    },
    disableMonitorOutput,

    ensureAudioEngine: (wanted) => ensureChain(wanted).context,
    async routeOutput(deviceId) {
      const device = diagnosticDeviceId(deviceId)
      const routing = chain
      if (!routing) return deviceId === 'default'
      try {
        const routed = await routing.route(deviceId)
        if (routed) recordPlaybackDiagnostic('audio.route', { device, route: routing.routeKind, ok: true })
        void keepRunning(routing)
        return routed
      } catch (error) {
        recordPlaybackDiagnostic('audio.route-failed', { device, errorName: errorName(error) }, true)
        return false
      }
    },
    async resumeContext(wanted) {
      const current = ensureChain(wanted)
      await current.resume()
      return current.context
    },
    setMasterVolume(value, monitorValue = value, usesSystem = false, immediate = false) {
      usesSystemVolume = usesSystem
      volume = value
      monitorVolume = monitorValue
      monitor?.setVolume(monitorValue)
      chain?.setVolume(value, immediate)
    },
    setDucking(active, percent) {
      Object.assign(duckingWanted, { active, percent })
      ducking.set(active, percent)
      monitor?.setDucking(active, percent)
    },
    setOutputFx(settings) {
      fx = normalizeOutputFx(settings)
      monitor?.setFx(fx)
      analysis.setEnabled(fx.spectrum.enabled)
      chain?.setFx(fx)
    },
    getCompressionReduction: () => (fx.enabled && fx.compressor.enabled && chain ? chain.getReduction() : 0),
    getOutputProtectionLatencySeconds: () =>
      chain && alive(chain) ? chain.protection.latencyFrames / chain.context.sampleRate : 0,
    isContextAlive: () => alive(chain),
    teardown() {
      recordPlaybackDiagnostic('audio.teardown', { count: decks.size, playing: anyPlaying() })
      release()
    },
  }
}
