import type { Track } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import type { PlayerCore } from '../core/core'

/** The way of one start to its output. */
export interface Route {
  /** False once the output was changed or switched off: the start gives up. */
  standing(): boolean
  /** Makes the output ready; fails with a text for the operator. `wanted` is asked between the steps. */
  connect(wanted: () => boolean): Promise<void>
}

/** True: nobody knows yet whether these cards belong to the hall, and the operator was told. */
export function monitorUnknown({ store, ops }: PlayerCore, tracks: readonly Track[]): boolean {
  if (store.get().monitorSettingsReady || !tracks.some((track) => track.monitorOutput)) return false
  ops.notify('监听设置尚未就绪，请打开设置检查监听输出后再播放。', 'error')
  return true
}

/** None: there is no such output, and the operator was told. */
export function openRoute(core: PlayerCore, bus: OutputBus): Route | null {
  return bus === 'main' ? mainRoute(core) : monitorRoute(core)
}

const mainRoute = (core: PlayerCore): Route => ({
  standing: () => true,
  connect: (wanted) => connectMain(core, wanted, '无法打开主输出，请检查设备。'),
})

async function connectMain(core: PlayerCore, wanted: () => boolean, message: string): Promise<void> {
  await core.engine.resumeContext(core.ops.faderVolume())
  if (!wanted()) return
  const routed = await core.ops.preparePlayback(wanted)
  if (!routed && wanted()) throw new Error(message)
}

function monitorRoute(core: PlayerCore): Route | null {
  const { store, memory, engine, ops } = core
  const { deviceId } = store.get().monitorSettings
  const generation = memory.monitorConfigGeneration
  if (memory.monitorTransition) return null
  if (!deviceId) {
    ops.notify('请先选择监听输出设备', 'error')
    return null
  }
  return {
    standing() {
      const now = store.get().monitorSettings
      const same = now.enabled && now.deviceId === deviceId && memory.monitorConfigGeneration === generation
      return same && !memory.monitorTransition
    },
    async connect(wanted) {
      await connectMain(core, wanted, '主输出不可用，请先检查音频设备')
      if (!wanted()) return
      // Never the main output instead: what the operator listens to is nothing for the hall.
      const open = await engine.prepareMonitorOutput(deviceId)
      if (!open && wanted()) throw new Error('监听输出不可用，请检查所选设备；不会改用主输出')
    },
  }
}
