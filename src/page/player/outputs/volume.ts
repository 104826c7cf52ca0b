import type { Stop } from '#shared/scope'
import { attempt } from '../../audio/graph'
import { createProgramOutputHandoff } from '../../audio/outputs/handoff'
import { isSystemDefaultOutput } from '../../audio/outputs/system-volume'
import type { PlayerCore } from '../core/core'
import type { VolumeOps } from '../core/ops'
import { createSystemVolume } from './system-volume'

/** The system's volume is left alone for this long after the operator or the system moved it. */
export const QUIET_MS = 1600

/** An output to which the programme could not go back is tried again this often. */
const FIND_MS = 1000

export const wholeVolume = (value: number) => Math.min(100, Math.max(0, Math.round(value)))

/** What is going on with the programme's output; answers that come late compare it. */
export interface OutputMemory {
  /** Raised when an output change begins. */
  epoch: number
  changing: boolean
  /** A failed change could not be undone: the programme is mute until its output is back, or a change routes it. */
  routeUnknown: boolean
  /** Raised by each move of the operator's slider. */
  intent: number
  /** The operator moved the slider while the output was changing. */
  pendingVolume: boolean
  quietUntil: number
}

/** The operator's volume, the programme's fader and the move from one output to another. */
export function createVolume(core: PlayerCore): VolumeOps {
  const { env, store, engine, desktop, scope, ops } = core
  const output: OutputMemory = {
    epoch: 0,
    changing: false,
    routeUnknown: false,
    intent: 0,
    pendingVolume: false,
    quietUntil: 0,
  }
  const bridge = desktop?.ombrixDesktop
  const system = createSystemVolume(core, output)
  const raiseRevision = () => store.set({ outputVolumeRevision: store.get().outputVolumeRevision + 1 })

  const handoff = createProgramOutputHandoff({
    beforePlayback: () => desktop?.ombrixRecording?.beforePlayback?.() ?? undefined,
    currentDevice: () => store.get().outputDeviceId,
    currentUsesSystemVolume: system.available,
    volume: () => store.get().volume,
    volumeRevision: () => output.intent,
    systemTarget: (deviceId) =>
      system.hasBridge && isSystemDefaultOutput(deviceId, store.get().outputIdentities),
    readSystem: () => bridge!.getSystemVolume(),
    writeSystem: (value) => bridge!.setSystemVolume(value),
    applySystemResult: system.apply,
    start() {
      output.changing = true
      output.epoch += 1
      return system.settle()
    },
    setGain: (value, usesSystem) => engine.setMasterVolume(value, store.get().volume, usesSystem, true),
    route: (deviceId) => engine.routeOutput(deviceId),
    commit: (outputDeviceId) => store.set({ outputDeviceId }),
    finish(routeKnown) {
      output.routeUnknown = !routeKnown
      output.changing = false
      raiseRevision()
      if (!routeKnown) findBack()
    },
  })
  handoff.activate()
  scope.add(() => handoff.dispose())

  let stopFinding: Stop = () => {}
  scope.add(() => stopFinding())
  /** What plays is heard again once its output is back. In silence, the next start finds it by itself. */
  function findBack(): void {
    stopFinding()
    stopFinding = env.timer(FIND_MS, async () => {
      if (store.get().playingIds.length > 0) await ops.preparePlayback(() => true)
      if (output.routeUnknown && !scope.ended) findBack()
    })
  }

  const faderVolume = () => (system.available() ? 100 : store.get().volume)

  const applyFader = () => {
    if (output.changing || output.routeUnknown) return
    engine.setMasterVolume(faderVolume(), store.get().volume, system.available())
  }
  store.watch((state) => state.volume, applyFader)
  store.watch((state) => state.outputVolumeRevision, applyFader)
  store.watch(system.available, applyFader)
  applyFader()
  system.start()

  // The first cue of the evening finds it open, on its device; where that fails, the start says so.
  store.watch(
    ({ restore }) => restore === 'done',
    () => {
      attempt(() => engine.ensureAudioEngine(faderVolume()))
      void engine.routeOutput(store.get().outputDeviceId)
    },
  )

  return {
    faderVolume,
    usesSystemVolume: system.available,
    changeVolume(value) {
      if (!Number.isFinite(value)) return
      output.intent += 1
      output.quietUntil = env.wallClock() + QUIET_MS
      store.set({ volume: wholeVolume(value) })
      if (output.changing) output.pendingVolume = true
      else system.write(store.get().volume)
    },
    async preparePlayback(wanted) {
      const routed = await handoff.preparePlayback(wanted)
      if (routed && output.routeUnknown) {
        output.routeUnknown = false
        raiseRevision()
      }
      return routed
    },
    changeOutputDevice: (deviceId) => handoff.change(deviceId),
    replaceLostOutput: (deviceId) => (output.changing ? null : handoff.change(deviceId)),
  }
}
