import type { OutputChange } from '../../audio/outputs/handoff'
import type { PlayerCore } from '../core/core'
import type { WindowOps } from '../core/ops'

const TEXT_LOCKED = { message: '当前状态不允许编辑文字卡，请在电脑上解锁或退出跟随' }

/** The show lock, the choice of the programme's output, and the window's own buttons. */
export function createWindowCommands(core: PlayerCore): WindowOps {
  const { store, guards, engine, desktop, scope, ops } = core
  const bridge = desktop?.ombrixDesktop
  let outputChanges = 0
  guards.add({
    edits: () => store.get().showLocked,
    remote: (action) => (action === 'editTextCue' && store.get().showLocked ? TEXT_LOCKED : null),
  })
  // A computer that was kept awake for the show may sleep again when the window goes.
  if (bridge) scope.add(() => void bridge.setPreventSleep(false).catch(() => {}))

  async function moveProgramme(deviceId: string): Promise<Pick<OutputChange, 'ok' | 'rollbackFailed'>> {
    try {
      engine.ensureAudioEngine(ops.faderVolume())
    } catch {
      return { ok: false, rollbackFailed: false }
    }
    return ops.changeOutputDevice(deviceId)
  }

  return {
    ...windowButtons(core),

    async toggleShowLock() {
      const showLocked = !store.get().showLocked
      try {
        const active = bridge ? (await bridge.setPreventSleep(showLocked)).active : showLocked
        if (active !== showLocked) throw new Error('the computer may still fall asleep')
        store.set({ showLocked })
        ops.notify(showLocked ? '演出锁已开启：编辑与导入已锁定，系统将保持唤醒' : '演出锁已关闭')
      } catch {
        ops.notify('无法切换演出锁，请重启软件后再试', 'error')
      }
    },

    async changeOutput(deviceId) {
      if (store.get().showLocked) return ops.notify('演出锁已开启，解锁后才能切换音频输出')
      outputChanges += 1
      const own = outputChanges
      const { ok, rollbackFailed } = await moveProgramme(deviceId)
      if (own !== outputChanges) return
      // It may have been pulled in the moment in which it was chosen.
      void core.outputs.refresh()
      if (ok) return
      ops.notify(
        rollbackFailed ? '音频输出回滚失败，请立即检查系统声音设置' : '无法切换到所选音频输出',
        'error',
      )
    },
  }
}

/** Only Windows leaves the window's buttons to the page. */
function windowButtons({ store, desktop, ops }: PlayerCore): Partial<WindowOps> {
  const bridge = desktop?.ombrixDesktop
  if (bridge?.platform !== 'win32') return {}
  return {
    async toggleFullScreen() {
      try {
        const { supported, fullScreen } = await bridge.toggleFullScreen()
        if (supported) store.set({ windowFullScreen: fullScreen })
        else ops.notify('当前窗口不支持全屏模式', 'error')
      } catch {
        ops.notify('无法切换全屏，请重启软件后再试', 'error')
      }
    },
    minimizeWindow: () => void bridge.minimizeWindow().catch(() => {}),
    toggleMaximizeWindow: () => void bridge.toggleMaximizeWindow().catch(() => {}),
    closeWindow: () => void bridge.closeWindow().catch(() => {}),
  }
}
