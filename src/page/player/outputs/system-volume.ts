import type { Stop } from '#shared/scope'
import type { SystemVolume } from '#shared/system/bridge'
import {
  createRoutedSystemVolumeWriter,
  isSystemDefaultOutput,
  type RoutedSystemVolumeWriter,
} from '../../audio/outputs/system-volume'
import type { PlayerCore } from '../core/core'
import { type OutputMemory, QUIET_MS, wholeVolume } from './volume'

const READ_EVERY_MS = 2500

/**
 * On macOS the slider moves the computer's own volume while the programme plays on the system's output.
 * Elsewhere, and on any other output, none of this does anything.
 */
export function createSystemVolume(core: PlayerCore, output: OutputMemory) {
  const { env, store, guards, desktop, scope, ops } = core
  const bridge = desktop?.ombrixDesktop
  const hasBridge = bridge?.platform === 'darwin'
  let writer: RoutedSystemVolumeWriter | null = null
  let reading = false

  const routeActive = () => {
    const { outputDeviceId, outputIdentities } = store.get()
    return hasBridge && isSystemDefaultOutput(outputDeviceId, outputIdentities)
  }
  const available = () => routeActive() && store.get().systemVolumeSupported !== false
  /** Another text: answers to what was asked before are for another route. */
  const routeKey = () => {
    const { outputDeviceId, outputIdentities, outputVolumeRevision } = store.get()
    const identities = outputIdentities.map((one) => `${one.deviceId}/${one.groupId}`).join('|')
    return `${outputDeviceId}:${outputVolumeRevision}:${output.epoch}:${identities}`
  }

  function apply({ supported, volume }: SystemVolume, applyVolume = true): void {
    store.set({ systemVolumeSupported: supported })
    if (applyVolume && supported && volume !== null) store.set({ volume: wholeVolume(volume) })
  }

  async function read(): Promise<void> {
    const quiet = env.wallClock() < output.quietUntil
    const busy = output.changing || output.routeUnknown || reading || writer?.hasPending()
    if (!bridge || !routeActive() || guards.commands() || !env.focused() || quiet || busy) return
    const { quietUntil } = output
    const key = routeKey()
    reading = true
    try {
      const answer = await bridge.getSystemVolume()
      const overtaken = output.changing || quietUntil !== output.quietUntil || key !== routeKey()
      if (!scope.ended && !overtaken && !guards.commands()) apply(answer)
    } catch {
      // The next read tries again.
    } finally {
      reading = false
    }
  }

  function renewWriter(): void {
    writer?.dispose()
    writer = null
    if (!bridge || !available() || output.changing || output.routeUnknown) {
      if (!output.changing) output.pendingVolume = false
      return
    }
    const key = routeKey()
    writer = createRoutedSystemVolumeWriter({
      write: (value) => bridge.setSystemVolume(value),
      allowed: () => !output.changing && key === routeKey(),
      onResult(answer) {
        output.quietUntil = env.wallClock() + QUIET_MS
        if (answer.supported) apply(answer)
        else store.set({ systemVolumeSupported: false })
      },
      onError: () => ops.notify('无法修改电脑系统音量，请检查系统声音设置', 'error'),
      now: env.now,
      timer: env.timer,
    })
    if (!output.pendingVolume) return
    output.pendingVolume = false
    writer.enqueue(store.get().volume)
  }

  return {
    hasBridge,
    available,
    apply,
    write: (volume: number) => writer?.enqueue(volume),
    /** Withdraws the writer; completes when what it had already sent has been answered. */
    settle(): Promise<void> {
      const before = writer
      writer = null
      before?.dispose()
      return before?.settle() ?? Promise.resolve()
    },
    start(): void {
      if (!hasBridge) return
      let timer: Stop | null = null
      const poll = () => {
        timer?.()
        timer = env.timer(READ_EVERY_MS, poll)
        void read()
      }
      store.watch(routeKey, poll)
      store.watch(() => `${available()}:${routeKey()}`, renewWriter)
      scope.add(env.onFocus(() => env.focused() && void read()))
      scope.add(() => {
        timer?.()
        writer?.dispose()
      })
      renewWriter()
      poll()
    },
  }
}
