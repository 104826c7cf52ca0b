import { type MonitorSettings, normalizeMonitorSettings } from '#shared/audio/monitor-settings'
import type { DesktopBridge } from '#shared/bridge/table'
import { type Observable, observable } from '../../../shared/observable'

export interface MonitorSettingsState {
  readonly settings: MonitorSettings
  /** The first read has ended, one way or the other. */
  readonly loaded: boolean
  readonly saving: boolean
  readonly error: string
}

/** The operator's choice of the monitor output, kept by the desktop side. */
export interface MonitorSettingsService {
  readonly state: Observable<MonitorSettingsState>
  /** True when the change was saved and is in force. */
  change(value: unknown): Promise<boolean>
  dispose(): void
}

export function createMonitorSettings({
  desktop,
}: {
  desktop: Pick<DesktopBridge, 'ombrixProSettings'> | undefined
}): MonitorSettingsService {
  const store = desktop?.ombrixProSettings
  const state = observable<MonitorSettingsState>({
    settings: normalizeMonitorSettings(undefined),
    loaded: false,
    saving: false,
    error: '',
  })
  const set = (patch: Partial<MonitorSettingsState>) => state.set({ ...state.get(), ...patch })
  let revision = 0
  let disposed = false

  async function load(): Promise<void> {
    try {
      const settings = normalizeMonitorSettings(await store?.get('monitor'))
      if (!disposed) set({ settings, loaded: true })
    } catch {
      if (!disposed) set({ loaded: true, error: '监听设置读取失败，请重新选择监听设备' })
    }
  }
  void load()

  return {
    state,
    async change(value) {
      if (disposed || !state.get().loaded) return false
      if (!store) {
        set({ error: '请在专业版桌面客户端设置监听输出' })
        return false
      }
      const settings = normalizeMonitorSettings(value)
      revision += 1
      const own = revision
      const isCurrent = () => !disposed && own === revision
      set({ saving: true, error: '' })
      try {
        const { ok } = await store.set('monitor', { ...settings })
        if (!ok) throw new Error('not saved')
        if (isCurrent()) set({ settings, saving: false })
        return isCurrent()
      } catch {
        if (isCurrent()) set({ saving: false, error: '监听设置保存失败，请重新设置' })
        return false
      }
    },
    dispose() {
      disposed = true
    },
  }
}
