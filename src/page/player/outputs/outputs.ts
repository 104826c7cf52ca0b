import type { Stop } from '#shared/scope'
import { createOutputDevices, type OutputDevices } from '../../audio/outputs/devices'
import type { PlayerBase, PlayerCore } from '../core/core'

/** The system moves the sound of a lost output to another one, the monitor's too: it must not stay there long. */
const LOOK_MS = 500
/** The browser's sound process needs this long to look for outputs. */
const RENEWAL_MS = 3000

/** Follows the computer's outputs: a lost one is replaced, and the operator is told. */
export function followOutputs(core: PlayerBase, platform: string): OutputDevices {
  const { audio, env, store, engine, desktop, scope, ops } = core
  let renewing = false

  async function fallBack(deviceId: string, previous: string): Promise<void> {
    const change = await ops.replaceLostOutput(deviceId)
    if (!change) return
    const { ok, applied } = change
    if (!ok) ops.notify('默认音频输出不可用，请检查系统声音设置', 'error')
    else if (applied && previous !== 'default') ops.notify('原音频输出已断开，已切回系统当前输出', 'error')
  }

  /** As when the system's sound service is started anew, to which the browser doesn't find back. */
  function renewSound(): void {
    if (renewing || !desktop) return
    renewing = true
    env.timer(RENEWAL_MS, tellUnheard)
    const renewed = desktop.ombrixDesktop.renewSound().catch(() => {})
    void renewed.then(() =>
      env.timer(RENEWAL_MS, () => {
        renewing = false
      }),
    )
  }

  function tellUnheard(): void {
    const { playingIds, outputIdentities } = store.get()
    if (playingIds.length === 0 || outputIdentities.length > 0) return
    ops.notify('电脑的音频输出都已断开，现场听不到音乐；恢复后会自动出声', 'error')
  }

  const outputs = createOutputDevices({
    audio,
    env,
    platform,
    current: store.get().outputDeviceId,
    onFallback: fallBack,
    onAllLost: renewSound,
  })
  scope.add(() => outputs.dispose())
  scope.add(
    outputs.records.subscribe(() => {
      const next = outputs.records.get().filter((record) => record.kind === 'audiooutput')
      const before = store.get().outputIdentities
      const same =
        next.length === before.length &&
        next.every((one, at) => one.deviceId === before[at]!.deviceId && one.groupId === before[at]!.groupId)
      if (same) return
      const outputIdentities = next.map(({ kind, deviceId, groupId }) => ({ kind, deviceId, groupId }))
      store.set({ outputIdentities })
    }),
  )
  store.watch((state) => state.outputDeviceId, outputs.setCurrent)
  let stopLooking: Stop | null = null
  store.watch(
    (state) => state.playingIds.length > 0,
    (sounds) => {
      stopLooking?.()
      stopLooking = sounds ? outputs.lookEvery(LOOK_MS) : null
    },
  )
  scope.add(
    engine.onInterrupted(() => ops.notify('音频输出被系统暂停，请检查声卡连接或系统声音设置', 'error')),
  )
  return outputs
}

/** The desktop side puts its heavy work off while sound plays or the show is locked. */
export function reportPlayback({ store, desktop }: PlayerCore): void {
  if (!desktop) return
  const report = () => {
    const { playingIds, showLocked } = store.get()
    const sounds = playingIds.length > 0
    desktop.ombrixDesktop.setAudioPlaybackActive(sounds || showLocked, sounds).catch(() => {})
  }
  report()
  store.watch((state) => state.playingIds.length > 0, report)
  store.watch((state) => state.showLocked, report)
}
